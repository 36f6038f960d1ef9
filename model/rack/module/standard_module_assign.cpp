// What moves a module's parameters from outside: notes, controllers and OSC addresses, and how it learns them.
#include <algorithm>
#include <cmath>

#include "model/rack/module/standard_module.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/osc_event.h"

namespace quarlo_model {

namespace {
// Sequences may have more steps than their lanes begin with.
bool hasItem(const StandardModule& module, const ParamMeta* meta, unsigned index) {
  // Index 0 passes for any known parameter, indexed or not, and an unknown one fails. Beyond 0 the
  // limit is the larger of the declared count and the module's present one: with 16 declared and
  // 32 in the module, 31 passes and 32 does not.
  if (!meta || index == 0 || !meta->isIndexed()) return meta && index == 0;
  return index < std::max(meta->numIndexedItems, module.numParamItems(meta->paramId));
}
}  // namespace

// The map keeps one of two shapes under a parameter id: a bare ParamDetail, or an ArrayList with a
// slot for each item. The result is null for an index that hasItem refuses, which is also logged,
// and for an item without a detail when create is false.
ParamDetail* StandardModule::getParamDetailById(unsigned id, unsigned index, bool create) {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  if (!hasItem(*this, meta, index)) {
    error("StdMod, illegal index: %u for fetching param detail, paramId: %u\n", index, id);
    return nullptr;
  }
  Object* found = paramDetailMap_->get(int(id));
  auto* list = dynamic_cast<ArrayList*>(found);
  // A bare detail answers for index 0 alone, so that a higher item is not mistaken for it.
  auto* detail = list ? list->get<ParamDetail>(index) : index == 0 ? dynamic_cast<ParamDetail*>(found) : nullptr;
  if (detail || !create) return detail;
  detail = ParamDetail::newDetail(mm(), id, index, meta->offset);
  storeParamDetail(detail);
  return detail;
}

// Puts the detail in the map and leaves assignments_ alone. Whoever overwrites a slot has to
// release the old detail first, as replaceParamDetailForParam does, or events would go on moving
// the parameter through the detail that was replaced.
bool StandardModule::storeParamDetail(ParamDetail* detail) {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(detail->paramId);
  if (!hasItem(*this, meta, detail->index)) {
    error("StdMod, illegal index: %u for setting param detail\n", detail->index);
    return false;
  }
  Integer* key = Integer::newInteger(mm(), int(detail->paramId));
  if (!meta->isIndexed()) {
    paramDetailMap_->put(key, detail);
    return true;
  }
  Object* found = paramDetailMap_->get(int(detail->paramId));
  auto* list = dynamic_cast<ArrayList*>(found);
  if (!list) {
    list = ArrayList::newArray(mm(), meta->numIndexedItems);
    if (dynamic_cast<ParamDetail*>(found)) list->set(0, found);  // of a file from before it had items
    paramDetailMap_->put(key, list);
  }
  list->set(detail->index, detail);
  return true;
}

// The old detail is released while the map can still find it. If the new one is refused for its
// index, it is not assigned either, and the old one stays in its place but no longer listens.
void StandardModule::replaceParamDetailForParam(ParamDetail* detail) {
  if (ParamDetail* old = getParamDetailById(detail->paramId, detail->index, false)) {
    removeParamMidiAssign(old);
    removeParamOscAssign(old);
  }
  if (!storeParamDetail(detail)) return;
  setupParamMidiAssign(detail);
  setupParamOscAssign(detail);
}

// Handles both shapes that the map may hold. Empty slots of a list are skipped, because
// dynamic_cast turns a null pointer into null.
template <class Visit>
void StandardModule::forEachParamDetail(Visit visit) const {
  const auto visitDetail = [&](Object* o) {
    if (auto* detail = dynamic_cast<ParamDetail*>(o)) visit(detail);
  };
  paramDetailMap_->forEach([&](Object*, Object* value) {
    if (auto* list = dynamic_cast<ArrayList*>(value)) {
      for (const Ref<Object>& item : *list) visitDetail(item);
    } else {
      visitDetail(value);
    }
  });
}

void StandardModule::setupParamMidiOscAssign() {
  forEachParamDetail([this](ParamDetail* detail) {
    setupParamMidiAssign(detail);
    setupParamOscAssign(detail);
  });
}

// Stack knobs are addressed by channel, as kStackKnobChannels plus the id of the stack. If stack 5
// was renewed as 9, a detail on kStackKnobChannels + 5 moves to kStackKnobChannels + 9. Channels
// at or below the base are left alone, as are stacks that oldToNew does not list. A detail that is
// already in assignments_ stays under the hash it was entered with.
void StandardModule::followStackKnobs(unsigned domainId, unsigned oldScope, const HashMap* oldToNew) {
  forEachParamDetail([&](ParamDetail* detail) {
    const int stack = detail->midiAssnChannel - kStackKnobChannels;
    const entityId old{uint16_t(domainId), uint16_t(oldScope), kStackEntity, uint16_t(stack)};
    const auto* renewed = stack > 0 ? oldToNew->get<quarlo_base::EntityRef>(old) : nullptr;
    if (renewed) detail->midiAssnChannel = kStackKnobChannels + renewed->getEntityId().id;
  });
}

// newIndex gives the new place of an old item, or a negative number if the item is gone. When item
// 1 of three is removed, 0 stays 0, 1 gives -1 and 2 gives 1: the second detail is released and
// the third moves to slot 1. If two items claim one slot, the lower old index keeps it and the
// other is released. Details that move need no new subscription, since assignments_ refers to the
// detail and not to its index.
void StandardModule::renumberAssignments(unsigned id, const std::function<int(unsigned)>& newIndex) {
  const Ref<ArrayList> before = paramDetailMap_->get<ArrayList>(int(id));
  if (!before) return;
  ArrayList* after = ArrayList::newArray(mm(), before->size());
  for (size_t i = 0; i < before->size(); ++i) {
    auto* detail = before->get<ParamDetail>(i);
    if (!detail) continue;
    if (const int index = newIndex(unsigned(i)); index >= 0 && !after->get<ParamDetail>(size_t(index))) {
      detail->index = unsigned(index);
      after->set(detail->index, detail);
    } else {
      removeParamMidiAssign(detail);
      removeParamOscAssign(detail);
    }
  }
  paramDetailMap_->put(Integer::newInteger(mm(), int(id)), after);
}

// Without a domain nothing happens. Letting go has an effect only when assignments_ has no entry
// for the hash, so unassign must erase its entry before it calls this.
void StandardModule::listenTo(uint32_t hash, bool on) {
  Domain* domain = getDomain();
  if (!domain) return;
  if (on) return domain->getNotificationManager().subscribe(getEntityId(), domain->getEntityId(), hash);
  if (!assignments_.contains(hash))  // else a parameter still listens
    domain->getNotificationManager().unsubscribe(getEntityId(), domain->getEntityId(), hash);
}

void StandardModule::subscribeToMidiEvent(unsigned eventType, int channel, int number) {
  listenTo(Event::eventHashFor(eventType, channel, number), true);
}
void StandardModule::unSubscribeFromMidiEvent(unsigned eventType, int channel, int number) {
  listenTo(Event::eventHashFor(eventType, channel, number), false);
}
void StandardModule::subscribeToOscEvent(const String* address) {
  listenTo(Event::eventHashFor(kOscEvent, 0, int(address->hash())), true);
}
void StandardModule::unSubscribeFromOscEvent(const String* address) {
  listenTo(Event::eventHashFor(kOscEvent, 0, int(address->hash())), false);
}

// A note, controller or address may move several parameters: the module stays subscribed until the last has let go of
// it.
void StandardModule::assign(uint32_t hash, ParamDetail* detail) {
  // A detail is entered once per hash, however often it is set up. One event therefore moves its
  // parameter once, and a single unassign is enough to remove it.
  auto& details = assignments_[hash];
  if (std::find(details.begin(), details.end(), detail) != details.end()) return;
  details.push_back(detail);
  listenTo(hash, true);
}

// A hash or detail that was never entered is ignored, so a release may be repeated. An entry goes
// away with its last detail, and shutdownAllParamMidiOscAssign relies on that to come to an end.
void StandardModule::unassign(uint32_t hash, ParamDetail* detail) {
  const auto details = assignments_.find(hash);
  if (details == assignments_.end()) return;
  std::erase(details->second, detail);
  if (!details->second.empty()) return;
  assignments_.erase(details);
  listenTo(hash, false);
}

void StandardModule::shutdownAllParamMidiOscAssign() {
  while (!assignments_.empty()) {
    // This has to be a copy: unassign shrinks the list and at last erases the entry while the loop
    // below still runs over the details.
    const auto [hash, details] = *assignments_.begin();
    for (ParamDetail* detail : details) unassign(hash, detail);
  }
}

void StandardModule::setupParamMidiAssign(ParamDetail* detail) {
  if (detail->hasMidiAssignment()) assign(detail->getEventHash(), detail);
}
// The hash is computed from what the detail holds now. Call this before changing the type, channel
// or number, or the entry under the former hash would not be found and would stay. The same goes
// for removeParamOscAssign and the address.
void StandardModule::removeParamMidiAssign(ParamDetail* detail) {
  if (detail->hasMidiAssignment()) unassign(detail->getEventHash(), detail);
}
void StandardModule::setupParamOscAssign(ParamDetail* detail) {
  if (detail->oscAssignAddr) assign(detail->getOscEventHash(), detail);
}
void StandardModule::removeParamOscAssign(ParamDetail* detail) {
  if (detail->oscAssignAddr) unassign(detail->getOscEventHash(), detail);
}

void StandardModule::notifyParamDetailChanged(ParamDetail* detail) {
  // Listeners get a clone, so later changes to the detail don't show in a message that was already
  // sent.
  notifyProperty(kPropParamDetail, detail->clone());
}

// Takes control changes and note-ons and ignores other events. The order matters: release under
// the old hash, write the new type, channel and number, then enter the detail under the new hash
// and tell the listeners.
void StandardModule::learnMidiAssignForParam(MidiEvent* event, unsigned id, unsigned index) {
  if (event->getEventType() != kControlChange && event->getEventType() != kNoteOn) return;
  ParamDetail* detail = getParamDetailById(id, index, true);
  if (!detail) return error("StdMod.learnMidiAssignForParam, invalid param Id: %u\n", id);
  removeParamMidiAssign(detail);  // the former control lets go
  detail->midiAssnType = event->getEventType() == kControlChange ? kControllerAssignment : kNoteAssignment;
  detail->midiAssnChannel = int(event->getChannelExt());
  detail->midiAssnNum = int(event->getData2());
  setupParamMidiAssign(detail);
  notifyParamDetailChanged(detail);
}

void StandardModule::learnOscAssignForParam(OscEvent* event, unsigned id, unsigned index) {
  ParamDetail* detail = getParamDetailById(id, index, true);
  // An event without an address ends here too, before the former assignment is released, so that
  // one stays in force.
  if (!detail || !event->getAddress()) return error("StdMod.learnOscAssignForParam, invalid param Id: %u\n", id);
  removeParamOscAssign(detail);
  detail->oscAssignAddr = cloneOf(event->getAddress());
  detail->oscPortNum = event->getPortNum();
  setupParamOscAssign(detail);
  notifyParamDetailChanged(detail);
}

void StandardModule::unlearnMidiAssignForParam(unsigned id, unsigned index) {
  ParamDetail* detail = getParamDetailById(id, index, false);
  if (!detail) return error("StdMod.UNlearnMidiAssignForParam, invalid param Id: %u\n", id);
  // Released first, since the removal still needs the assignment that the next line clears. The
  // detail itself stays in the map and may still hold an OSC address.
  removeParamMidiAssign(detail);
  detail->midiAssnType = kNoAssignment;
  notifyParamDetailChanged(detail);
}

void StandardModule::unlearnOscAssignForParam(unsigned id, unsigned index) {
  ParamDetail* detail = getParamDetailById(id, index, false);
  if (!detail) return error("StdMod.UNlearnOscAssignForParam, invalid param Id: %u\n", id);
  removeParamOscAssign(detail);
  detail->oscAssignAddr = nullptr;
  notifyParamDetailChanged(detail);
}

// Returns a copy, empty if nothing is assigned. Setting a parameter may thus change assignments_
// without disturbing the loop of the caller.
StandardModule::ParamDetails StandardModule::assignmentsFor(const Event* event) const {
  const auto found = assignments_.find(event->hash());
  return found == assignments_.end() ? ParamDetails() : found->second;
}

void StandardModule::handleMidiCcEvent(MidiEvent* event) {
  for (const ParamDetail* detail : assignmentsFor(event))
    handleMidiCcAssign(detail->paramId, detail->index, event->getData3());
}

void StandardModule::handleMidiNoteEvent(MidiEvent* event) {
  // Releasing the key does nothing; the parameter switches on the next press.
  if (!event->isNoteOnEquivalent()) return;
  for (const ParamDetail* detail : assignmentsFor(event)) handleMidiNoteAssign(detail->paramId, detail->index);
}

void StandardModule::setFromRange(unsigned id, unsigned index, float value, float min, float max) {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  // NaN has to be stopped here, because clamp lets it through and converting it to int is
  // undefined.
  if (!meta || meta->type == kPortRefListParam || std::isnan(value)) return;
  if (meta->isIndexed() && index >= numParamItems(id)) return;
  // The value is a share of the range, held within 0 and 1. In a range from 0 to 127, 0.5 gives
  // 63.5: an integer parameter is set to 64, any other to 63.5.
  const float scaled = (max - min) * std::clamp(value, 0.f, 1.f) + min;
  setParamById(id, index, meta->type == kIntParam ? ParamValue(int(std::round(scaled))) : ParamValue(scaled),
               {.origin = Origin::kController});
}

void StandardModule::handleMidiCcAssign(unsigned id, unsigned index, float value) {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  if (!meta) return;
  float min = 0, max = 1;
  getMinMaxValuesForParam(id, ~0u, meta, &min, &max);
  setFromRange(id, index, value, min, max);
  setSessionChanged();
}

// Each note-on switches between the ends of the range; a float parameter goes to the nearer one.
void StandardModule::handleMidiNoteAssign(unsigned id, unsigned index) {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  if (!meta) return;
  float min = 0, max = 1;
  getMinMaxValuesForParam(id, index, meta, &min, &max);
  // An integer from 0 to 1 that stands at 0 lies below the middle, 0.5, and goes to 1; the next
  // note finds it above and takes it back to 0. A float at 0.3 goes to 0 and one at 0.8 to 1.
  // Exactly in the middle, an integer goes to the minimum and a float to the maximum.
  const bool low = (min + max) * 0.5f > getFloatParamById(id, index);
  const bool toMax = meta->type == kIntParam ? low : !low;
  setFromRange(id, index, toMax ? 1 : 0, min, max);
  if (meta->isOrder()) setParamById(id, index, int(min), {.notify = false});  // so that each note-on gives it
  setSessionChanged();
}

// The range comes from the metadata alone, while the MIDI handlers ask getMinMaxValuesForParam.
void StandardModule::handleOscAssign(unsigned id, unsigned index, float value) {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  if (meta) setFromRange(id, index, value, meta->getMinValueAsFloat(), meta->getMaxValueAsFloat());
}

void StandardModule::handleOscEvent(OscEvent* event) {
  if (event->getArgFormat() == OscEvent::kOneNumber) {
    for (const ParamDetail* detail : assignmentsFor(event))
      handleOscAssign(detail->paramId, detail->index, event->getNumericArgument1());
    return;
  }
  // For a message with several numbers, the last argument holds them as one array; other formats
  // leave values null and are ignored.
  const auto* values = event->getArgFormat() == OscEvent::kNumbers
                           ? dynamic_cast<ParamValueArray*>(event->getArgument(event->getNumArguments() - 1))
                           : nullptr;
  if (!values) return;
  for (const ParamDetail* detail : assignmentsFor(event)) {
    const unsigned items = numParamItems(detail->paramId);
    // The numbers fill consecutive items, starting at the one assigned. With a detail at index 4,
    // six items and three numbers, items 4 and 5 are set and the third number is dropped.
    for (unsigned k = 0; k < values->size() && detail->index + k < items; ++k)
      handleOscAssign(detail->paramId, detail->index + k, values->get(k).asFloat());
  }
}

}  // namespace quarlo_model
