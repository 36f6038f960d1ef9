// One pass of a stack, and what leads up to it.
#include "model/media/pass_part.h"
#include "model/rack/document/group.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/document/session.h"
#include "model/rack/port/patchbay.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/clock_message.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {
// The control frame at which the clock reaches a beat.
unsigned frameOfBeat(const double* clock, unsigned frames, double beat) {
  unsigned i = 0;
  while (i + 1 < frames && clock[i] < beat) ++i;
  return i;
}
}  // namespace

void Group::render(RenderContext* context) {
  if (waitingClip_ && !modelIsHeld()) {
    if (PresetDetail* detail = getPresetDetailForPresetId(waitingClipPresetId_)) storeClip(detail, waitingClip_);
    waitingClip_ = nullptr;
  }
  if (bypass_ && groupOut_) {
    groupOut_->preRender(context);
    return groupOut_->zeroOutputBuffers(context);
  }

  bool presetEnded = false;
  if (context->newBeatOffset >= 0 && groupOut_) {
    const PresetDetail* preset = getPresetDetail(currPresetNum_);
    presetEnded = timing_.countBeat(preset ? preset->lengthInBeats : 0);
    if (presetEnded) groupOut_->setPresetBoundaryOffset(context->newBeatOffset);
  }
  if (context->newBar && !masterSeqModule_) timing_.roundBegan();

  if (context->transportRunning && context->controlFrames) {
    if (getArrangementEnabled()) {
      runArrangement(context);
    } else if (arrangeMode_ == kPlaylistMode) {
      runPlaylist(context);
    }
  }

  if (timing_.takeDue(presetSyncMode_, presetEnded) && nextPresetNum_ != currPresetNum_) {
    changePresetAt(timing_.clockFrame());
    if (groupOut_ && !presetEnded) groupOut_->setPresetBoundaryOffset(GroupOut::kStartAtBar);
    notifyProperty(kGroupCurrPreset, Integer::newInteger(mm(), int(nextPresetNum_)));
  }

  if (presetChangeCvOffset_ <= 0) {
    if (presetChangeCvOffset_ == 0) handleTimelineAndPresetEvents();
    return renderModules(context);
  }
  const unsigned frame = std::min(unsigned(presetChangeCvOffset_), context->controlFrames);
  {
    const auto first = PassPart::before(*context, frame);
    forEachActiveModule([context](StandardModule* module) { module->tweakBuffers(context); });
    renderModules(context);
  }
  const auto second = PassPart::from(*context, frame);
  if (pendingLocateBeat_ >= 0) applyLocate(frame);
  handleTimelineAndPresetEvents();
  renderModules(context);
}

void Group::renderModules(RenderContext* context) {
  forEachActiveModule([context](StandardModule* module) {
    module->preRender(context);
    module->render(context);
    module->postRender(context);
  });
}

// Runs the timeline event by event, so that each change lands on the control frame of its own beat.
void Group::runArrangement(RenderContext* context) {
  StandardModule* master = session_->getMasterClock();
  const MediaBuffer* buffer =
      master ? master->getMediaBuffer(context, kClockPort, kOutputPort, MasterClock::kGroovePort) : nullptr;
  if (!buffer) return;
  const double* clock = buffer->beats();
  const unsigned frames = context->controlFrames;
  // The clock's own stack still sees the pass before: it adds a pass.
  const double ahead = getModule(1) == master && frames > 1 ? frames * (clock[1] - clock[0]) : 0;
  const double end = clock[frames - 1] + ahead;
  for (double beat; (beat = presetTimeline_->nextEventTime(end)) >= 0;) {
    timelineFrame_ = frameOfBeat(clock, frames, beat - ahead);
    presetTimeline_->runUntil(beat);
  }
  timelineFrame_ = 0;
  presetTimeline_->runUntil(end);
}

void Group::runPlaylist(RenderContext* context) {
  if (!context->clockBuffer) return;
  const double* clock = context->clockBuffer->beats();
  const double beats = clock[context->controlFrames - 1] - playlist_.getTime();
  if (beats <= 0) return;
  const Playlist::Step step = playlist_.run(*presetDetails_, beats);
  if (step.loopLeft) notifyProperty(kGroupPlaylistExitLoop, Integer::newInteger(mm(), 0));
  if (!step.entryChanged) return;
  nextPresetNum_ = playlist_.getIndex();
  changePresetAt(frameOfBeat(clock, context->controlFrames, playlist_.getEntryStart()));
  notifyProperty(kGroupCurrPreset, Integer::newInteger(mm(), int(nextPresetNum_)));
}

