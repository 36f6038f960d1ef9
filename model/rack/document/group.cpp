/*
 * Keeps a stack's list of modules, and with it what depends on that list: the pointers to its
 * input and output, the reference for preset boundaries, the patchbay's connections and the entity
 * ids. Deleting and shutting down both end in takeOut(), but only deletion warns the other modules
 * first. Clock, session id and change notices come from the session; a stack without one has its
 * own patchbay and gets null, an empty id or -1 for the rest.
 */
#include "model/rack/document/group.h"

#include <algorithm>

#include "model/rack/document/list_edits.h"
#include "model/rack/document/session.h"
#include "model/rack/port/engine_buses.h"
#include "model/rack/port/patchbay.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/model_edit.h"

namespace quarlo_model {

Group* Group::newGroup(MemoryManager* mm, String* name) {
  Group* group = make(mm);
  group->init(-1, kStackEntity);
  group->name = name;
  return group;
}

// One preset is there from the start, so that number 0, which is the current one in a new stack,
// can be looked up.
void Group::initSelf() {
  modules_ = ArrayList::newArray(mm(), 16);
  presetDetails_ = ArrayList::newArray(mm());
  presetDetails_->add(newFirstPreset());
  setPresetTimeline(newPresetTimeline());
}

// Id and number differ: the counter starts at 1, so the first preset of a new stack has id 1 but
// number 0.
PresetDetail* Group::newFirstPreset() {
  PresetDetail* first = PresetDetail::newDetail(mm(), String::newFromCString(mm(), "Preset-1"), nextPresetId_++);
  first->presetNum = 0;
  return first;
}

Timeline* Group::newPresetTimeline() const {
  Timeline* timeline = Timeline::newTimeline(mm());
  timeline->type = timeline->id = 1;
  return timeline;
}

void Group::setPresetTimeline(Timeline* timeline) {
  presetTimeline_ = timeline;
  timeline->setTargetEntity(this);
}

void Group::removeFromDomain() {
  forEachModule([](StandardModule* module) { module->removeFromDomain(); });
  KaleiModelObject::removeFromDomain();
}

entityId Group::getSessionEid() const { return session_ ? session_->getEntityId() : entityId(); }
StandardModule* Group::getMasterClock() const { return session_ ? session_->getMasterClock() : nullptr; }
void Group::primeTakeIncrement() {
  if (session_) session_->primeTakeIncrement();
}

void Group::setSessionChanged() {
  changed_ = true;
  if (session_) session_->setChangedWithNotify();
}

Patchbay* Group::getPatchbay() const { return session_ ? session_->getPatchbay() : getLocalPatchbay(); }
int Group::getIndexInSession() const { return session_ ? session_->indexForGroup(this) : -1; }

// A bus is taken when the input of another aux stack in the session hears it. The stack's own
// input does not count, and without a session no bus is taken.
unsigned Group::getFreeAuxBus() const {
  return firstFreeAuxBus([this](PortRef bus) {
    for (unsigned i = 0; session_ && i < session_->getNumGroups(); ++i) {
      const Group* other = session_->getGroup(i);
      const GroupIn* in = other == this || other->getType() != kAuxStack ? nullptr : other->getGroupInModule();
      if (in && in->hears(bus)) return true;
    }
    return false;
  });
}

// The modules ---------------------------------------------------------------------------------------------------------

StandardModule* Group::getModuleByModId(unsigned moduleId) const {
  for (size_t i = 0; i < modules_->size(); ++i)
    if (getModule(i)->getModuleId() == moduleId) return getModule(i);
  return nullptr;
}

StandardModule* Group::getModuleWithName(const String* moduleName) const {
  for (size_t i = 0; i < modules_->size(); ++i)
    if (const String* name = getModule(i)->name; name && name->equals(moduleName)) return getModule(i);
  return nullptr;
}

// Both pointers are cleared first, so that a module which has left the list is not pointed to any
// longer. Of several inputs or outputs the last one counts.
void Group::findGroupHeadAndMix() {
  groupIn_ = nullptr;
  groupOut_ = nullptr;
  forEachModule([this](StandardModule* module) {
    if (auto* in = dynamic_cast<GroupIn*>(module)) groupIn_ = in;
    if (auto* out = dynamic_cast<GroupOut*>(module)) groupOut_ = out;
  });
}

// The module must be in the list before the search for input and output, which goes through the
// list.
void Group::addModule(StandardModule* module, int index) {
  modules_->insert(module, index < 0 ? modules_->size() : size_t(index));
  module->setGroup(this);
  findGroupHeadAndMix();
}

void Group::deleteModule(entityId id, bool notify) {
  const Ref<StandardModule> module = getModuleByModId(id.id);
  if (!module) return error("Group.deleteModule, can't find modId: %u\n", id.id);
  module->willBeDeleted();
  // The others are told while the module still has its place and its id. Without a session only
  // this stack's modules hear of it.
  session_ ? session_->moduleWillBeDeleted(module) : moduleWillBeDeleted(module);
  takeOut(module);
  Domain* domain = getDomain();
  if (!notify || !domain) return;
  domain->notify(quarlo_event::ModelEditedMessage::newMsg(mm(), quarlo_event::kDeleteModule, 0, getEntityId(),
                                                          domain->getEntityId(), id, nullptr, nullptr));
  notifyModelUpdateDone(domain, getEntityId());
}

void Group::moduleWillBeDeleted(StandardModule* module) {
  forEachModule([module](StandardModule* other) { other->moduleWillBeDeleted(module); });
}

// The steps run from the outside in: recording ends first, then the module's production data, its
// connections, its entity and at last its place in the list.
void Group::takeOut(StandardModule* module) {
  // The list may hold the last reference, and the module is still used after it has been removed
  // from there.
  const Ref<StandardModule> alive = module;
  if (module == groupOut_ && renderStarted_)  // its takes are finished, with all that was played
    for (const PortType type : {kAudioPort, kMidiPort}) stopRecording(type);
  module->deInitProductionData();
  module->postProdTeardown();
  if (Patchbay* patchbay = getPatchbay()) patchbay->removeModule(module);
  // Read before the module leaves its domain, because the notice at the end names it by this id.
  const entityId id = module->getEntityId();
  module->removeFromDomain();
  if (const int index = modules_->indexOf(module); index >= 0) modules_->removeItemAt(size_t(index));
  module->setGroup(nullptr);
  findGroupHeadAndMix();
  setupPresetBoundaryReference();
  notifyProperty(kGroupModuleRemoved, quarlo_base::EntityRef::newEntityRef(mm(), id));
}

// From the last to the first. The edit message is left out, but takeOut() still reports each
// module that goes.
void Group::deleteAllModules() {
  while (!modules_->isEmpty()) deleteModule(getModule(modules_->size() - 1)->getEntityId(), false);
}

// Here a module shuts its own connections down; willBeDeleted() is not called and the other
// modules are not warned.
void Group::shutdown() {
  while (!modules_->isEmpty()) {
    StandardModule* last = getModule(modules_->size() - 1);
    last->shutdownConnections();
    takeOut(last);
  }
}

// The place to start from is looked up in the list; the argument "from" serves only the error
// text. In a stack of 4 modules "to" may be 0 to 4, one more than the last index.
bool Group::moveModule(entityId id, int from, int to) {
  const Ref<StandardModule> module = getModuleByModId(id.id);
  if (!module) {
    error("Group.moveModule invalid moduleId: %u\n", id.id);
    return false;
  }
  if (to < 0 || to > int(getNumModules())) {  // before the module lets go of its neighbours
    error("Group.moveModule, from: %d to: %d\n", from, to);
    return false;
  }
  module->willBeMoved();
  moveWithin(*modules_, modules_->indexOf(module), to);
  module->wasMoved();
  setupPresetBoundaryReference();
  notifyProperty(kGroupModuleMoved, quarlo_base::EntityRef::newEntityRef(mm(), id));
  return true;
}

void Group::sendEventToAllModules(Event* event, bool activeOnly) {
  forEachModule([&](StandardModule* module) {
    if (!activeOnly || module->isInRenderLoop()) module->handleEvent(event);
  });
}

namespace {
// The old id is noted before the directory forgets the entity and enters it again under the given
// scope with the same type. An entity without a domain keeps its id and gets no entry in the map.
void renewEntity(Entity* entity, unsigned scope, HashMap* oldToNew) {
  const Ref<Entity> alive = entity;
  const entityId old = entity->getEntityId();
  Domain* domain = entity->getDomain();
  if (!domain) return;
  domain->getDirectory().forget(entity);
  domain->getDirectory().addEntity(entity, int(scope), old.type);
  oldToNew->put(quarlo_base::EntityRef::newEntityRef(entity->mm(), old),
                quarlo_base::EntityRef::newEntityRef(entity->mm(), entity->getEntityId()));
}
}  // namespace

// The map has to be complete before remapEids() uses it, since a module may refer to one that is
// renewed after it.
void Group::renewEid(unsigned scope, HashMap* oldToNew) {
  renewEntity(this, scope, oldToNew);
  forEachModule([&](StandardModule* module) { renewEntity(module, scope, oldToNew); });
}

void Group::remapEids(unsigned domainId, unsigned oldScope, const HashMap* oldToNew) {
  forEachModule([&](StandardModule* module) { module->remapEids(domainId, oldScope, oldToNew); });
}

}  // namespace quarlo_model
