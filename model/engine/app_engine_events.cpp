// Projects come and go, and what else the engine is asked.
#include "model/engine/app_engine.h"
#include "model/modules/clock/groove_clock.h"
#include "model/rack/document/document_events.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/module/standard_module.h"
#include "model/rack/port/engine_buses.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/property.h"
#include "model/runtime/events/record_command.h"
#include "model/runtime/primitive/boxes.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::EntityRef;
using quarlo_base::Float;
using quarlo_base::Integer;
using quarlo_base::PortRefObject;

// Projects ------------------------------------------------------------------------------------------------------------

Session* AppEngine::findSession(entityId id) const {
  for (const Ref<Session>& session : sessions_)
    if (session->getEntityId() == id) return session;
  // Also reached for a session that is still shutting down, as closeSession takes it out of the
  // list at once. Callers must accept null.
  error("AppEngine, can't find session: %u.%u.%u\n", id.domain, id.scope, id.id);
  return nullptr;
}

// It stands here at once, silent. The dispatcher tells the windows all about it, then it sets itself going.
void AppEngine::addSession(Session* session, int64_t refNum) {
  RenderContext* context = getRenderContext();
  // Each session gets a patchbay of its own, made with the engine's patchbay as an argument,
  // before it joins the list that the passes render.
  session->setPatchbay(Patchbay::newPatchbay(mm(), context, getPatchbay(), quarlo_primitive::kSessionPatchbay));
  context->tempo = session->getMasterClockBPM();
  context->beatsPerBar = unsigned(session->getMasterClockBeatsPerBar());
  if (MasterClock* clock = masterClock(*session)) clock->setResetOnStop(getUserPrefs()->resetOnStop != 0);
  session->setInRenderLoop(false);
  sessions_.push_back(session);

  ArrayList* arguments = ArrayList::newArray(mm(), 3);
  arguments->add(quarlo_base::PointerWrapper::newWrapper(mm(), context));
  arguments->add(quarlo_base::Long::newLong(mm(), refNum));
  arguments->add(EntityRef::newEntityRef(mm(), getUiDomainEid()));
  // The command comes back to finishOfflineCommand, and only there does the session become
  // starting_.
  sendCommand(OfflineCommand::newUiUpdateCmd(mm(), session, getDispatcherEid(), getEntityId(), kOlSetupSessionForRender,
                                             arguments, kOcfReturnToSender));

  // There is one pair of buses for all sessions, so the session added last decides their volumes
  // and record switches.
  main_.setVolume(session->masterVolume);
  alt_.setVolume(session->altVolume);
  main_.setRecEnable(session->mainRecEnable);
  alt_.setRecEnable(session->altRecEnable);
  // The values are read back from the buses, so listeners learn what is in force and not what the
  // session asked for.
  for (const unsigned id : {kMainVolume, kAltVolume, kMainRecEnable, kAltRecEnable})
    notifyPropertyChanged(getEntityId(), id, nullptr, getProperty(id, 0, nullptr));
}

namespace {
// The patchbay's ports stay connected to one another, and to what belongs to no stack, as the preview.
void disconnectStacks(const Patchbay& patchbay) {
  patchbay.ports().forEach([](Port& port) {
    // Counts down because disconnecting shortens the list: with three connections, removing number
    // 2 leaves 0 and 1 in place. With none, the loop does not run.
    for (unsigned i = port.getNumConnectedPorts(); i-- > 0;) {
      const Port* other = port.getConnectedPort(i);
      if (other->getModule() && other->getModule()->getGroup()) port.disconnectPorts(other->getPortRef());
    }
  });
}
}  // namespace

