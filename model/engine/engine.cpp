/*
 * Keeps the render context that passes and modules share, and carries events, edits, learning and
 * scheduled MIDI between the engine and the other domains. A pass first sets the context's frame
 * counts, then takes events within a small share of its time; when no passes come, idle does the
 * same work without rendering. Slow work leaves as offline commands, and what they bring back is
 * applied only when none is out any more. The context's sizes have to be updated before the
 * buffers are made anew, since these are measured by it.
 */
#include "model/engine/engine.h"

#include "model/engine/midi_scheduler.h"
#include "model/modules/samplers/players/player_ids.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/osc_event.h"
#include "model/runtime/events/property.h"
#include "model/runtime/events/sample_ids.h"
#include "model/runtime/events/standard.h"
#include "platform/host_time.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::DomainScope;
using quarlo_base::Float;
using quarlo_base::Integer;

// lastPassNs_ starts at the present, so the silence that idle measures counts from here and not
// from zero. The context comes before the patchbay, which is built with it.
Engine::Engine(MemoryManager& memory, unsigned domainId, entityId dispatcher)
    : EngineDomain(memory, domainId), dispatcher_(dispatcher), lastPassNs_(platform::hostTime()) {
  const DomainScope scope(*this);
  context_ = RenderContext::newRenderContext(&memory, this);
  // The handler holds a bare pointer to this engine, so it must not be called once the engine is
  // gone.
  context_->learnHandler = [this](PropertyCommand* command) { setLearnCommand(command); };
  patchbay_ = Patchbay::newPatchbay(&memory, context_, nullptr, quarlo_primitive::kEnginePatchbay);
}

Engine::~Engine() {
  const DomainScope scope(*this);
  info("Engine::deInit\n");
  // The player goes first, while the patchbay that it is connected to and the context still exist.
  shutdownAudioPreviewModule();
  remotes_.shutdown();
  midiLearnCmd_ = oscLearnCmd_ = nullptr;
  forwarded_ = nullptr;
  commandsDone_.clear();
  patchbay_ = nullptr;
  context_ = nullptr;
  // Each command that is still out took a hold in sendCommand. Nobody will receive its return now,
  // so the holds are ended here to keep the count even.
  for (; commandsOut_; --commandsOut_) getCurrMemoryManager()->endHold();
}

// Sizes ---------------------------------------------------------------------------------------------------------------

unsigned Engine::bufferSizeForRequestedSize(unsigned frames) {
  // Rounds up to a power of two from 64 to 4096: 0 gives 64, 100 gives 128, 128 stays. Anything
  // above 4096 is returned as it is.
  for (unsigned size = 64; size <= 4096; size *= 2)
    if (frames <= size) return size;
  return frames;
}

// Short passes leave little time for events: so many of each sender are taken whatever they cost.
unsigned Engine::eventsPerPass(unsigned frames) {
  // The upper bounds are inclusive: 128 frames allow 3 events, 129 allow 7.
  return frames <= 64 ? 1 : frames <= 128 ? 3 : frames <= 256 ? 7 : frames <= 512 ? 15 : 10;
}

void Engine::updateRenderContext(double sampleRate, unsigned audioBufferSize) {
  info("Engine::updateRenderContext, sampRate: %f buffSize: %u\n", sampleRate, audioBufferSize);
  context_->setRates(sampleRate, context_->controlRate, audioBufferSize);
  // The lengths are what a buffer can hold, the frames what a pass uses. Until beginPass says
  // otherwise, a pass counts as full.
  context_->audioFrames = audioBufferSize;
  context_->controlFrames = context_->controlBufferLength;
  setMaxEventsPerSlice(eventsPerPass(audioBufferSize));
  // A dispatcher that isn't connected yet gets its context from introduce later. It gets a clone,
  // since the engine changes its own at every pass.
  if (getConnection(dispatcher_.domain))
    sendMessage(StandardMessage::newStandardMsg(mm(), kEngineContextChanged, getEntityId(), dispatcher_, nullptr,
                                                context_->clone()));
}

void Engine::reinitializeBuffers() {
  info("Engine.reinitializeBuffers, buffSize: %u cvBuffSize: %u\n", context_->audioBufferLength,
       context_->controlBufferLength);
  // Works from the sizes in the context, so updateRenderContext has to come before.
  patchbay_->reinitializeBuffers(context_);
  if (previewPlayer_) previewPlayer_->reinitializeBuffers(context_);
  // The scheduler was told the block size and sample rate when forwarding began; they may be
  // others now.
  if (forwardMidi_) tellSchedulerSettings();
}