void Group::playlistLocate(double beat) {
  if (arrangeMode_ != kPlaylistMode) return;
  playlist_.reset();
  if (beat > 0) playlist_.run(*presetDetails_, beat);
  changePresetNow(playlist_.getIndex());
  notifyProperty(kGroupCurrPreset, Integer::newInteger(mm(), int(currPresetNum_)));
}

void Group::changePresetAt(unsigned controlFrame) {
  if (controlFrame > 0) {
    presetChangeCvOffset_ = int(controlFrame);
  } else {
    changePresetNow(nextPresetNum_);
  }
}

void Group::changePresetNow(unsigned n) {
  setPreset(n);
  nextPresetNum_ = currPresetNum_;
  if (groupOut_) groupOut_->setPresetBoundaryOffset(GroupOut::kChangedAtOnce);
}

// What waited for this frame.
void Group::handleTimelineAndPresetEvents() {
  if (pendingTimelineMute_ >= 0 && getArrangementEnabled()) {
    setTimelineMute(pendingTimelineMute_);
    pendingTimelineMute_ = -1;
  }
  if (nextPresetNum_ != currPresetNum_ || forceSetPreset_) {
    setTimelineMute(false);
    setPreset(nextPresetNum_);
    forceSetPreset_ = false;
  }
  if (resetPending_ && getResetOnPresetChange()) resetAll();
  resetPending_ = false;
  presetChangeCvOffset_ = -1;
}

void Group::applyLocate(unsigned controlFrame) {
  const double beat = std::exchange(pendingLocateBeat_, -1);
  presetTimeline_->locate(beat);
  playlistLocate(beat);
  if (type_ == kClockStack) return;
  ClockMessage* message = ClockMessage::newMessage(mm(), getEntityId(), getEntityId(), kClockLocate);
  message->setBeatTime(beat);
  message->setCvOffset(controlFrame);
  sendEventToAllModules(message, true);
}

// Set-up --------------------------------------------------------------------------------------------------------------

void Group::setInRenderLoop(bool in) {
  KaleiModelObject::setInRenderLoop(in);
  forEachModule([in](StandardModule* module) { module->setInRenderLoop(in); });
}

void Group::preProdSetup(EngineContext* context) {
  engineContext_ = context;
  forEachModule([context](StandardModule* module) { module->preProdSetup(context); });
}

void Group::setModuleEngineContext(EngineContext* context) {
  forEachModule([context](StandardModule* module) { module->setEngineContext(context); });
}

void Group::reinitializeBuffers(EngineContext* context) {
  engineContext_ = context;
  forEachModule([context](StandardModule* module) { module->reinitializeBuffers(context); });
}

// Its presets are those of the stack, and its patchbay finds it.
void Group::prepareModule(StandardModule* module) {
  // The device may have changed since the dispatcher prepared it.
  if (engineContext_ && module->preparedFor() != engineContext_->getSizes())
    module->reinitializeBuffers(engineContext_);
  module->setEngineContext(engineContext_);
  module->setMinNumPresets(getNumPresets());
  module->setCurrPreset(currPresetNum_);
  if (Patchbay* patchbay = getPatchbay()) patchbay->addModule(module);
}

void connectModule(StandardModule* module, bool automatically) {
  if (module->forceAutoconnect() || automatically) {
    module->autoConnect();
    module->copyAllRoutingsToAllPresets();
    module->addedToEngine(true);
  }
  module->setNeedsAutoconnect(false);
  module->updateConnections();
}

void Group::startRendering() {
  forEachModule([this](StandardModule* module) { prepareModule(module); });
  setupPresetBoundaryReference();
  if (!std::exchange(renderStarted_, true)) {
    presetTimeline_->locate(0);
    playlistLocate(0);
    handleTimelineAndPresetEvents();
    armRecording();
  }
  setInRenderLoop(true);
  forEachModule([](StandardModule* module) { connectModule(module, false); });
  initProductionData();
}

namespace {
constexpr unsigned kEngineEvents[] = {kClockStart, kClockStop,   kClockNewBeat,           kClockNewBar,
                                      kClockReset, kClockLocate, kTransportRecordStarted, kTransportRecordEnded};
}