void AppEngine::closeSession(Session* session) {
  info("AppEngine.closeSession\n");
  // closing_ has room for one session, so an earlier one that is still on its way out is ended
  // completely now.
  finishClosing();
  if (session == sessions_.front()) {  // the takes are its own
    stopRecording();
    getRenderContext()->endRta();
  }
  // Without a session there is no clock left that could report the stop.
  if (sessions_.size() == 1) getRenderContext()->setTransportRunning(false);
  getRemotes().removeSession(session);
  // A session may be closed while its stacks are still starting. It must not be started any
  // further, nor be announced as ready.
  if (starting_ == session) starting_ = nullptr;
  // Takes hold of the session before the list lets go of it; the bare pointer alone would not keep
  // it alive through the erase.
  closing_ = session;
  std::erase(sessions_, closing_);
  // While others remain open, this one is shut down in one go. The last one stays in closing_, and
  // takeEvents shuts its stacks down over several passes.
  if (!sessions_.empty()) return finishClosing();
  disconnectStacks(*getPatchbay());  // its stacks render no more, so nobody may listen to them
}

void AppEngine::finishStarting() {
  // Emptied before the work starts, so a further call finds nothing to do. The local reference
  // keeps the session until the end.
  const Ref<Session> session = std::exchange(starting_, nullptr);
  if (!session) return;
  session->initProductionData();
  notifyModelUpdateDone(this, session->getEntityId());
}

void AppEngine::finishClosing() {
  const Ref<Session> session = std::exchange(closing_, nullptr);
  if (!session) return;
  // The session leaves its domain before its scope is freed. Its id is needed up to the message,
  // which is why the local reference has to last until then.
  session->shutdown();
  session->removeFromDomain();
  getDirectory().freeScope(session->getEntityId().scope);
  // Without a connection to the dispatcher the session closes just the same, and only the message
  // is left out.
  if (getConnection(getDispatcherEid().domain))
    sendMessage(StandardMessage::newStandardMsg(mm(), kSessionClosed, session->getEntityId(), getDispatcherEid()));
}

void AppEngine::closeAllSessions() {
  info("Eng.closeAllSessions\n");
  finishClosing();
  // From the back, so that the first session, which recordings and auto-saves refer to, goes last.
  while (!sessions_.empty()) {
    closeSession(sessions_.back());
    // closeSession leaves the last session in closing_. It is finished here because on shutdown no
    // later pass can be relied on to do it.
    finishClosing();
  }
}

// A hundred stacks that start or close at once would take longer than a pass may.
void AppEngine::takeEvents() {
  const uint64_t end = platform::hostTime() + nsForEdits();
  // Each round handles one stack of the closing and one of the starting session. The time is
  // checked at the end of a round, so even a pass with no time to spare gets one stack further.
  while ((starting_ || closing_) && !getModelLock()) {  // what a stack has asked of the dispatcher comes first
    // False means that no stack is left to shut down, and the session itself can go.
    // startNextGroup answers in the same way for the start.
    if (closing_ && !closing_->shutdownLastGroup()) finishClosing();
    if (starting_ && !starting_->startNextGroup()) finishStarting();
    if (platform::hostTime() >= end) break;
  }
  Engine::takeEvents();
}

// On behalf of the user interface, or of the engine itself (kSaveSession).
void AppEngine::sendSave(OfflineCommand* command) {
  if (sessions_.empty()) {
    // With no session there is nothing to save. The command goes straight back as done, so that
    // the user interface still gets its answer.
    command->setDone(true);
    command->setTargetEid(getUiDomainEid());
    return sendCommand(command);
  }
  command->setEngineEid(getEntityId());
  // The first session is the one that gets saved, whatever entity the command had before.
  command->setEntity(sessions_[0]);
  command->setTargetEid(getDispatcherEid());
  sendCommand(command);
}