// A pass --------------------------------------------------------------------------------------------------------------

void Engine::beginPass(uint64_t hostNs, unsigned frames, unsigned controlFrames) {
  // The clock is read here instead of taking hostNs, because secondsOfSilence compares this value
  // with the same clock.
  lastPassNs_.store(platform::hostTime(), std::memory_order_relaxed);
  RenderContext& c = *context_;
  // The control buffers hold no more than controlBufferLength, so a larger wish is cut down rather
  // than written past their end.
  if (controlFrames > c.controlBufferLength) {
    error("AppEngine CV BUFF ERROR: %u %u\n", controlFrames, c.controlBufferLength);
    controlFrames = c.controlBufferLength;
  }
  ++c.renderCount;
  c.passHostTime = hostNs;
  c.audioFrames = frames;
  c.controlFrames = controlFrames;
  c.audioFrameOffset = c.controlFrameOffset = 0;
}

void Engine::beginHostPass(uint64_t hostNs, unsigned frames) {
  const unsigned waiting = carriedFrames_ + frames;
  beginPass(hostNs, frames, waiting / context_->controlRate);
  // Carries the audio frames that don't fill a control frame. With 32 audio frames to a control
  // frame, a block of 100 gives 3 control frames and leaves 4; the next makes 104, gives 3 and
  // leaves 8. The context's count is used, so frames that beginPass cut off stay waiting as well.
  carriedFrames_ = waiting - context_->controlFrames * context_->controlRate;
}

// A twentieth of the pass: 10 ms leave 500000 ns, half a millisecond.
uint64_t Engine::nsForEdits() const {
  constexpr double kShareOfPass = 0.05, kNsPerMs = 1e6;
  return uint64_t(kShareOfPass * kNsPerMs * double(msOfPass()));
}

// While there is time, the senders have another turn. An opened project's windows ask for thousands of values.
void Engine::takeEvents() {
  // The time is looked at only between rounds: one round is run even if there is no time at all,
  // and a long one may pass the end. A round that handles nothing ends the loop early.
  const uint64_t end = platform::hostTime() + nsForEdits();
  do {
    handleAllEvents();
  } while (getNumEventsHandledLastCycle() > 0 && platform::hostTime() < end);
  tellRtaState();
}

void Engine::introduce() {
  // Called again and again until the dispatcher is connected; after that it does nothing.
  if (introduced_ || !getConnection(dispatcher_.domain)) return;
  introduced_ = true;
  // Until this is set, idle returns without doing anything.
  domainState = kDomainRuns;
  // The answer comes back as a property change, and handlePropertyChanged puts the library in its
  // place.
  sendCommand(PropertyCommand::newGetPropertyCmd(mm(), getEntityId(), dispatcher_, kGeneratorLib));
  sendMessage(StandardMessage::newStandardMsg(mm(), kEngineContextChanged, getEntityId(), dispatcher_, nullptr,
                                              context_->clone()));
  sendMessage(StandardMessage::newStandardMsg(mm(), kReportDomainState, getEntityId(), dispatcher_, nullptr,
                                              Integer::newInteger(mm(), kDomainRuns)));
}

double Engine::secondsOfSilence() const {
  // Read before the clock: another pass may begin meanwhile.
  const uint64_t lastPass = lastPassNs_.load(std::memory_order_relaxed);
  // Both times are unsigned. If the pass were newer than the clock reading, the difference would
  // wrap round and look like centuries of silence.
  return double(platform::hostTime() - lastPass) * 1e-9;
}

void Engine::idle() {
  constexpr double kStandstill = 0.2;  // seconds
  if (!runsWhenIdle_ || domainState != kDomainRuns || secondsOfSilence() <= kStandstill) return;
  // Never waits for the lock: whoever holds it is at work in the engine, and the next call can try
  // again.
  const std::unique_lock lock(mutex_, std::try_to_lock);
  if (!lock) return;
  const DomainScope scope(*this);
  runOffline();
}