void Group::initProductionData() {
  if (Domain* domain = getDomain()) {
    for (unsigned type : kEngineEvents) domain->subscribeToEvent(getEntityId(), domain->getEntityId(), type);
    if (session_) domain->subscribeToPropertyChange(getEntityId(), session_->getEntityId(), kGroupSoloState);
    for (size_t n = 0; n < presetDetails_->size(); ++n) subscribeToKey(getPresetDetail(n)->keyAssn, true);
  }
  forEachModule([](StandardModule* module) { module->initProductionData(); });
}

void Group::deInitProductionData() {
  Domain* domain = getDomain();
  if (!domain) return;
  for (unsigned type : kEngineEvents) domain->unSubscribeToEvent(getEntityId(), domain->getEntityId(), type);
  if (session_) domain->unsubscribeToPropertyChange(getEntityId(), session_->getEntityId(), kGroupSoloState);
}

void Group::setupPresetBoundaryReference() {
  masterSeqModule_ = nullptr;
  forEachModule([this](StandardModule* module) {
    if (!masterSeqModule_ && module->isSequencer()) masterSeqModule_ = module;
  });
}

void Group::sequencerLapped(StandardModule* module, double, RenderContext*) {
  if (module == masterSeqModule_) timing_.roundBegan();
}

// For all modules -----------------------------------------------------------------------------------------------------

void Group::locate(double beat) {
  if (beat == 0) timing_.locatedToStart();
  forEachModule([beat](StandardModule* module) { module->locate(beat); });
  playlistLocate(beat);
}

void Group::resetAll() {
  forEachModule([](StandardModule* module) { module->reset(); });
}

void Group::allNotesOff() {
  forEachModule([](StandardModule* module) { module->allNotesOff(); });
}

void Group::connectionsWereChanged(unsigned paramId) {
  constexpr unsigned kAudioDestPort = 193;
  if (paramId == kAudioDestPort)
    forEachModule([paramId](StandardModule* module) { module->connectionsWereChanged(paramId); });
}

double Group::getClockOffset(RenderContext* context) const { return groupIn_ ? groupIn_->getClockOffset(*context) : 0; }

const double* Group::getSessionStandardClockData(RenderContext* context) const {
  StandardModule* master = session_ ? session_->getMasterClock() : nullptr;
  const MediaBuffer* buffer =
      master ? master->getMediaBuffer(context, kClockPort, kOutputPort, MasterClock::kStandardPort) : nullptr;
  return buffer ? buffer->beats() : nullptr;
}

// Track delays --------------------------------------------------------------------------------------------------------

float Group::getTotalTrackDelayMs() {
  delay_.module = 0;
  forEachModule([this](StandardModule* module) { delay_.module += module->outputLatencyMs(); });
  return delay_.total();
}

void Group::setSessionBaseDelayMs(float base) {
  delay_.base = base;
  if (groupOut_ && engineContext_) groupOut_->setTrackDelayInSamp(delay_.samples(engineContext_->sampleRate));
}

void Group::setUserTrackDelayOffsetMs(float offset) {
  delay_.userOffset = offset;
  updateAllTrackDelays();
}

void Group::updateAllTrackDelays() {
  if (session_) return session_->updateAllTrackDelays();
  getTotalTrackDelayMs();
  setSessionBaseDelayMs(0);
}

// Levels and news -----------------------------------------------------------------------------------------------------

void Group::addAudioInputMeteringToList(ParamValueArray* list) {
  if (groupIn_) groupIn_->addAudioLevelChangesToList(list, int(getGroupId()));
}

void Group::addAudioOutputMeteringToList(ParamValueArray* list) {
  if (groupOut_) groupOut_->addAudioLevelChangesToList(list, int(getGroupId()));
}

void Group::addMidiInputMeteringInfoToList(ParamValueArray* list) {
  if (groupIn_) groupIn_->addMidiMeteringInfoToList(list, int(getGroupId()));
}

void Group::addMidiOutputMeteringInfoToList(ParamValueArray* list) {
  if (groupOut_) groupOut_->addMidiMeteringInfoToList(list, int(getGroupId()));
}

bool Group::midiOutputMeteringChanged() const { return groupOut_ && groupOut_->midiMeteringChanged(); }

void Group::notifyChangedParams() {
  forEachModule([](StandardModule* module) { module->notifyChangedParams(); });
}

void Group::notifyGroupMixChangedParams() {
  if (groupOut_) groupOut_->notifyChangedParams();
}

void Group::notifyGroupMixParamChanged(unsigned paramId) {
  notifyProperty(kGroupMixParamChanged, Integer::newInteger(mm(), int(paramId)));
}

void Group::updateSoloStatus() {
  if (session_) session_->updateSoloStatus();
}

}  // namespace quarlo_model
