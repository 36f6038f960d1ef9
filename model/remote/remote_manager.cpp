/*
 * Follows one project, or a single stack in an engine without projects, on behalf of a controller,
 * and keeps the stack and module in focus. Events come in through handleEvent(): model news goes
 * to the handlers for stacks and modules, the rest changes state or reaches the module in focus.
 * Output is queued while the manager's own thread runs and leaves with render(); on another thread
 * it goes to the dispatch at once. Nothing is delivered before kRmRegistered has named the
 * dispatch.
 */
#include "model/remote/remote_manager.h"

#include "model/media/osc/osc_servers.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/osc_event.h"
#include "model/runtime/events/property.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::Domain;
using quarlo_base::EntityRef;
using quarlo_base::Integer;

void RemoteManager::fields(Fields& f) {
  f.own(spec_);
  f.own(midiOut_);
  f.own(events_);
  f.own(navIpAddr_);
  f.own(editIpAddr_);
}

void RemoteManager::init(ControllerSpec* spec, bool multipleManagers) {
  Entity::init(-1, quarlo_primitive::kRemoteEntity);
  spec_ = spec;
  multipleManagers_ = multipleManagers;
  midiOut_ = ArrayList::newArray(mm(), 64);
  events_ = ArrayList::newArray(mm(), 64);
}

void RemoteManager::shutdown() {
  info("RemoteManager.shutdown, curr group: %p\n", static_cast<void*>(currGroup_.get()));
  // removeSession() and removeGroup() also end the subscriptions, which letGoOfAll() alone does
  // not. This has to happen while the manager is still in its domain.
  if (session_) {
    removeSession(session_);
  } else if (currGroup_) {
    removeGroup(currGroup_);
  }
  letGoOfAll();
  removeFromDomain();
  enabled_ = false;
}

// Events --------------------------------------------------------------------------------------------------------------

void RemoteManager::handleEvent(Event* event) {
  if (handleModelNews(event)) return;
  auto* message = dynamic_cast<StandardMessage*>(event);
  Object* value = message ? message->getValue() : nullptr;
  const auto* number = dynamic_cast<Integer*>(value);
  switch (event->getEventType()) {
    case kRmWrappedMidi:
      if (auto* midi = dynamic_cast<MidiEvent*>(value)) handleWrappedMidiEvent(midi);
      return;
    case kRmControls:
      // A batch from the dispatch, handled in order as if each event had come alone.
      if (const auto* controls = dynamic_cast<ArrayList*>(value))
        for (const Ref<Object>& control : *controls)
          if (auto* one = dynamic_cast<Event*>(control.get())) handleEvent(one);
      // Sent once for a batch, after its last event, and also when the value was no list: the
      // dispatch counts the batches that are still out.
      return notifyDispatch(kRmControlsTaken);
    case kRmRegistered:
      // A number can only come out of a message, so `message` is not null below.
      if (!number) return;
      engineIndex_ = unsigned(number->getIntValue());
      dispatch_ = message->getSourceEid();
      return;
    case kRmEnabled:
    case kRmDisabled:
      enabled_ = event->getEventType() == kRmEnabled;
      return;
    case kRmUpdateRunningCtlrSpec:
      if (auto* spec = dynamic_cast<ControllerSpec*>(value)) {
        spec->setupForRemoteControl();
        spec_ = spec;
      }
      return;
    case kRmNavAddress:
      // Any other value, null included, clears the address, and queueOscOutput() then drops what
      // it gets.
      navIpAddr_ = dynamic_cast<IpPortAddr*>(value);
      return;
    case kRmEditAddress:
      editIpAddr_ = dynamic_cast<IpPortAddr*>(value);
      return;
    // Nothing to do here, but they end here and don't go on to Entity.
    case kRmStackSelected:
    case kRmFocusLost:
    case kRmFocusTaken:
      return;
    case kRmStackActive:
      // The number is a stack's id, not its index. If this manager is on that stack, it asks the
      // dispatch to make it the current one.
      if (number && wantsModelNews() && currGroup_ && currGroup_->getGroupId() == unsigned(number->getIntValue()))
        notifyDispatchCurrManager();
      return;
    default:
      Entity::handleEvent(event);
  }
}