// Does the work of a pass that needs no audio. beginPass is left out, so the frame counts in the
// context are still those of the last pass while events are handled.
void Engine::runOffline() {
  trace(kTraceEngineServiceStart);
  introduce();
  takeEvents();
  checkParamChangedTimer();
  checkOfflineRunOther();
  finishPass();
  trace(kTraceEngineServiceDone);
}

// What modules want their controllers to show. It leaves before the stacks render, one pass late.
void Engine::sendReflectedEvents() {
  if (ArrayList* events = context_->getOscReflectionEvents(); !events->isEmpty()) {
    // The clone travels while the context keeps its own list, emptied for the next events.
    sendMessage(
        StandardMessage::newStandardMsg(mm(), kOscReflection, getEntityId(), dispatcher_, nullptr, events->clone()));
    events->clear();
  }
  if (context_->reflectLearnedParams) remotes_.reflect(context_->getMidiReflectionEvents());
  // Cleared even if nothing is reflected, or the list would go on growing.
  context_->getMidiReflectionEvents()->clear();
}

// Automation ----------------------------------------------------------------------------------------------------------

// To the windows and the controllers, also while the song stands.
void Engine::tellRtaState() {
  const RenderContext& c = *context_;
  // A queued start goes before a running recording. The result is also the index into kTypes: 0
  // ended, 1 queued, 2 started.
  const unsigned state = c.rtaQueuedState == kRtaStartQueued ? 1 : c.rtaRecState == kRtaRecording ? 2 : 0;
  const std::pair now(state, c.rtaBeatCounter);
  // The beat counter is part of the comparison, so a new beat is told even if the state stays the
  // same. If neither has changed, nothing is sent.
  if (std::exchange(toldRta_, now) == now) return;
  constexpr unsigned kTypes[] = {kRtaRecordEnded, kRtaRecordQueued, kRtaRecordStarted};
  sendMessage(StandardMessage::newStandardMsg(mm(), kTypes[state], getEntityId(), dispatcher_));
  notifyPropertyChanged(getEntityId(), kEngineRtaState, state ? Integer::newInteger(mm(), c.rtaBeatCounter) : nullptr,
                        Integer::newInteger(mm(), int(state)));
}

void Engine::checkRtaReportNeeded() {
  RenderContext& c = *context_;
  // Only crossing the limit is told, not every pass beyond it. With 8 tracks allowed, the ninth
  // turns the overload on, and going back to 8 turns it off.
  if (const bool overload = c.rtaPlayCounter > c.maxRtaTracksAllowed; overload != c.rtaOverload) {
    info("AppEngine MAX RTA TRACKS %sEXCEEDED!\n", overload ? "" : "NOT ");
    c.rtaOverload = overload;
    notifyPropertyChanged(getEntityId(), kEngineRtaOverload, nullptr, Integer::newInteger(mm(), overload));
  }
  // Reading the flag also resets it, so one request leads to one notification.
  if (std::exchange(c.rtaReportUpdateNeeded, false))
    notifyPropertyChanged(getEntityId(), kEngineRtaReportNeeded, nullptr, nullptr);
}

void Engine::updateRenderCtxRtaParam(unsigned paramId, int value) {
  info("Engine.updateRenderCtxRtaParam: %u val: %d\n", paramId, value);
  if (paramId == kRtaAutoRecordLengthSetting) context_->rtaAutoRecordLength = unsigned(value);
  if (paramId == kRtaQuantizeModeSetting) context_->rtaQuantizeMode = unsigned(value);
}

// Learning ------------------------------------------------------------------------------------------------------------

void Engine::setLearnCommand(PropertyCommand* command) {
  const unsigned type = command->getEventType();
  // One command can wait for MIDI and one for OSC. A new one to learn takes the place of the one
  // that waits for the same kind.
  Ref<PropertyCommand>& waiting =
      type == kOscLearnForParam || type == kOscUnlearnForParam ? oscLearnCmd_ : midiLearnCmd_;
  if (type == kMidiUnlearnForParam || type == kOscUnlearnForParam) {
    // Only the very command that is meant gets cancelled: same module, parameter and index, where
    // a missing index counts as 0. A late unlearn thus leaves a newer learn for another parameter
    // alone.
    if (waiting && waiting->getTargetEid() == command->getTargetEid() && waiting->propertyId == command->propertyId &&
        integerOr(waiting->getArg(), 0) == integerOr(command->getArg(), 0))
      waiting = nullptr;
    return;
  }
  waiting = command;
  if (context_->pluginMidi && type == kMidiLearnForParam) return;  // the host's MIDI teaches
  // The command keeps waiting after the warning, so a controller that is added later can still
  // teach it.
  if (!remotes_.teach(type)) userWarn("Add your controller in the menu's Controller Setup first.\n");
}

