/*
 * Keeps the stacks of a project in order and hands setup, rendering, events and shutdown on to
 * them. Position 0 has a special role: findMasterClock looks for the clock there alone, moveGroup
 * refuses to move a stack to or from it, and shutdown, which works from the end, reaches it last.
 * The clock is held as a plain pointer beside the list, so it has to be cleared before its module
 * goes; the transport getters then fall back to fixed answers. Adding, removing and moving a stack
 * are announced through notifyProperty once the list has changed.
 */
#include "model/rack/document/session.h"

#include <algorithm>

#include "model/media/files/kalei_file_utils.h"
#include "model/music/units.h"
#include "model/rack/document/kalei_file.h"
#include "model/rack/document/list_edits.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/port/patchbay.h"
#include "model/runtime/base/domain.h"

namespace quarlo_model {

using quarlo_base::EntityRef;

Session* Session::newSession(MemoryManager* mm, String* name) {
  Session* session = make(mm);
  session->init(-1, kProjectEntity);
  session->name = name;
  return session;
}

void Session::initSelf() { groups_ = ArrayList::newArray(mm(), 16); }

// No name goes with a value here, so its place in the order is all that tells it apart: swapping
// two calls would mix up their values in existing projects.
void Session::fields(Fields& f) {
  KaleiModelObject::fields(f);
  f.segment();
  f.s32(currGroupOffset_);
  f.requiredSoFar();
  f.ref(pathName_);
  f.ref(groups_);
  f.u32(copyAudioOnSave_);
  f.s32(transLoopState_);
  f.f64(transLoopStart_);
  f.f64(transLoopEnd_, 15);
  f.s32(arrangementEnabled_);
  f.s32(reserved_);
  f.f32(masterVolume);
  f.f32(altVolume);
  f.u32(mainRecEnable);
  f.u32(altRecEnable);
  f.u32(takeNumber_, 100);
  f.own(prevPathName_);
  f.own(protoList_);
}

void Session::subObjects(Fields& f) {
  KaleiModelObject::subObjects(f);
  f.ref(pathName_);
  f.ref(groups_);
}

void Session::wasRead() {
  // The first mention claims the stack with setSession, and a second mention finds that claim and
  // is dropped. The claim must therefore be made inside the test, before the next entry is judged.
  keepOnly<Group>(groups_, [this](Group& group) {
    if (group.getSession()) return false;  // a damaged file lists it twice, or for two projects
    group.setSession(this);
    return true;
  });
  // An empty project is allowed; findMasterClock would report it as an error.
  if (getNumGroups()) findMasterClock();
}

void Session::removeFromDomain() {
  for (size_t i = getNumGroups(); i-- > 0;) getGroup(i)->removeFromDomain();
  KaleiModelObject::removeFromDomain();
}

// Stacks --------------------------------------------------------------------------------------------------------------

template <class Matches>
static Group* findGroup(const Session& session, Matches matches) {
  // The search ends at the first match, so of two stacks with the same name the earlier one is
  // found. Several callers use the result only as a yes or no.
  for (size_t i = 0; i < session.getNumGroups(); ++i)
    if (Group* group = session.getGroup(i); matches(*group)) return group;
  return nullptr;
}

Group* Session::getGroupByGroupId(unsigned groupId) const {
  return findGroup(*this, [groupId](const Group& group) { return group.getGroupId() == groupId; });
}

Group* Session::getGroupWithName(const String* groupName) const {
  return findGroup(*this, [groupName](const Group& group) { return group.name && group.name->equals(groupName); });
}

StandardModule* Session::getModuleWithName(const String* moduleName) const {
  StandardModule* module = nullptr;
  // The single = is meant: the test stores what the stack answers, and a module that is not null
  // ends the search. If no stack has one, the last null remains.
  findGroup(*this, [&](const Group& group) { return (module = group.getModuleWithName(moduleName)); });
  return module;
}

unsigned Session::numGroupsOfType(unsigned type) const {
  unsigned count = 0;
  for (size_t i = 0; i < getNumGroups(); ++i) count += getGroup(i)->getType() == type;
  return count;
}

unsigned Session::indexOfLastGroupOfType(unsigned type) const {
  // The first walk stops at the first stack of the type, the second behind the run that starts
  // there. For types A, B, B, C and a search for B the answer is 3, one past the last B of the
  // run. A type that does not occur gives the number of stacks.
  unsigned i = 0;
  while (i < getNumGroups() && getGroup(i)->getType() != type) ++i;
  while (i < getNumGroups() && getGroup(i)->getType() == type) ++i;
  return i;
}

void Session::addGroup(Group* group, int index) {
  // A negative index appends.
  groups_->insert(group, index < 0 ? groups_->size() : size_t(index));
  group->setSession(this);
  notifyProperty(kSessionGroupAdded, EntityRef::newEntityRef(mm(), group->getEntityId()));
}

void Session::removeGroup(Group* group) {
  // The list may hold the last reference, and the entity id is still read for the notification
  // after the entry is gone.
  const Ref<Group> alive = group;
  group->setSession(nullptr);
  if (const int index = indexForGroup(group); index >= 0) groups_->removeItemAt(size_t(index));
  notifyProperty(kSessionGroupRemoved, EntityRef::newEntityRef(mm(), group->getEntityId()));
}

bool Session::moveGroup(int from, int to) {
  const Ref<Group> group = getGroup(size_t(from));
  // The modules are told while the stack is still at its old place.
  for (size_t i = 0; group && i < group->getNumModules(); ++i) group->getModule(i)->willBeMoved();
  // Place 0 belongs to the stack with the clock, which must stay first to be found and to render
  // ahead of the others.
  if (from == 0 || to == 0 || !moveWithin(*groups_, from, to)) {
    error("Session.moveGroup, oldOffset: %d newOffset: %d\n", from, to);
    return false;
  }
  notifyProperty(kSessionGroupMoved, EntityRef::newEntityRef(mm(), group->getEntityId()));
  return true;
}

// A stack leaves: everything that points to it or its modules is cleared first.
void Session::leave(Group* group) {
  const Ref<Group> alive = group;
  // These two steps run while the stack still belongs to the project; removeGroup ends that, so it
  // comes last.
  group->deInitProductionData();
  group->removeFromDomain();
  removeGroup(group);
}

void Session::deleteGroup(entityId id, bool notify) {
  Group* group = getGroupByGroupId(id.id);
  if (!group) return error("Session.deleteGroup, no stack: %u.%u.%u.%u\n", id.domain, id.scope, id.type, id.id);
  group->deleteAllModules();
  leave(group);
  // Only after the stack has left the list does its own solo state stop counting: if it was the
  // only one soloed, the status now falls to 0.
  updateSoloStatus();
  if (notify) notifyDeleted(id);
}

// Answers whether stacks remain, which is what keeps the loop in shutdown going: with three stacks
// it says true, true, false.
bool Session::shutdownLastGroup() {
  if (!getNumGroups()) return false;
  Group* last = getGroup(getNumGroups() - 1);
  // Cleared before the stack shuts down, so that a transport getter called meanwhile finds null
  // and not a module that is gone.
  if (getNumGroups() == 1) masterClock_ = nullptr;  // it is there
  last->shutdown();
  leave(last);
  return getNumGroups() > 0;
}

void Session::shutdown() {
  while (shutdownLastGroup()) continue;
}

void Session::sendEventToAllGroups(Event* event, bool activeOnly) {
  for (size_t i = 0; i < getNumGroups(); ++i)
    if (!activeOnly || getGroup(i)->isInRenderLoop()) getGroup(i)->handleEvent(event);
}

void Session::moduleWillBeDeleted(StandardModule* module) {
  // Only the address is compared. From here on the clock counts as stopped at beat 0, with the
  // default tempo and bar length.
  if (masterClock_ == module) masterClock_ = nullptr;
  for (size_t i = 0; i < getNumGroups(); ++i) getGroup(i)->moduleWillBeDeleted(module);
}

void Session::updateSoloStatus() {
  // A property that is missing or not a number counts as not soloed.
  const auto isSoloed = [](Group& group) { return integerOr(group.getProperty(kGroupSoloState, 0, nullptr), 0) != 0; };
  const unsigned status = findGroup(*this, isSoloed) != nullptr;
  // Stays quiet unless the status differs, so repeated calls send no repeated change.
  if (status != soloStatus_) setIntProperty(kGroupSoloState, int(status));
}

void Session::updateAllTrackDelays() {
  // Two passes are needed, because the largest delay must be known before a stack is told of it.
  // Delays of 0, 5 and 12 ms make the base 12 for all three stacks.
  float base = 0;
  for (size_t i = 0; i < getNumGroups(); ++i) base = std::max(base, getGroup(i)->getTotalTrackDelayMs());
  for (size_t i = 0; i < getNumGroups(); ++i) getGroup(i)->setSessionBaseDelayMs(base);
}

// Transport -----------------------------------------------------------------------------------------------------------

void Session::findMasterClock() {
  const Group* first = getGroup(0);
  if (!first) return error("Session.findMasterClock, no groups!\n");
  for (size_t i = 0; i < first->getNumModules(); ++i) {
    // The first module with this code wins. If there is none, masterClock_ keeps the value it had.
    if (first->getModule(i)->getTypeCode() != typeCode("gclk")) continue;
    masterClock_ = first->getModule(i);
    return;
  }
  error("Session.findMasterClock, no clock found!\n");
}

bool Session::getMasterClockRunning() const {
  // The cast gives null both for a missing clock and for a module of another class, so one test
  // covers both.
  const auto* clock = dynamic_cast<const MasterClock*>(masterClock_);
  return clock && clock->isRunning();
}

double Session::getMasterClockBeat() const {
  const auto* clock = dynamic_cast<const MasterClock*>(masterClock_);
  return clock ? clock->getCurrBeat() : 0;
}

float Session::getMasterClockBPM() const {
  return masterClock_ ? masterClock_->getFloatParamById(MasterClock::kTempo) : music::kDefaultTempo;
}
int Session::getMasterClockBeatsPerBar() const {
  return masterClock_ ? masterClock_->getIntParamById(MasterClock::kBeatsPerBar) : music::kDefaultBeatsPerBar;
}

void Session::setArrangementEnabled(bool enabled) {
  arrangementEnabled_ = enabled;
  sendEventToAllGroups(
      quarlo_event::StandardMessage::newStandardMsg(mm(), kTracksStopped, getEntityId(), getEntityId()));
}

// The file ------------------------------------------------------------------------------------------------------------

void Session::setPathName(String* path) {
  // The old path must be saved before it is overwritten. Only one step is remembered: a second
  // call replaces the path saved by the first.
  prevPathName_ = pathName_;
  pathName_ = path;
}

std::string Session::sessionNameForSessionBundle(std::string_view path) {
  const size_t slash = path.rfind('/'), point = path.rfind('.');
  // For "/Songs/Live.k2s" the slash is at 6 and the point at 11, which leaves the 4 characters of
  // "Live". A path without a slash, without a point in its last part, or with nothing before that
  // point is refused.
  if (slash != std::string_view::npos && point != std::string_view::npos && point > slash + 1)
    return std::string(path.substr(slash + 1, point - slash - 1));
  // A string_view need not end in a zero, so the length is passed along.
  quarlo_base::print("Bad pathname for file: %.*s\n", int(path.size()), path.data());
  return "";
}

std::string Session::filePathForSessionBundle(const std::string& path) {
  // The bundle's path serves as the folder: "/Songs/Live.x" leads to "/Songs/Live.x/Live.k2s".
  return filePathForSessionBundle(path, sessionNameForSessionBundle(path));
}

std::string Session::filePathForSessionBundle(const std::string& folder, const std::string& name) {
  return folder + "/" + name + ".k2s";
}

void Session::setChangedWithNotify() {
  // The exchange tests and sets in one step, so only the call that turns the flag on sends the
  // notification, even if two threads arrive together.
  if (changed_.exchange(true)) return;
  notifyProperty(kSessionChanged, Integer::newInteger(mm(), 1));
}

bool Session::canRecord() const {
  if (pathName_) return true;
  // Without a domain nobody can be told, but the answer is still no.
  if (Domain* domain = getDomain())
    domain->userError("You have to save this project before you can make recordings of it!\n");
  return false;
}

unsigned Session::getTakeNumber() {
  // The number rises on the first call after the flag was set, and that call clears the flag.
  // Primed at 100, the first call gives 101 and so does the next.
  if (std::exchange(takeIncrementPrimed_, false)) {
    setChangedWithNotify();
    ++takeNumber_;
  }
  return takeNumber_;
}

void Session::setRemoteCtlrMode(int mode) { notifyProperty(kSessionRemoteCtlrMode, Integer::newInteger(mm(), mode)); }

// Rendering -----------------------------------------------------------------------------------------------------------

void Session::preProdSetup(EngineContext* context) {
  for (size_t i = 0; i < getNumGroups(); ++i) getGroup(i)->preProdSetup(context);
}

void Session::setModuleEngineContext(EngineContext* context) {
  for (size_t i = 0; i < getNumGroups(); ++i) getGroup(i)->setModuleEngineContext(context);
}

bool Session::needsUiInit() const {
  return findGroup(*this, [](const Group& group) { return group.needsUiInit(); });
}

void Session::preProdUISetup() {
  for (size_t i = 0; i < getNumGroups(); ++i) getGroup(i)->preProdUISetup();
}

void Session::postPreProdSetup() {
  for (size_t i = 0; i < getNumGroups(); ++i) getGroup(i)->postPreProdSetup();
}

bool Session::moduleMetaUpdated() const {
  return findGroup(*this, [](const Group& group) { return group.moduleMetaUpdated(); });
}

void Session::reinitializeBuffers(EngineContext* context) {
  // The context is kept for the project itself, then goes to the patchbay, if there is one, and
  // last to the stacks.
  engineContext_ = context;
  if (getPatchbay()) getPatchbay()->reinitializeBuffers(context);
  for (size_t i = 0; i < getNumGroups(); ++i) getGroup(i)->reinitializeBuffers(context);
}

void Session::preRender(RenderContext* context) {
  if (getPatchbay()) getPatchbay()->preRender(context);
}

void Session::postRender(RenderContext* context) {
  if (getPatchbay()) getPatchbay()->postRender(context);
}

// The clock's stack comes first: those after it hear its beats in the same pass.
void Session::render(RenderContext* context) {
  // One stack outside the render loop is enough to hold back the notifications of this pass, and
  // the time of the pass is not added to the timer either.
  bool allRender = true;
  for (size_t i = 0; i < getNumGroups(); ++i) {
    Group* group = getGroup(i);
    if (group->isInRenderLoop()) {
      group->render(context);
    } else {
      allRender = false;
    }
  }
  if (allRender) checkParamChangedTimer(context);
}

void Session::checkParamChangedTimer(const RenderContext* context) {
  constexpr float kIntervalMs = 33;
  // Passes of 10 ms bring the sum to 10, 20, 30 and 40, so the fourth one notifies. The 7 ms left
  // over are dropped, which makes 33 ms the shortest interval, not the average.
  paramTimerMs_ += float(context->msPerControlFrame) * float(context->controlFrames);
  if (paramTimerMs_ < kIntervalMs) return;
  paramTimerMs_ = 0;
  if (Group* first = getGroup(0)) first->notifyChangedParams();
  // The offset may point to no stack, hence the test for null.
  if (Group* current = getGroup(size_t(currGroupOffset_))) current->notifyChangedParams();
  for (size_t i = 1; i < getNumGroups(); ++i) getGroup(i)->notifyGroupMixChangedParams();
  notifyLevels(kSessionAudioInputLevels, 2 * LevelRecord::kSize, &Group::addAudioInputMeteringToList);
  notifyLevels(kSessionAudioOutputLevels, 2 * LevelRecord::kSize, &Group::addAudioOutputMeteringToList);
  notifyLevels(kSessionMidiInputLevels, 2 * MidiActivityRecord::kSize, &Group::addMidiInputMeteringInfoToList);
  // The first three kinds of levels are collected at each interval, those of the MIDI outputs only
  // when a stack reports a change.
  if (findGroup(*this, [](const Group& group) { return group.midiOutputMeteringChanged(); }))
    notifyLevels(kSessionMidiOutputLevels, 2 * MidiActivityRecord::kSize, &Group::addMidiOutputMeteringInfoToList);
}

void Session::notifyLevels(unsigned propertyId, size_t valuesPerGroup, void (Group::*collect)(ParamValueArray*)) {
  // Sized for what all stacks together may add; they append to the one array in list order.
  ParamValueArray* levels = ParamValueArray::newArray(mm(), valuesPerGroup * getNumGroups());
  for (size_t i = 0; i < getNumGroups(); ++i) (getGroup(i)->*collect)(levels);
  // If no stack added anything, there is nothing to tell.
  if (levels->size()) notifyProperty(propertyId, levels);
}

}  // namespace quarlo_model