// True: the event is dealt with. False lets handleEvent() go on with it, also for a property that
// is not listed here.
bool RemoteManager::handleModelNews(Event* event) {
  auto* news = event->getEventType() == kPropertyChanged ? dynamic_cast<PropertyChangedMessage*>(event) : nullptr;
  if (!news) return false;
  const entityId subject = entityIdOf(news->value);
  switch (news->propertyId) {
    case kGroupModuleAdded:
      handleModuleAdded(subject);
      return true;
    case kGroupModuleMoved:
      handleModuleMoved(subject);
      return true;
    case kGroupModuleRemoved:
      // The focus goes first, so that the handler can't find the removed module still in it.
      letGoOf(subject);
      handleModuleRemoved(subject);
      return true;
    case kSessionGroupAdded:
      setupGroupSubscriptions(subject);
      handleGroupAdded(subject);
      return true;
    case kSessionGroupMoved:
      handleGroupMoved(subject);
      return true;
    case kSessionGroupRemoved:
      letGoOf(subject);
      shutdownGroupSubscriptions(subject);
      handleGroupRemoved(subject);
      return true;
    // Subscribed to, but the base class does nothing with them.
    case kGroupPresetDetail:
    case kGroupCurrPreset:
    case kGroupMixParamChanged:
      return true;
    default:
      return false;
  }
}

void RemoteManager::handleWrappedMidiEvent(MidiEvent* event) {
  if (currModule_) currModule_->gr_HandleWrappedMidiEvent(event);
}

// Focus ---------------------------------------------------------------------------------------------------------------

void RemoteManager::addSession(Session* session) {
  if (!session) return;
  // Also when it is the same project again; otherwise its subscriptions would be made twice. The
  // project is held by a bare pointer, so removeSession() must come before it dies.
  if (session_) removeSession(session_);
  info("RemoteMgr addSession: %p\n", static_cast<void*>(session));
  session_ = session;
  setupSessionSubscriptions(session->getEntityId());
  for (size_t i = 0; i < session->getNumGroups(); ++i) setupGroupSubscriptions(session->getGroup(i)->getEntityId());
}

void RemoteManager::removeSession(Session* session) {
  // A project that is not the current one is ignored, so a late call can't take away its
  // successor.
  if (session != session_) return;
  info("RemoteMgr removeSession\n");
  letGoOfAll();
  for (size_t i = 0; i < session->getNumGroups(); ++i) shutdownGroupSubscriptions(session->getGroup(i)->getEntityId());
  shutdownSessionSubscriptions(session->getEntityId());
  session_ = nullptr;
}

void RemoteManager::addGroup(Group* group) {
  // Set directly, as setCurrGroup() does nothing without a project.
  currGroup_ = group;
  setupGroupSubscriptions(group->getEntityId());
}

void RemoteManager::removeGroup(Group* group) {
  // The id is read before letGoOfAll(), which may give up the last reference to the stack.
  shutdownGroupSubscriptions(group->getEntityId());
  letGoOfAll();
}

void RemoteManager::resetNavigation() {
  // Without a project this changes nothing, but the dispatch is told all the same.
  setCurrGroup(nullptr, 0);
  notifyDispatch(kRmNavigationReset);
}

Group* RemoteManager::getGroup(unsigned column, unsigned first) const {
  // Column 3 of a mixer that begins with stack 8 is stack 11 of the project.
  if (!isPlugin()) return session_ ? session_->getGroup(column + first) : nullptr;
  // A plug-in's one stack is at column 0 of section 0; `first` from 0 to 7 is still section 0.
  // Another place is logged, and the caller gets the one stack anyway.
  if (const unsigned section = first / kStacksInSection; column || section)
    error("GridRemoteManager.getGroup (Plugin Mode), bad colNum (%u) or stack section (%u)\n", column, section);
  return currGroup_;
}