// One command learns one event. It keeps waiting while its module can't be found.
StandardModule* Engine::moduleToLearn(Ref<PropertyCommand>& command, unsigned& paramId, int& index) {
  auto* module = command ? dynamic_cast<StandardModule*>(findEntity(command->getTargetEid())) : nullptr;
  if (!module) return nullptr;
  // Copied out before the reference is dropped, since that may free the command. A negative index
  // uses the command up too, but then no module is returned and nothing is learned.
  paramId = command->propertyId;
  index = integerOr(command->getArg(), 0);
  command = nullptr;
  info("!!!AppEngine.handleMidiLearn, paramId: %u index: %d\n", paramId, index);
  return index >= 0 ? module : nullptr;
}

void Engine::domainHandleMidiLearnEvent(MidiEvent* event) {
  unsigned paramId = 0;
  int index = 0;
  // Tested before moduleToLearn, which uses the command up: a note off or a pitch bend must not
  // end the learning. Those who listen get the event in any case.
  if (event->isNoteOnEquivalent() || event->getEventType() == kControlChange)
    if (StandardModule* module = moduleToLearn(midiLearnCmd_, paramId, index))
      module->learnMidiAssignForParam(event, paramId, unsigned(index));
  getNotificationManager().notifyEventLocal(event, getEntityId());
}

void Engine::handleOscEvent(OscEvent* event) {
  unsigned paramId = 0;
  int index = 0;
  // Unlike with MIDI, any OSC event can teach.
  if (StandardModule* module = moduleToLearn(oscLearnCmd_, paramId, index))
    module->learnOscAssignForParam(event, paramId, unsigned(index));
  getNotificationManager().notifyEventLocal(event, getEntityId());
}

// Scheduled MIDI ------------------------------------------------------------------------------------------------------

void Engine::tellScheduler(unsigned eventType, Object* arg, Object* value) {
  constexpr unsigned kScheduler = quarlo_base::kMidiSchedulerDomain;
  // Without a scheduler this does nothing, so callers needn't ask first.
  if (getConnection(kScheduler))
    sendMessage(StandardMessage::newStandardMsg(mm(), eventType, getEntityId(), domainEntity(kScheduler), arg, value));
}

void Engine::resetMidiScheduling() { tellScheduler(kResetMidiScheduling); }

void Engine::setForwardMidi(bool forward) {
  // Only starting needs the scheduler. Stopping has to work without it, so that the flag is
  // cleared.
  if (forward && !getConnection(quarlo_base::kMidiSchedulerDomain)) return;
  if (std::exchange(forwardMidi_, forward) == forward) return;
  info("Engine.%sMidiScheduler\n", forward ? "start" : "stop");
  tellScheduler(forward ? kStartMidiScheduler : kStopMidiScheduler);
  // After the start message, so that a scheduler that begins to run learns the sizes right away.
  if (forward) tellSchedulerSettings();
}

void Engine::tellSchedulerSettings() {
  tellScheduler(kMidiSchedulerSettings, Integer::newInteger(mm(), int(context_->audioBufferLength)),
                Integer::newInteger(mm(), int(context_->sampleRate)));
}

void Engine::forwardMidi(const MediaBuffer& midi, MidiOutputEndpoint* endpoint, MidiOutputEndpoint* second) {
  // A short host block may hold no complete control frame, and then there is nothing to forward.
  if (!context_->controlFrames) return;
  auto* buffer =
      MediaBuffer::newBuffer(mm(), kMidiPort, EngineContext::getElementSizeForType(kMidiPort), context_->controlFrames);
  // The command takes a copy along to another domain, while the caller goes on using its own
  // buffer.
  buffer->addFrom(midi);
  auto* command = MidiScheduleCommand::newMidiScheduleCommand(mm(), getEntityId(),
                                                              domainEntity(quarlo_base::kMidiSchedulerDomain), buffer);
  command->endpoint1 = cloneOf(endpoint);
  command->endpoint2 = cloneOf(second);
  // The ports of a pass form a chain with the newest in front: after A and B it runs from B to A.
  // sendForwardedMidi sends the head, and the others hang on it.
  command->otherPort = forwarded_;
  forwarded_ = command;
}