void AppEngine::saveSession(ModelEditCommand* command) {
  Session* session = findSession(command->getParentEid());
  // An unknown session or a missing name ends the request without an answer.
  if (!session || !command->getItemName()) return;
  OfflineCommand* save = OfflineCommand::newOfflineCmd(mm(), getEntityId(), getEntityId(), getEntityId(),
                                                       kOlSaveSession, command->getItemName()->clone(),
                                                       EntityRef::newEntityRef(mm(), session->getEntityId()));
  // Goes to the base class directly: this class's handleEvent would pass the unfinished command to
  // sendSave, which would put the first session in place of the one asked for.
  Engine::handleEvent(save);
}

void AppEngine::finishOfflineCommand(OfflineCommand* command) {
  switch (command->getEventType()) {
    case kOlSaveSession:  // it has failed; the user was told why
    case kOlSaveSessionDone:
      // The engine as source, together with an argument, marks a save made by saveSession. Success
      // is reported to the dispatcher and failure is not; other saves go back to the user
      // interface below.
      if (command->getSourceEid() == getEntityId() && command->getArg()) {  // kSaveSession
        if (command->getEventType() == kOlSaveSessionDone)
          sendMessage(StandardMessage::newStandardMsg(mm(), kSessionSaved, getEntityId(), getDispatcherEid()));
        return;
      }
      if (const auto* session = dynamic_cast<Session*>(command->getEntity()))  // what changed since is not in the file
        command->setValue(Integer::newInteger(mm(), session->getChanged()));
      command->setTargetEid(getUiDomainEid());
      return sendCommand(command);
    case kOlAutoSaveSession: {
      Keeping saving = Keeping::Saving;  // who has asked since gets another one
      // Changes Saving to Nothing and leaves any other state alone. If keepWork has set Asked in
      // the meantime, the exchange fails, and checkAutoSaveTimer deals with the new request.
      keeping_.compare_exchange_strong(saving, Keeping::Nothing);
      break;
    }
    case kOlSetupSessionForRender:
      // A session that has just been set up gets a full interval before the timer's first
      // auto-save.
      autoSaveMs_ = 0;
      // starting_ holds one session only, so an earlier one is finished before its place is taken.
      finishStarting();
      starting_ = dynamic_cast<Session*>(command->getEntity());
      if (starting_) getRemotes().addSession(starting_);
      return;
    case kOlCloseSession:
      if (const auto* ref = dynamic_cast<EntityRef*>(command->getValue()))
        if (Session* session = findSession(ref->getEntityId())) closeSession(session);
      break;
    default:
      break;
  }
  Engine::finishOfflineCommand(command);
}

// Transport -----------------------------------------------------------------------------------------------------------

void AppEngine::startRecording() {
  if (sessions_.empty()) return;
  Session& session = *sessions_[0];
  // Both buses write under the path and take number of the first session; a bus that is not armed
  // is passed over.
  for (MasterBus* bus : {&main_, &alt_})
    if (bus->getRecEnable()) bus->startRecording(session.getPathName(), session.getTakeNumber());
}

void AppEngine::stopRecording() {
  main_.stopRecording();
  alt_.stopRecording();
}

void AppEngine::recycleRecBuffer(RecordCommand* command) {
  // Held by a reference from here on, so that the early return for an unknown port lets go of the
  // buffer as well. An object that is no MediaBuffer is not recycled either.
  const Ref<Object> taken = command->takeMediaBuffer();
  auto* buffer = dynamic_cast<MediaBuffer*>(taken.get());
  const unsigned port = command->getPortId();
  if (port != kMainMixPort && port != kAltMixPort)
    return error("AppEngine.recycleRecBuffer, no port found, portId: %u\n", port);
  if (buffer) (port == kAltMixPort ? alt_ : main_).recycleBuffer(buffer);
}

void AppEngine::handleClockMessage(ClockMessage* message) {
  switch (message->getEventType()) {
    case kClockRunOn:
    case kClockRunOff:
    case kClockHostReset:
      // The three ids must be consecutive and begin with kClockRunOn, as takeHostRequest uses the
      // same index: kClockRunOn is 0. Several equal requests before the host asks count as one.
      hostRequests_[message->getEventType() - kClockRunOn] = true;
      break;
    case kClockStart:
      startRecording();
      break;
    case kClockStop:
      stopRecording();
      break;
    default:
      break;
  }
  Engine::handleClockMessage(message);
}