void RemoteManager::setCurrGroup(Group* group, int index) {
  if (!session_) return;
  // The field is empty while the old stack is told, and `previous` keeps that stack alive through
  // the call. The module in focus is left as it is.
  if (const Ref<Group> previous = std::exchange(currGroup_, Ref<Group>()))
    previous->setRemoteManagerFocused(this, false);
  currGroupIndex_ = index;
  currGroup_ = group;
  if (group) group->setRemoteManagerFocused(this, true);
}

void RemoteManager::setCurrModule(StandardModule* module) {
  if (const Ref<StandardModule> previous = std::exchange(currModule_, Ref<StandardModule>()))
    previous->setRemoteManagerFocused(this, false);
  currModule_ = module;
  if (module) module->setRemoteManagerFocused(this, true);
}

// A module or stack leaves the model: it must not live on, nor be played, because a controller was on it.
void RemoteManager::letGoOf(entityId gone) {
  // Noted before letGoOfAll() can clear it, so that handleCurrModuleRemoved() is called once,
  // whether the module itself went or its stack.
  const bool hadModule = currModule_;
  if (currGroup_ && currGroup_->getEntityId() == gone) letGoOfAll();
  // A module that no longer has a stack counts as gone, even if the news was about something else.
  if (currModule_ && (currModule_->getEntityId() == gone || !currModule_->getGroup())) setCurrModule(nullptr);
  if (hadModule && !currModule_) handleCurrModuleRemoved();
}

void RemoteManager::letGoOfAll() {
  setCurrModule(nullptr);
  // Not through setCurrGroup(), which returns early without a project and would leave the stack in
  // focus.
  if (const Ref<Group> previous = std::exchange(currGroup_, Ref<Group>()))
    previous->setRemoteManagerFocused(this, false);
  currGroupIndex_ = 0;
}

// Subscriptions -------------------------------------------------------------------------------------------------------

namespace {
constexpr unsigned kSessionNews[] = {kSessionGroupAdded, kSessionGroupRemoved, kSessionGroupMoved};
// Each of these needs its case in handleModelNews(). A project with 4 stacks makes 3 + 4 * 6 = 27
// subscriptions.
constexpr unsigned kGroupNews[] = {kGroupPresetDetail,  kGroupCurrPreset,  kGroupModuleAdded,
                                   kGroupModuleRemoved, kGroupModuleMoved, kGroupMixParamChanged};

}  // namespace

void RemoteManager::subscribe(entityId subject, std::span<const unsigned> properties) {
  if (!wantsModelNews()) return;
  for (const unsigned id : properties) getDomain()->subscribeToPropertyChange(getEntityId(), subject, id);
}
void RemoteManager::unsubscribe(entityId subject, std::span<const unsigned> properties) {
  // The same test as in subscribe(): wantsModelNews() must answer alike both times, or
  // subscriptions are left behind.
  if (!wantsModelNews()) return;
  for (const unsigned id : properties) getDomain()->unsubscribeToPropertyChange(getEntityId(), subject, id);
}

void RemoteManager::setupSessionSubscriptions(entityId session) { subscribe(session, kSessionNews); }
void RemoteManager::shutdownSessionSubscriptions(entityId session) { unsubscribe(session, kSessionNews); }
void RemoteManager::setupGroupSubscriptions(entityId group) { subscribe(group, kGroupNews); }
void RemoteManager::shutdownGroupSubscriptions(entityId group) { unsubscribe(group, kGroupNews); }

// Output --------------------------------------------------------------------------------------------------------------

void RemoteManager::render(RenderContext* context) {
  // Before anything is sent, since outputWasSent() takes its time from here.
  passNs_ = context->passHostTime;
  sendMidiIfNeeded();
  sendEventsIfNeeded();
}

