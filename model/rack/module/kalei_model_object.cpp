/*
 * Keeps the descriptive properties of a model object, such as its name, colour and tags, and its
 * saved UI state. Writes arrive by property id in setProperty(), mostly pass through store(), and
 * are announced to the domain if there is one. Reads mostly hand out clones, so that a caller
 * can't change the object through them. Ids unknown here go on to Entity.
 */
#include "model/rack/module/kalei_model_object.h"

#include "model/runtime/base/domain.h"

namespace quarlo_model {

void KaleiModelObject::fields(Fields& f) {
  Entity::fields(f);
  f.segment();
  f.ref(name);
  f.ref(comment);
  f.ref(color);
  f.requiredSoFar();
  f.s32(tag);
  f.ref(styleMaps);
  f.ref(category);
  f.ref(tags);
  f.ref(author);
  f.ref(authorUrl);
  f.f32(origBpm);
  f.ref(uiStateProps_);
  f.own(patchbay_);
  // Visits only the commands already in the map; reading adds none.
  for (auto& [refNum, command] : undoableCommands_) f.own(command);
  if (!f.reading()) return;
  state_ = kKmoWasRead;
  // A file may lack the name, but an object that was read has one.
  if (!name) name = String::newFromCString(mm(), "Untitled");
}

// Leaves out the patchbay and the undoable commands, which fields() passes as owned.
void KaleiModelObject::subObjects(Fields& f) {
  f.ref(name);
  f.ref(comment);
  f.ref(color);
  f.ref(category);
  f.ref(tags);
  f.ref(styleMaps);
  f.ref(author);
  f.ref(authorUrl);
  f.ref(uiStateProps_);
}

// The map keeps its reference; an unknown number gives null.
Command* KaleiModelObject::undoableCommandForRefNum(int64_t refNum) const {
  const auto found = undoableCommands_.find(refNum);
  return found == undoableCommands_.end() ? nullptr : found->second.get();
}

void KaleiModelObject::setUiStateProperty(int key, Object* value) {
  if (!uiStateProps_) uiStateProps_ = HashMap::newHashMap(mm());
  // The map gets a clone, so later changes to the caller's value don't reach it. Null leaves an
  // existing entry as it was.
  if (value) uiStateProps_->put(Integer::newInteger(mm(), key), value->clone());
}

void KaleiModelObject::notifyProperty(unsigned propertyId, Object* value, Object* arg) {
  if (Domain* domain = getDomain()) domain->notifyPropertyChanged(getEntityId(), propertyId, arg, value);
}

// A value of another type is stored as null, which clears the property, and listeners are then
// told null as well. The object is kept as passed, so a caller that goes on using it must clone it
// first.
template <class T>
void KaleiModelObject::store(Ref<T>& place, unsigned propertyId, Object* value) {
  place = dynamic_cast<T*>(value);
  notifyProperty(propertyId, place);
}

void KaleiModelObject::setProperty(unsigned propertyId, int index, Object* value, Object* arg) {
  switch (propertyId) {
    case kPropName:
      return store(name, propertyId, value);
    case kPropComment:
      return store(comment, propertyId, value);
    case kPropColor:
      return store(color, propertyId, cloneOf(value));
    case kPropStyleMaps:
      // Stored without telling listeners, unlike its neighbours.
      styleMaps = dynamic_cast<HashMap*>(value);
      return;
    case kPropDefaultColor:
      // Applies only while there is no colour, and is announced as kPropColor because that is the
      // property that changes.
      if (!color) store(color, kPropColor, cloneOf(value));
      return;
    case kPropCategory:
      return store(category, propertyId, value);
    case kPropTags:
      return store(tags, propertyId, value);
    case kPropAuthor:
      return store(author, propertyId, value);
    case kPropAuthorUrl:
      return store(authorUrl, propertyId, value);
    case kPropOrigBpm:
      // Anything but a Float is ignored here, where store() would clear the property.
      if (auto* bpm = Float::cast(value)) {
        origBpm = bpm->getFloatValue();
        notifyProperty(propertyId, value);
      }
      return;
    case kPropUiState:
      if (auto* key = Integer::cast(arg)) setUiStateProperty(key->getIntValue(), value);
      return;
    default:
      Entity::setProperty(propertyId, index, value, arg);
  }
}

Object* KaleiModelObject::getProperty(unsigned propertyId, int index, Object* arg) {
  switch (propertyId) {
    case kPropName:
      return cloneOf(name);
    case kPropComment:
      return cloneOf(comment);
    case kPropColor:
      return cloneOf(color);
    case kPropStyleMaps:
      // The map itself, not a clone: changes that the caller makes to it are changes to this
      // object.
      return styleMaps;
    case kPropCategory:
      return cloneOf(category);
    case kPropTags:
      return cloneOf(tags);
    case kPropAuthor:
      return cloneOf(author);
    case kPropAuthorUrl:
      return cloneOf(authorUrl);
    case kPropOrigBpm:
      return Float::newFloat(mm(), origBpm);
    default:
      return Entity::getProperty(propertyId, index, arg);
  }
}

PropertyChangedMessage* KaleiModelObject::olh_makePropertyChangedMsg(Domain* offlineDomain, entityId target,
                                                                     unsigned propertyId, Object* arg, Object* value) {
  // A mismatch is only logged, and the message is still made. A thread without a current domain
  // passes unlogged.
  if (const Domain* current = Domain::current(); current && current != offlineDomain)
    error("MEM ERR, KMO WRONG DOMAIN, offlineDom: %p thread: %p\n", static_cast<void*>(offlineDomain),
          static_cast<const void*>(current));
  return PropertyChangedMessage::newMsg(offlineDomain->getMemoryManager(), getEntityId(), target, propertyId, arg,
                                        value);
}

// What the other object lacks keeps its present value here; category, tags and author are not
// taken over.
void KaleiModelObject::copyTextsFrom(const KaleiModelObject* other) {
  if (other->name) name = cloneOf(other->name);
  if (other->comment) comment = cloneOf(other->comment);
  if (other->color) color = cloneOf(other->color);
}

}  // namespace quarlo_model