void AppEngine::toggleRtaRecording() {
  // Decided once for all sessions, so that they end up in the same state. If each switched on its
  // own, some could start while others stop.
  const bool starts = !getRenderContext()->rtaRecordsOrWill();
  for (const Ref<Session>& session : sessions_)
    if (StandardModule* clock = session->getMasterClock())
      clock->setIntParamById(quarlo_module::GrooveClock::kRtaRecord, starts);
}

// Events --------------------------------------------------------------------------------------------------------------

void AppEngine::handleEvent(Event* event) {
  if (auto* command = dynamic_cast<ModelEditCommand*>(event)) return handleModelEdit(command);
  // Only a save that is not done yet is sent out. The finished one has the same type and must get
  // past this line to the base class, or it would be sent again and again.
  if (auto* command = dynamic_cast<OfflineCommand*>(event);
      command && event->getEventType() == kOlSaveSession && !command->getDone())
    return sendSave(command);
  if (auto* command = dynamic_cast<RecordCommand*>(event)) return recycleRecBuffer(command);

  // Null for events of other classes, so it has to be tested before its value is read.
  auto* message = dynamic_cast<StandardMessage*>(event);
  switch (event->getEventType()) {
    case kPrefsUpdated:
      if (auto* prefs = message ? dynamic_cast<UserPrefs*>(message->getValue()) : nullptr) updateFromPrefs(prefs);
      return;
    case kPanelWasLost:
      if (autoSaveIsDue(false)) autoSave();
      return;
    case kPanelShutdown:  // the device goes on, for the next panel
      info("AppEngine, got rewire panel shutdown\n");
      // The sessions are shut down completely before the answer goes out. Here it goes to the user
      // interface, for kShutdown to the dispatcher.
      closeAllSessions();
      return sendCommand(Command::newCmd(mm(), getEntityId(), getUiDomainEid(), kShutdownDone, 0));
    case kShutdown:
      closeAllSessions();
      if (!getRenderContext()->rewireMode) connectMidiInputSources(false);
      return sendCommand(Command::newCmd(mm(), getEntityId(), getDispatcherEid(), kShutdown, 0));
    default:
      Engine::handleEvent(event);
  }
}

void AppEngine::handleModelEdit(ModelEditCommand* command) {
  // Edits of other types end in this method and are not handed on to Engine::handleEvent.
  switch (command->getEventType()) {
    case kAddSession:
      if (auto* session = dynamic_cast<Session*>(command->getEntity())) addSession(session, command->getRefNum());
      return;
    case kSaveSession:
      return saveSession(command);
    case kAddEntity:
      return addToParent(command);
    case kCloseSession:
      if (Session* session = findSession(command->getParentEid())) closeSession(session);
      return;
    default:
      return;
  }
}

void AppEngine::handlePropertyChanged(PropertyChangedMessage* message) {
  if (message->propertyId != kMidiEnvironment) return Engine::handlePropertyChanged(message);
  handleMidiEnvironmentChanged(dynamic_cast<ArrayList*>(message->value.get()));
}

// Properties ----------------------------------------------------------------------------------------------------------

