// The engine's life, its one stack, and what it is asked.
#include "plugins/core/au_engine.h"

#include <thread>

#include "model/dispatcher/entity_handover.h"
#include "model/media/files/file_header.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/remote_events.h"
#include "platform/host_time.h"

namespace quarlo_model {

using namespace quarlo_event;
using namespace quarlo_plugin;
using quarlo_base::DomainScope;
using quarlo_base::Float;

// Holds the one stack of a plug-in instance and changes it between render passes. Edits come
// through handleEvent to handleModelEdit, which adds or replaces the stack, adds a module to it or
// copies a preset into it; a new stack stays silent while the dispatcher describes it, and joins
// the remotes when that command returns to finishOfflineCommand. Saving a state goes the same way,
// as an offline command that handleOfflineEvent carries out. The entry points that run beside a
// block open a DomainScope, wait in finishOfflineWork where the dispatcher may be reading, and
// close with endPass, which publishes the private counters to other threads. setupForRendering has
// to come first, for it fills the context that the rest relies on.
AuEngine::AuEngine(MemoryManager& memory, unsigned domainId, entityId ui, const PluginBuild& build,
                   const platform::Settings& settings, PluginMidiOutputs& midiOutputs)
    : Engine(memory, domainId, domainEntity(quarlo_base::kDispatcherDomain)),
      build_(build),
      settings_(settings),
      midiOutputs_(midiOutputs),
      mirror_(build.hasHostParams) {
  setUiDomainEid(ui);
}

AuEngine::~AuEngine() {
  const DomainScope scope(*this);
  // After shutdown() the stack is gone already and this returns at once.
  removeCurrGroup(false);
}

void AuEngine::setupForRendering(AudioFormat format) {
  const DomainScope scope(*this);
  UserPrefs* prefs = UserPrefs::newPrefs(mm());
  prefs->readPrefs(settings_);
  setUserPrefs(prefs);
  RenderContext& context = *getRenderContext();
  // The rate is a divisor in the next line and in the transport, so a preference of zero or less
  // becomes 1.
  context.controlRate = unsigned(std::max(1, prefs->controlRate));
  // A mismatch is reported and setup goes on: 512 frames at a control rate of 64 pass quietly, 500
  // leave a rest of 52 and are logged.
  if (unsigned(prefs->audioBufferSize) % context.controlRate)
    error("Engine.setPrefs, audio buff size: %d is not integer divisble by ctl rate: %u\n", prefs->audioBufferSize,
          context.controlRate);
  context.pluginMidi = this;
  context.reflectLearnedParams = prefs->reflectLearnedCc != 0;
  context.rtaQuantizeMode = unsigned(settings_.number("RtaQuantizeMode").value_or(kRtaOnBeat));
  context.rtaAutoRecordLength = unsigned(settings_.number("RtaAutoRecordLength").value_or(kDefaultRtaBeats));
  // Has to follow the preferences and the control rate, because applyFormat reads both.
  applyFormat(format);

  info("AuEngine.pluginSetupRemoteControllers\n");
  getRemotes().readControllerSpecs(true);
  clearAutoreleasePool();
  setRealtime();
  domainState = kDomainRuns;
}

void AuEngine::shutdown() {
  const DomainScope scope(*this);
  domainState = kDomainEnded;
  // The dispatcher may still be reading the stack that the next line takes apart.
  finishOfflineWork();
  // Goes before the remotes are shut down, since removing a stack still takes it off their list.
  removeCurrGroup(false);
  getRemotes().shutdown();
  Engine::shutdown();
  sendMessage(StandardMessage::newStandardMsg(mm(), kReportDomainState, getEntityId(), getDispatcherEid(), nullptr,
                                              Integer::newInteger(mm(), kDomainEnded)));
  endPass();
}

// The format ----------------------------------------------------------------------------------------------------------

void AuEngine::setFormat(AudioFormat format) {
  const DomainScope scope(*this);
  // A new format can rebuild the stack's buffers, which must not happen under a dispatcher that
  // reads them.
  finishOfflineWork();
  applyFormat(format);
  endPass();
}

// Sizes the buffers for the host's longest block, up to a limit. A host that announces 8192 frames
// gets a request for 4096, and renderForPlugin cuts its blocks into passes that fit. The caller
// holds the domain scope and has seen to it that no offline work is under way.
void AuEngine::applyFormat(AudioFormat format) {
  constexpr unsigned kLongestPass = 4096;
  RenderContext& context = *getRenderContext();
  const RenderSizes before = context.getSizes();
  updateRenderContext(format.sampleRate, bufferSizeForRequestedSize(std::min(format.maxFrames, kLongestPass)));
  // Rebuilding touches every buffer of the stack, so it is left out when the sizes stay the same.
  // The transport gets its rates either way.
  if (context.getSizes() != before) reinitializeBuffers();
  transport_.setRates(format.sampleRate, context.controlRate);
  if (!build_.hasSchedulingOffset) return;
  const UserPrefs& prefs = *getUserPrefs();
  // The host's own block length counts here, not the shortened one. A fine adjustment of 64 with
  // the automatic part on and blocks of 512 gives 64 + 1024 = 1088 frames, about 22.7 ms at 48
  // kHz.
  const double frames = prefs.schedulingFineAdjust + (prefs.schedulingAutoAdjust ? 2.0 * format.maxFrames : 0);
  schedulingOffsetSeconds_ = frames / format.sampleRate;
}

void AuEngine::reinitializeBuffers() {
  Engine::reinitializeBuffers();
  if (!currGroup_) return;
  currGroup_->getPatchbay()->reinitializeBuffers(getRenderContext());
  currGroup_->reinitializeBuffers(getRenderContext());
}

// Between passes ------------------------------------------------------------------------------------------------------

void AuEngine::handleEvents() {
  introduce();
  takeEvents();
  // A state is written when the dispatcher is done with the model and the awaited stack is here.
  // With request 5 expected and currState_ at 4, writing now would save the stack that is about to
  // be replaced.
  if (getModelLock() || !currGroup_ || currState_ < expectedState_) return;
  // Wishes come first, so that the state contains them; while they can't be granted, the request
  // stays set for a later pass. The exchange clears it, and several requests made before this
  // point end in one command.
  if (!mirror_.grantWishes(*currGroup_) || !stateWanted_ || !stateWanted_.exchange(false)) return;
  OfflineCommand* command = OfflineCommand::newOfflineCmd(mm(), getEntityId(), getDispatcherEid(), getEntityId(),
                                                          kOlWriteState, nullptr, nullptr);
  command->setEntity(this);
  sendCommand(command);
}

void AuEngine::endPass() {
  mirror_.reflect(currGroup_);
  // The stack's own flag is taken over into the mirror and cleared, so that one edit is marked
  // once.
  if (currGroup_ && currGroup_->getChanged()) {
    currGroup_->setChanged(false);
    mirror_.markEdited();
  }
  finishPass();
  // Stored after finishPass, so whoever sees the new number finds the pass behind it complete.
  arrivedState_.store(currState_, std::memory_order_release);
  // This number can lag behind arrivedState_: a stack that has arrived but still waits for
  // samples, or isn't in the render loop yet, leaves it at the old value.
  if (const Group* group = playingState_ < currState_ ? playingGroup() : nullptr; group && !group->awaitsSamples())
    playingState_.store(currState_, std::memory_order_release);
  uiClosingDone_.store(uiClosing_, std::memory_order_release);
}

void AuEngine::runEvents() {
  constexpr unsigned kEventsWithoutHurry = 200;
  const DomainScope scope(*this);
  // No block is waiting for this thread, so more events may be taken at once. The limit that suits
  // a pass is put back right after.
  setMaxEventsPerSlice(kEventsWithoutHurry);
  handleEvents();
  setMaxEventsPerSlice(eventsPerPass(getRenderContext()->audioBufferLength));
  checkParamChangedTimer();
  endPass();
}

// Returns when the dispatcher reads the stack no more.
void AuEngine::finishOfflineWork() {
  // Blocks the caller for as long as the model is locked. Each round ends a pass and takes events,
  // so that what the dispatcher sends back is dealt with here; merely sleeping would leave it in
  // the queue.
  while (getModelLock()) {
    endPass();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    handleAllEvents();
  }
}

// The deadline starts at zero and suspend() sets it back to zero, so a host that hasn't called
// yet, or has been suspended, counts as standing.
bool AuEngine::hostStands() const { return platform::hostTime() > nextBlockNs_.load(std::memory_order_relaxed); }

void AuEngine::idle() {
  if (onService) onService();
  // While blocks arrive, they do this work themselves, and the dispatcher keeps away from the
  // engine.
  if (hostStands()) Engine::idle();
}

// The stack -----------------------------------------------------------------------------------------------------------

void AuEngine::handleModelEdit(ModelEditCommand* command) {
  auto* group = dynamic_cast<Group*>(command->getEntity());
  // What isn't a stack is taken for a module. For a stack, the reference number is the number of
  // the state request that brought it.
  if (command->getEventType() == kAddEntity) return group ? addGroup(group, command->getRefNum()) : addModule(command);
  if (command->getEventType() != kImportAuPreset || !group) return;
  if (currGroup_) currGroup_->copyFrom(group);
  // The preset's stack was just the carrier of its contents. It leaves the domain even when there
  // was no stack to copy them to.
  group->removeFromDomain();
}

// It stands here at once, silent, and plays when the dispatcher has described it.
void AuEngine::addGroup(Group* group, int64_t stateNumber) {
  // A default stack that comes late must not push out one that is already here.
  if (stateNumber == kOnlyAsFirstStack && currGroup_) return dropGroup(*group);
  const entityId id = group->getEntityId();
  info("NNN AuEngine.addGroup, new Eid: %u.%u.%u\n", id.domain, id.scope, id.id);
  removeCurrGroup(true);
  currGroup_ = group;
  // The number doesn't go backwards: after state 5, a stack with number 0 leaves it at 5, and
  // waiting threads still see their request as fulfilled.
  currState_ = std::max(currState_, stateNumber);
  group->setChanged(stateNumber == 0);  // it has none when it comes from the library
  // playingGroup() gives null from here on, which keeps the new stack out of the passes until it
  // is put into the loop.
  group->setInRenderLoop(false);

  RenderContext* context = getRenderContext();
  group->setEngineContext(context);
  group->setModuleEngineContext(context);
  Patchbay& patchbay = *group->getPatchbay();  // hosts give the state first, and the size of their blocks then
  // The silent audio buffer stands for all the others: if its length differs from the context's,
  // the patchbay was made for another block size.
  if (patchbay.zeroBufferForType(kAudioPort)->getRawNumElements() != context->audioBufferLength)
    patchbay.reinitializeBuffers(context);
  // The flag brings the command back to finishOfflineCommand, where the stack joins the remotes.
  describeGroup(kOcfReturnToSender);
}

// The dispatcher writes what the windows need to show it.
void AuEngine::describeGroup(unsigned flags) {
  ArrayList* arguments = ArrayList::newArray(mm(), 4);
  arguments->add(quarlo_base::PointerWrapper::newWrapper(mm(), getRenderContext()));
  arguments->add(Integer::newInteger(mm(), 0));
  arguments->add(quarlo_base::Long::newLong(mm(), 0));
  arguments->add(quarlo_base::EntityRef::newEntityRef(mm(), getUiDomainEid()));
  sendCommand(OfflineCommand::newUiUpdateCmd(mm(), currGroup_, getDispatcherEid(), getEntityId(),
                                             kOlSetupGroupForRender, arguments, flags));
}

// An editor that has not asked yet hears it all when it does: told now, it would show the stack twice.
void AuEngine::handleUiUpdateMsgs(ArrayList* messages) {
  info("NNN AuEngine.handleUiUpdateMsgs, num msgs: %zu\n", messages->size());
  for (const Ref<Object>& item : *messages) {
    auto* message = dynamic_cast<Message*>(item.get());
    // Messages to this engine's own domain go out in any case, since the stack needs them whether
    // or not an editor is there.
    if (message && (uiWantsModel_ || message->getTargetEid().domain == getDomainId())) sendMessage(message);
  }
  messages->clear();
  if (uiWantsModel_)
    sendMessage(StandardMessage::newStandardMsg(mm(), kModelUpdateDone, getEntityId(), getUiDomainEid()));
}

void AuEngine::finishOfflineCommand(OfflineCommand* command) {
  // Read before the base class finishes the command, so that nothing is asked of it afterwards.
  const bool joins = command->getEventType() == kOlSetupGroupForRender && command->getFlag(kOcfReturnToSender);
  Engine::finishOfflineCommand(command);
  // The stack may have been removed while its description was under way.
  if (!joins || !currGroup_) return;
  getRemotes().addGroup(currGroup_);
  transport_.startAfresh();
  // The next pass sets this again from what the host reports.
  getRenderContext()->transportRunning = false;
}

void AuEngine::removeCurrGroup(bool notify) {
  // The member is emptied first, so all that is called below sees no stack, while the local
  // reference keeps the object alive to the end.
  const Ref<Group> group = std::exchange(currGroup_, nullptr);
  if (!group) return;
  const entityId id = group->getEntityId();
  info("AuEngine.removeCurrGroup, eid: %u.%u.%u\n", id.domain, id.scope, id.id);
  // It points into a buffer of the stack's input and would outlive it.
  getRenderContext()->clockBuffer = nullptr;
  endAllNotes();
  midiOutputs_.choose(-1);
  mirror_.stackWasReplaced();
  getRemotes().removeGroup(group);
  group->shutdown();
  group->deInitProductionData();
  dropGroup(*group);
  // The id was copied above, as the stack has left its domain by now. The parameter hides the
  // method of the same name, hence the explicit this.
  if (notify)
    this->notify(
        ModelEditedMessage::newMsg(mm(), kGroupRemoved, 0, getEntityId(), getEntityId(), id, nullptr, nullptr));
}

// Its scope goes with it.
void AuEngine::dropGroup(Group& group) {
  // Kept before the removal, since the scope and the closing message still need it.
  const entityId id = group.getEntityId();
  group.removeFromDomain();
  getDirectory().freeScope(id.scope);
  // Without a link to the dispatcher, as before linking, there is nobody to tell.
  if (getConnection(getDispatcherEid().domain))
    sendMessage(StandardMessage::newStandardMsg(mm(), kSessionClosed, id, getDispatcherEid()));
}

// One that was made for an earlier stack has an id that a module of this one may have, too.
void AuEngine::addModule(ModelEditCommand* command) {
  // With a stack of scope 13 in place, a module meant for scope 12 is refused. It is also taken
  // out of the domain, or it would stay there with no parent.
  if (!currGroup_ || command->getParentEid().scope != currGroup_->getEntityId().scope) {
    error("AuEngine.addModule: NO GROUP!!\n");
    if (Entity* module = command->getEntity()) module->removeFromDomain();
    return;
  }
  command->setTargetEid(currGroup_->getEntityId());
  currGroup_->handleEvent(command);
}

void AuEngine::answerGetModel(Message* request) {
  info("AuEngine notifyUiOfModel, group: %p UIDom: %u\n", static_cast<void*>(currGroup_.get()),
       getUiDomainEid().domain);
  // Set before the description is ordered, because handleUiUpdateMsgs drops the editor's messages
  // without it.
  uiWantsModel_ = true;
  // No return flag this time: the stack has joined the remotes or will do so with its first
  // description, and the transport must not start afresh because a window opens.
  if (currGroup_) return describeGroup(0);
  // With no stack, the request itself goes back as the answer. The target has to be set first,
  // while the source still names the sender.
  request->setTargetEid(request->getSourceEid());
  request->setSourceEid(getEntityId());
  sendMessage(request);
}

void AuEngine::setGooveAmount(float amount) {
  if (!currGroup_) return;
  info("AuEngine.setGooveAmount: %f\n", double(amount));
  currGroup_->setGrooveAmount(amount);
  // Reported as a property of the engine, which is also where getProperty answers for it.
  notifyPropertyChanged(getEntityId(), kGroupGrooveAmount, nullptr, Float::newFloat(mm(), amount));
}

// A state only names its sounds. Without one of them, all the rest is still worth having.
void AuEngine::saveRecordings(Domain& dispatcher) {
  const entityId stack = currGroup_->getEntityId();
  FileMessage* message = FileMessage::newFileMsg(dispatcher.mm(), kFileWillBeSaved, stack, stack);
  // Called directly rather than sent, so the failure can be read from the message right after.
  // Needs a stack, which handleEvents checks before it orders the write.
  currGroup_->handleEvent(message);
  if (const int failure = message->getFailure())
    dispatcher.userError("Kaleidorum could not save an audio file: %s, the error code was: %d\n",
                         KaleiFileUtils::getPathnameForPluginRecordings().c_str(), failure);
}

bool AuEngine::handleOfflineEvent(Event* event, Domain* offlineDomain) {
  if (event->getEventType() != kOlWriteState) return Engine::handleOfflineEvent(event, offlineDomain);
  // The sound files are saved before the state that refers to them.
  saveRecordings(*offlineDomain);
  quarlo_base::BinaryObjectOutputStream stream;
  stream.writeMagicNumber(getMagicCodeBinary2());
  stream.writeObject(FileHeader::newFileHeader(offlineDomain->mm(), FileHeader::kProjectVersion));
  if (!stream.writeObject(currGroup_)) offlineDomain->error("ERR : StdMod.saveModulePreset boos full!\n");
  if (const unsigned code = stream.getError()) {
    offlineDomain->userError(
        "There was an error writing an AU Preset for %s. Please contact Quarlo for further assistance. Error code: "
        "%u\n",
        build_.nameInWriteError, code);
    // An empty span tells whoever waits that no state will come from this request.
    onStateWritten({});
    return false;
  }
  offlineDomain->debug("wrote %zu bytes\n", stream.bytes().size());
  // The bytes belong to the local stream, so the receiver has to copy what it wants to keep.
  onStateWritten(stream.bytes());
  return true;
}

// Events and properties -----------------------------------------------------------------------------------------------

void AuEngine::handleEvent(Event* event) {
  if (auto* command = dynamic_cast<ModelEditCommand*>(event)) return handleModelEdit(command);
  auto* message = dynamic_cast<Message*>(event);
  // Commands and other events that aren't messages count as type 0 here and fall through to the
  // default.
  switch (message ? event->getEventType() : 0) {
    case kKalAuGetModel:
      return answerGetModel(message);
    case kUiOpened:
      uiOpen_ = true;
      return info("AuEngine, ui opened\n");
    case kUiClosed:
      uiOpen_ = uiWantsModel_ = false;
      // endPass publishes this number after finishPass, which tells other threads that the answers
      // to this editor are out.
      uiClosing_ = std::max(uiClosing_, message->getRefNum());
      removeNotificationsForEntity(getUiDomainEid());
      return info("AuEngine, ui closed\n");
    case kPrefsUpdated:
      return info("Engine, prefs updated\n");
    default:
      if (event->getEventType() == kShutdown) return info("Engine >> shutdown, RW: 0\n");
      Engine::handleEvent(event);
  }
}

void AuEngine::setProperty(unsigned id, int index, Object* value, Object* arg) {
  switch (id) {
    case kEngineMidiScheduling:  // a plug-in has no scheduler
    case kSchedulerAutoAdjust:
    case kSchedulerFineAdjust:
      return;
    case kGroupGrooveAmount:
      // A value of another type, or none, changes nothing.
      if (const auto* amount = dynamic_cast<Float*>(value)) setGooveAmount(amount->getFloatValue());
      return;
    default:
      Engine::setProperty(id, index, value, arg);
  }
}

Object* AuEngine::getProperty(unsigned id, int index, Object* arg) {
  switch (id) {
    case kMidiOutputs:
      return midiOutputs_.newEndpointList(mm());
    case kPrimaryAuMidiOutName: {
      const std::string* name = midiOutputs_.getOwnSourceName();
      return name ? String::newFromCString(mm(), *name) : nullptr;
    }
    case kGroupGrooveAmount:
      return currGroup_ ? currGroup_->getProperty(id, index, arg) : nullptr;
    case kPatchbayInputPorts:  // the host has the devices and the buses
    case kPatchbayOutputPorts:
    case kPatchbayMidiInputPorts:
    case kPatchbayMidiOutputPorts:
      // An empty list, not null, so a caller can walk it as usual.
      return ArrayList::newArray(mm(), 0);
    case kAuSynthTrees:
    case kEngineRemoteManager:
      return nullptr;
    default:
      return Engine::getProperty(id, index, arg);
  }
}

}  // namespace quarlo_model