// A scheduler that falls too far behind is given up. The measure is time, since a host's blocks may be very short.
void Engine::sendForwardedMidi() {
  constexpr unsigned kMostBuffers = 20;
  if (!forwarded_) return;
  // Counted once for the whole chain, since its buffers cover the same stretch of time.
  // handleEvent takes the amount off again when the command comes back.
  framesWithScheduler_ += forwarded_->buffer->getNumActiveElements();
  sendCommand(forwarded_);
  forwarded_ = nullptr;
  const unsigned buffer = std::max(context_->audioBufferLength, MidiScheduler::kTimerFrames);
  // The count is in control frames. With a buffer of 512 audio frames and 32 of them to a control
  // frame, 320 control frames may be out (10240 audio frames); one more ends the forwarding.
  if (framesWithScheduler_ * context_->controlRate <= kMostBuffers * buffer) return;
  warn("AuEngine, MIDI buffer underflow! (MIDI Forwarding STOPPED)\n");
  setForwardMidi(false);
}

using quarlo_module::PlayerIds;

// The preview player --------------------------------------------------------------------------------------------------

void Engine::setupAudioPreviewModule(PortRef destination) {
  const ModuleMeta* description = lookupModuleMetaByRef("Qz05_AudioPlayer");
  const auto* type = description ? quarlo_base::getObjectMeta(quarlo_base::typeCode("audp")) : nullptr;
  auto* player = type ? dynamic_cast<StandardModule*>(type->create(mm())) : nullptr;
  // previewPlayer_ stays null here, and the other preview methods return at once, so the engine
  // runs without a player.
  if (!player) return info("Engine.setupAudioPreviewModule, no player\n");
  previewPlayer_ = player;
  player->init();
  player->initWithMeta(description);
  player->name = String::newFromCString(mm(), "PreviewPlayer");
  player->setPatchbay(patchbay_);
  player->preProdSetup(context_);
  player->setCurrPreset(0);
  player->initProductionData();
  player->setInRenderLoop(true);
  player->setIntParamById(PlayerIds::kLoopMode, 0);
  player->setFloatParamById(PlayerIds::kAttack, -40);
  player->addPortRefParamForPreset(PlayerIds::kAudioOut, destination, 0, false);
  if (Port* out = player->getPortByParamId(PlayerIds::kAudioOut)) out->connectPorts(destination);
}

// Can be called again, since it returns when there is no player. The reference is dropped last,
// because the steps before still need the player.
void Engine::shutdownAudioPreviewModule() {
  if (!previewPlayer_) return;
  previewPlayer_->willBeDeleted();
  previewPlayer_->deInitProductionData();
  previewPlayer_->postProdTeardown();
  previewPlayer_->removeFromDomain();
  previewPlayer_ = nullptr;
}

// The engine takes the player through all three steps of rendering itself, with the same context
// that the pass uses.
void Engine::renderAudioPreviewModule() {
  if (!previewPlayer_) return;
  previewPlayer_->preRender(context_);
  previewPlayer_->render(context_);
  previewPlayer_->postRender(context_);
}

void Engine::handlePreviewMessage(StandardMessage* message) {
  if (!previewPlayer_) return;
  const unsigned type = message->getEventType();
  switch (type) {
    case kPreviewLoadFile:
      return previewPlayer_->setProperty(kPropAudioFile, 0, message->getValue(), nullptr);
    case kPreviewPlay:
    case kPreviewStop:
      // The comparison becomes the number: 1 to play, 0 to stop.
      return previewPlayer_->setIntParamById(PlayerIds::kRunState, type == kPreviewPlay);
    default: {
      // The two questions end up here. The answer goes to whoever asked, as a property change; if
      // the player has none, nothing is sent.
      const unsigned id = type == kPreviewGetWaveform ? kPropWaveformSegment : kPropAudioFileFacts;
      if (Object* answer = previewPlayer_->getProperty(id, 0, message->getArg()))
        sendMessage(PropertyChangedMessage::newMsg(mm(), getEntityId(), message->getSourceEid(), id, nullptr, answer));
    }
  }
}

// Offline commands ----------------------------------------------------------------------------------------------------