// Until the manager is registered, nobody is there to hear it. The dispatch asks for a whole picture then.
void RemoteManager::deliver(Message* message) {
  if (!dispatch_) return;
  if (!isElsewhere() && !getDomain()->getConnection(dispatch_.domain)) return;  // the program is ending
  message->setSourceEid(getEntityId());
  message->setTargetEid(dispatch_);
  // From the domain of the running thread, which may be the dispatcher's and not this manager's.
  Domain::current()->sendMessage(message);
}

void RemoteManager::sendMessageToRemoteDispatch(Message* message) {
  // What is queued goes first, so that the message doesn't overtake it. The queues belong to the
  // manager's own thread; another one must not touch them, and has put nothing there.
  if (!isElsewhere()) {
    sendMidiIfNeeded();
    sendEventsIfNeeded();
  }
  deliver(message);
}

void RemoteManager::notifyDispatch(unsigned eventType, Object* arg, Object* value) {
  sendMessageToRemoteDispatch(StandardMessage::newStandardMsg(mm(), eventType, {}, {}, arg, value));
}

void RemoteManager::setWantsMidi(unsigned eventType, bool wants) {
  // The type travels as the argument and the wish as the value, 1 or 0.
  notifyDispatch(kRmWantsMidi, Integer::newInteger(mm(), int(eventType)), Integer::newInteger(mm(), wants));
}

void RemoteManager::notifyDispatchCurrGroupIndex(int index) {
  notifyDispatch(kRmCurrGroupIndex, nullptr, Integer::newInteger(mm(), index));
}

void RemoteManager::notifyGroupUI() {
  auto* group = currModule_ ? dynamic_cast<Group*>(currModule_->getGroup()) : nullptr;
  if (session_ && group) group->remoteCtlrNavToStack();
}

void RemoteManager::queueMidiOutput(MidiEvent* event) {
  if (!isElsewhere()) return midiOut_->add(event);
  // kRmMidiOutput carries a list, so a single event goes as a list of one.
  ArrayList* one = ArrayList::newArray(mm(), 1);
  one->add(event);
  notifyDispatch(kRmMidiOutput, nullptr, one);
}

void RemoteManager::queueEvent(Message* message) {
  if (!isElsewhere()) return events_->add(message);
  deliver(message);
}

void RemoteManager::queueOscOutput(OscEvent* event) {
  if (navIpAddr_) sendOscEvent(*getDomain(), navIpAddr_, event);
}

void RemoteManager::sendMidiIfNeeded() {
  if (midiOut_->isEmpty()) return;
  // Without a dispatch the batch is dropped here, not kept for later.
  deliver(StandardMessage::newStandardMsg(mm(), kRmMidiOutput, {}, {}, nullptr, midiOut_));
  midiOut_ = ArrayList::newArray(mm(), 64);  // the old one is given away
  outputWasSent();
}

void RemoteManager::sendEventsIfNeeded() {
  if (events_->isEmpty()) return;
  // Taken out before the loop: what is queued during delivery lands in the new list and leaves
  // with the next call, and the loop's own list doesn't change under it.
  const Ref<ArrayList> events = std::exchange(events_, Ref<ArrayList>(ArrayList::newArray(mm(), 64)));
  for (Message* message : events->as<Message>()) deliver(message);
}

bool RemoteManager::needToThrottle() const {
  constexpr uint64_t kRestNs = 50'000'000;
  // Output at 1,000 ms and a pass at 1,030 ms: 30 ms, so wait. At 1,050 ms the difference is no
  // longer below the limit and output may go. Before the first output there is nothing to wait
  // for. Time is that of the pass, so the answer only changes within a pass when something is
  // sent.
  return lastOutputNs_ && passNs_ - *lastOutputNs_ < kRestNs;
}

}  // namespace quarlo_model