void AppEngine::setProperty(unsigned id, int index, Object* value, Object* arg) {
  // Each of the three is null unless the value has that very type, so the cases below ignore a
  // missing or unsuitable value and change nothing.
  const auto* number = dynamic_cast<Float*>(value);
  const auto* integer = dynamic_cast<Integer*>(value);
  const auto* ref = dynamic_cast<PortRefObject*>(value);
  const bool alt = id == kAltVolume || id == kAltMute || id == kAltOut || id == kAltRecEnable;
  // Falls back to the main bus for ids that concern no bus; those cases do not use it.
  MasterBus& bus = alt ? alt_ : main_;
  switch (id) {
    case kMidiDeviceName:
      if (const auto* device = dynamic_cast<PortRefObject*>(arg))
        getPatchbay()->setMidiDeviceName(device->getPortRef(), dynamic_cast<String*>(value));
      return;
    case kMainVolume:
    case kAltVolume:
      if (!number) return;
      bus.setVolume(number->getFloatValue());
      // The sessions store what the bus reports after the change, and all get the same value,
      // because they share the bus.
      for (const Ref<Session>& session : sessions_)
        (alt ? session->altVolume : session->masterVolume) = bus.getVolume();
      return;
    case kMainMute:
    case kAltMute:
      if (integer) bus.setMute(integer->getIntValue() != 0);
      return;
    case kMainOut:
    case kAltOut:
      if (ref) bus.setOutRef(*getPatchbay(), ref->getPortRef());
      return;
    case kMainRecEnable:
    case kAltRecEnable:
      // Arming is refused if the first session cannot record. Disarming is possible at any time,
      // and so is arming while no session is open.
      if (!integer || (integer->getIntValue() && !sessions_.empty() && !sessions_[0]->canRecord())) return;
      bus.setRecEnable(integer->getIntValue() != 0);
      for (const Ref<Session>& session : sessions_)
        (alt ? session->altRecEnable : session->mainRecEnable) = bus.getRecEnable();
      // While the transport stands, the switch is only remembered, and the next kClockStart acts
      // on it. While it runs, the recording starts or stops at once.
      if (!getRenderContext()->transportRunning || sessions_.empty()) return;
      if (!bus.getRecEnable()) return bus.stopRecording();
      return bus.startRecording(sessions_[0]->getPathName(), sessions_[0]->getTakeNumber());
    default:
      Engine::setProperty(id, index, value, arg);
  }
}

Object* AppEngine::getProperty(unsigned id, int index, Object* arg) {
  // Volumes are boxed as Float and switches as Integer 0 or 1, just as setProperty expects them,
  // so a value read here can be set again.
  const auto number = [this](float v) { return Float::newFloat(mm(), v); };
  const auto flag = [this](bool on) { return Integer::newInteger(mm(), on); };
  const auto ports = [this](PortMode mode, bool midiOnly) {
    // The patchbay fills both lists in one call; the one with the parameters is needed for the
    // call but not returned.
    ArrayList *all = ArrayList::newArray(mm(), 64), *parameters = ArrayList::newArray(mm(), 64);
    getPatchbay()->createPortAndParamMetaLists(mode, all, parameters);
    if (!midiOnly) return all;
    ArrayList* midi = ArrayList::newArray(mm(), 64);
    for (const Ref<Object>& port : *all)
      if (as<PortMeta>(port.get())->portType == kMidiPort) midi->add(port);
    return midi;
  };
  switch (id) {
    case kPatchbayInputPorts:
    case kPatchbayMidiInputPorts:
      return ports(kInputPort, id == kPatchbayMidiInputPorts);
    case kPatchbayOutputPorts:
    case kPatchbayMidiOutputPorts:
      return ports(kOutputPort, id == kPatchbayMidiOutputPorts);
    case kMainVolume:
      return number(main_.getVolume());
    case kAltVolume:
      return number(alt_.getVolume());
    case kMainMute:
      return flag(main_.getMute());
    case kAltMute:
      return flag(alt_.getMute());
    case kMainOut:
      return PortRefObject::newPortRefObject(mm(), main_.getOutRef());
    case kAltOut:
      return PortRefObject::newPortRefObject(mm(), alt_.getOutRef());
    case kMainRecEnable:
      return flag(main_.getRecEnable());
    case kAltRecEnable:
      return flag(alt_.getRecEnable());
    default:
      return Engine::getProperty(id, index, arg);
  }
}

}  // namespace quarlo_model