// Every one that leaves for the dispatcher passes here, whoever sends it.
void Engine::sendCommand(Command* command) {
  const auto* offline = dynamic_cast<OfflineCommand*>(command);
  const unsigned target = command->getTargetEid().domain;
  // Counts only commands that will come back. One that is done is on its last way, and without a
  // connection none would return to end its hold, which would keep later results waiting.
  if (offline && !offline->getDone() && target == quarlo_base::kDispatcherDomain && getConnection(target)) {
    ++commandsOut_;
    getCurrMemoryManager()->hold();
  }
  KaleiDomain::sendCommand(command);
}

void Engine::sendOffline(OfflineCommand* command) {
  const entityId id = entityIdOf(command->getValue());
  Entity* entity = findEntity(id);
  if (!entity)
    return error("Engine, handle OFFLINE CMD, NO ENTITY: %u.%u.%u.%u\n", id.domain, id.scope, id.type, id.id);
  // The entity has the last word: if it declines to prepare, the command ends here and is not
  // counted as out.
  if (!entity->prepForOfflineEvent(command)) return;
  command->setEntity(entity);
  command->setEngineEid(getEntityId());
  command->setTargetEid(domainEntity(quarlo_base::kDispatcherDomain));
  sendCommand(command);
}

// What a command brings back changes the model: it waits until nobody reads there any more.
void Engine::handleOfflineCommand(OfflineCommand* command) {
  // The same command passes here twice: not done, it goes out to the dispatcher; done, it has come
  // back with its result.
  if (!command->getDone()) return sendOffline(command);
  commandsDone_.push_back(command);
  // A command that was never counted can arrive done. The test keeps the count from wrapping below
  // zero and ends no hold that wasn't taken.
  if (commandsOut_) {
    --commandsOut_;
    getCurrMemoryManager()->endHold();
  }
  // With two out, the first to return waits; the second brings the count to 0, and both are
  // finished in the order of their return. The count is tested at every turn, because finishing
  // one may send another out, and then the rest wait again.
  while (!commandsOut_ && !commandsDone_.empty()) {
    // The reference keeps the command alive after it leaves the list. It leaves before it is
    // finished, so that nothing done meanwhile finds it there again.
    const Ref<OfflineCommand> done = commandsDone_.front();
    commandsDone_.erase(commandsDone_.begin());
    trace(kTraceFinishOfflineStart);
    if (auto* messages = dynamic_cast<ArrayList*>(done->getArg()); messages && done->getFlag(kOcfUiUpdateMsgs))
      handleUiUpdateMsgs(messages);
    finishOfflineCommand(done);
    trace(kTraceFinishOfflineDone);
  }
}

void Engine::handleUiUpdateMsgs(ArrayList* messages) {
  for (const Ref<Object>& item : *messages)
    if (auto* message = dynamic_cast<Message*>(item.get())) sendMessage(message);
  messages->clear();  // they travel on their own now
}

void Engine::finishOfflineCommand(OfflineCommand* command) {
  const auto* value = dynamic_cast<quarlo_base::EntityRef*>(command->getValue());
  // Going on to the value comes before going back to the sender if both flags are set. With
  // neither, the journey ends here. As the command is done, sendCommand doesn't count it again.
  if (command->getFlag(kOcfForwardToValue) && value) {
    command->setTargetEid(value->getEntityId());
  } else if (command->getFlag(kOcfReturnToSender)) {
    command->setTargetEid(command->getSourceEid());
  } else {
    return;
  }
  sendCommand(command);
}

// The parent prepares the newcomer by an offline command of its own.
void Engine::addToParent(ModelEditCommand* command) {
  const entityId parent = command->getParentEid();
  if (findEntity(parent)) {
    command->setTargetEid(parent);
    return sendCommand(command);
  }
  error("Engine.addModule, the parent is gone: %u.%u.%u.%u\n", parent.domain, parent.scope, parent.type, parent.id);
  // The newcomer would otherwise stay in the domain with no parent to own it.
  if (Entity* entity = command->getEntity()) entity->removeFromDomain();
}

// Events and properties -----------------------------------------------------------------------------------------------

void Engine::handleEvent(Event* event) {
  // The kinds with a handler of their own are sorted out first. A message that handleMessage
  // doesn't know goes on to the tests below, and what nobody takes ends up with the remotes and
  // then the base class.
  if (auto* command = dynamic_cast<OfflineCommand*>(event)) return handleOfflineCommand(command);
  if (auto* message = dynamic_cast<ClockMessage*>(event)) return handleClockMessage(message);
  // Changes that are addressed to other entities must pass by, so the target is compared.
  if (auto* message = dynamic_cast<PropertyChangedMessage*>(event); message && message->getTargetEid() == getEntityId())
    return handlePropertyChanged(message);
  if (auto* message = dynamic_cast<StandardMessage*>(event); message && handleMessage(message)) return;
  if (event->getEventType() == kToggleRtaRecording) return toggleRtaRecording();
  if (auto* command = dynamic_cast<MidiScheduleCommand*>(event); command && command->buffer) {
    // The smaller of the two is taken off, so the count stops at 0: with 10 noted and 16 coming
    // back, it doesn't wrap to a huge number that would stop the forwarding.
    framesWithScheduler_ -= std::min(framesWithScheduler_, command->buffer->getNumActiveElements());  // it was sent
    return;
  }
  if (!remotes_.handleEvent(event)) KaleiDomain::handleEvent(event);
}

// True means that the message is dealt with, also when its value is missing or of another type and
// nothing was done.
bool Engine::handleMessage(StandardMessage* message) {
  Object* value = message->getValue();
  switch (message->getEventType()) {
    case kOscInput:
      if (auto* osc = dynamic_cast<OscEvent*>(value)) handleOscEvent(osc);
      return true;
    case kKeyPressed:
      // Passed on as if the entity that it was addressed to had sent it. Clock messages are
      // treated in the same way.
      message->setSourceEid(message->getTargetEid());
      notify(message);
      return true;
    case kRtaParamChanged:
      if (const auto* setting = dynamic_cast<Integer*>(message->getArg()), *number = dynamic_cast<Integer*>(value);
          setting && number)
        updateRenderCtxRtaParam(unsigned(setting->getIntValue()), number->getIntValue());
      return true;
    case kAvailableSampleRam:
      if (const auto* megabytes = dynamic_cast<Float*>(value)) {
        // Kept in the context, where getProperty finds it for those who ask after the
        // notification.
        context_->availableSampleMemMB = megabytes->getFloatValue();
        notifyPropertyChanged(getEntityId(), kEngineAvailableSampleMemMB, nullptr, value);
      }
      return true;
    case kPreviewLoadFile:
    case kPreviewPlay:
    case kPreviewStop:
    case kPreviewGetWaveform:
    case kPreviewGetPosition:
      handlePreviewMessage(message);
      return true;
    default:
      return false;
  }
}

void Engine::handleClockMessage(ClockMessage* message) {
  message->setSourceEid(message->getTargetEid());
  notify(message);
}

void Engine::handlePropertyChanged(PropertyChangedMessage* message) {
  // The answer to the question that introduce sent; changes of other properties are ignored.
  if (message->propertyId == kGeneratorLib && message->value) setLibraryByKey(kGeneratorLibrary, message->value);
}

void Engine::setProperty(unsigned id, int index, Object* value, Object* arg) {
  const auto* number = dynamic_cast<Integer*>(value);
  // A value that isn't an Integer is not taken for a switch but goes on to the base class.
  if (id == kEngineMidiScheduling && number) return setForwardMidi(number->getIntValue() != 0);
  if (id == kSchedulerDevice && number) {
    info("Engine, set scheduler dev id: %d\n", number->getIntValue());
    // The engine doesn't keep the device id. It passes a clone on to the scheduler, and if none is
    // connected, the setting is dropped.
    if (constexpr unsigned kScheduler = quarlo_base::kMidiSchedulerDomain; getConnection(kScheduler))
      sendCommand(PropertyCommand::newSetPropertyCmd(mm(), getEntityId(), domainEntity(kScheduler), id, nullptr,
                                                     value->clone()));
    return;
  }
  KaleiDomain::setProperty(id, index, value, arg);
}

Object* Engine::getProperty(unsigned id, int index, Object* arg) {
  switch (id) {
    case kEngineTotalSampleMemMB:
      return Float::newFloat(mm(), context_->totalSampleMemMB);
    case kEngineAvailableSampleMemMB:
      return Float::newFloat(mm(), context_->availableSampleMemMB);
    case kEngineStackDisplay:
      return Integer::newInteger(mm(), 0);
    default:
      return KaleiDomain::getProperty(id, index, arg);
  }
}

}  // namespace quarlo_model
