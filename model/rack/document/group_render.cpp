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

// The master clock's beat at each control frame of the pass. Its own stack decides before it has rendered, and goes by
// what it expects.
class Group::PassBeats {
 public:
  PassBeats(const double* beats, unsigned frames) : beats_(beats), frames_(frames) {}
  PassBeats(const MasterClock& clock, unsigned frames) : clock_(&clock), frames_(frames) {}

  double first() const { return at(0); }
  // Needs at least one frame: with 0 the index would wrap. changePresetIfDue sees to that before
  // the beats are used.
  double last() const { return at(frames_ - 1); }
  // The first frame whose beat has reached the one sought. With frames at 3.98, 3.99, 4.00 and
  // 4.01, beat 4 gives frame 2; beat 5, which none reaches, gives the last frame, 3.
  unsigned frameOf(double beat) const {
    unsigned i = 0;
    while (i + 1 < frames_ && at(i) < beat) ++i;
    return i;
  }

 private:
  double at(unsigned frame) const { return beats_ ? beats_[frame] : clock_->expectedBeat(frame); }

  const double* beats_ = nullptr;
  const MasterClock* clock_ = nullptr;
  unsigned frames_;
};

// Renders one pass in a fixed order: store a waiting clip, count the beat, decide on a preset
// change, then render the modules around it. A stack with the master clock counts at the end
// instead.
void Group::render(RenderContext* context) {
  if (waitingClip_ && !modelIsHeld()) {
    // Found by id, since the current preset may have changed while the clip waited. If its preset
    // is gone, the clip is dropped.
    if (PresetDetail* detail = getPresetDetailForPresetId(waitingClipPresetId_)) storeClip(detail, waitingClip_);
    waitingClip_ = nullptr;
  }
  // Bypass needs the output module to put out silence; a stack without one renders as usual.
  if (bypass_ && groupOut_) return renderBypassed(context);

  // The clock's own stack hears of a beat only once it has rendered it, and acts on it in the next pass.
  const bool makesBeats = hasMasterClock();
  if (!makesBeats) countBeats(*context);
  changePresetIfDue(context);
  renderAroundChange(context);
  if (makesBeats) countBeats(*context);
}

void Group::countBeats(const RenderContext& context) {
  // A negative offset means that no beat begins in this pass. When the count completes the
  // preset's length, the output module is told where in the pass that falls. Without a preset the
  // length counts as 0.
  if (context.newBeatOffset >= 0 && groupOut_) {
    const PresetDetail* preset = getPresetDetail(currPresetNum_);
    if (timing_.countBeat(preset ? preset->lengthInBeats : 0))
      groupOut_->setPresetBoundaryOffset(context.newBeatOffset);
  }
  // With no reference sequencer, a bar stands for a round; otherwise sequencerLapped reports the
  // rounds.
  if (context.newBar && !masterSeqModule_) timing_.roundBegan();
}

void Group::changePresetIfDue(RenderContext* context) {
  // Frames are needed because the pass's last beat is read at controlFrames - 1. While a jump is
  // pending, the timeline stays where it is, as the jump will move it.
  if (context->transportRunning && context->controlFrames && !pending_.locates()) followTransport(context);

  // Must be read before takeDue and presetBegan, which move the timing on.
  const bool presetEnded = timing_.presetEnded();
  // takeDue stands first so that it runs in every pass, even when no other preset waits; a
  // boundary that has gone by then can't trigger a preset chosen later.
  if (timing_.takeDue(presetSyncMode_) && nextPresetNum_ != currPresetNum_) {
    changePresetAt(timing_.clockFrame());
    timing_.presetBegan();
    // The old preset was cut off before its own end, so no boundary was reported by the beat
    // count; the output module gets this marker instead.
    if (groupOut_ && !presetEnded) groupOut_->setPresetBoundaryOffset(GroupOut::kStartAtBar);
    notifyProperty(kGroupCurrPreset, Integer::newInteger(mm(), int(nextPresetNum_)));
  }
}

// pending_.frame decides how the pass is rendered: below 0 nothing waits, at 0 the change comes
// before the whole pass, and above 0 the pass is split. With frame 3 of 8, the modules render 3
// frames in the old state and 5 in the new.
void Group::renderAroundChange(RenderContext* context) {
  if (pending_.frame <= 0) {
    if (pending_.frame == 0) handleTimelineAndPresetEvents();
    return renderModules(context);
  }
  // The change may have been set for a frame beyond a shorter pass; it then takes place at this
  // pass's end.
  const unsigned frame = std::min(unsigned(pending_.frame), context->controlFrames);
  {
    // The block ends this part before the second one is made from the same context.
    const auto first = PassPart::before(*context, frame);
    forEachActiveModule([context](StandardModule* module) { module->tweakBuffers(context); });
    renderModules(context);
  }
  const auto second = PassPart::from(*context, frame);
  // The jump goes before the preset change, because a preset that waits with it belongs to the
  // beat jumped to.
  if (pending_.locates()) applyLocate(frame);
  handleTimelineAndPresetEvents();
  renderModules(context);
}

// Beats and bars go by: what waits for one comes with the first after the bypass.
void Group::renderBypassed(RenderContext* context) {
  timing_.takeDue(presetSyncMode_);
  // A jump isn't left waiting during bypass. Nothing is rendered that would need a split, so it is
  // applied at the start of the pass.
  if (pending_.locates()) applyLocate(0);
  groupOut_->preRender(context);
  // Zeroed after preRender and before postRender, in the place where rendering would otherwise
  // fill the buffers.
  groupOut_->zeroOutputBuffers(context);
  groupOut_->postRender(context);
}

// Takes each module through all three steps before the next begins. In a split pass this runs once
// for each part, so these steps can happen twice in one pass.
void Group::renderModules(RenderContext* context) {
  forEachActiveModule([context](StandardModule* module) {
    module->preRender(context);
    module->render(context);
    module->postRender(context);
  });
}

bool Group::hasMasterClock() const { return getMasterClock() && getMasterClock()->getGroup() == this; }

void Group::followTransport(RenderContext* context) {
  // In live mode neither the timeline nor the playlist moves; presets then change by choice alone.
  if (!getArrangementEnabled() && arrangeMode_ != kPlaylistMode) return;
  const auto run = [this](const PassBeats& beats) {
    arrangeMode_ == kPlaylistMode ? runPlaylist(beats) : runArrangement(beats);
  };
  StandardModule* master = getMasterClock();
  // The beats have three sources: what this stack's own clock expects, the groove output of a
  // clock in another stack, or the context's buffer when there is no master clock. If the buffer
  // is missing, nothing advances in this pass.
  if (const auto* clock = hasMasterClock() ? dynamic_cast<const MasterClock*>(master) : nullptr)
    return run({*clock, context->controlFrames});
  const MediaBuffer* buffer = master
                                  ? master->getMediaBuffer(context, kClockPort, kOutputPort, MasterClock::kGroovePort)
                                  : context->clockBuffer.get();
  if (buffer) run({buffer->beats(), context->controlFrames});
}

// What is past runs in one step, so that only its result counts. Then event by event: each change lands on the control
// frame of its own beat.
void Group::runArrangement(const PassBeats& beats) {
  const double end = beats.last();
  presetTimeline_->runUntil(beats.first());
  // A negative time means no further event up to the pass's end. Each runUntil must consume the
  // event just found, or the loop would find it again.
  for (double beat; (beat = presetTimeline_->nextEventTime(end)) >= 0;) {
    // Set before runUntil, so that what the event sets off can be placed on this frame. With a
    // pass from beat 7.9 to 8.1, an event at 8 gets the frame where 8 is reached, not frame 0.
    timelineFrame_ = beats.frameOf(beat);
    presetTimeline_->runUntil(beat);
  }
  timelineFrame_ = 0;
  // No events are left up to here; this brings the timeline's own time to the end of the pass, and
  // frame 0 is in force again outside the loop.
  presetTimeline_->runUntil(end);
}

void Group::runPlaylist(const PassBeats& beats) {
  // Advances by the gap between the playlist's own time and the pass's last beat, so a pass that
  // was missed is caught up. At 15.9 with a last beat of 16.1, it runs 0.2.
  if (!advancePlaylist(beats.last() - playlist_.getTime())) return;
  nextPresetNum_ = playlist_.getIndex();
  // The new entry's start picks the frame. If the entry began at beat 16, the change falls where
  // the pass reaches 16, not at its end.
  changePresetAt(beats.frameOf(playlist_.getEntryStart()));
  notifyProperty(kGroupCurrPreset, Integer::newInteger(mm(), int(nextPresetNum_)));
}

bool Group::advancePlaylist(double beats) {
  // Written this way round so that NaN is refused along with zero and negative steps.
  if (!(beats > 0)) return false;
  const Playlist::Step step = playlist_.run(*presetDetails_, beats);
  // The request to leave the loop has been used up, so listeners are told that the switch is off
  // again.
  if (step.loopLeft) notifyProperty(kGroupPlaylistExitLoop, Integer::newInteger(mm(), 0));
  return step.entryChanged;
}

void Group::playlistLocate(double beat) {
  if (arrangeMode_ != kPlaylistMode) return;
  // The playlist is run forwards only, so a jump in either direction starts from the beginning and
  // runs up to the beat. For beat 0 the reset alone is enough.
  playlist_.reset();
  advancePlaylist(beat);
  changePresetNow(playlist_.getIndex());
  notifyProperty(kGroupCurrPreset, Integer::newInteger(mm(), int(currPresetNum_)));
}

// At frame 0 the change happens now; later in the pass it is left in pending_ for
// renderAroundChange, with the number waiting in nextPresetNum_.
void Group::changePresetAt(unsigned controlFrame) {
  if (controlFrame == 0) {
    if (pending_.frame == 0) handleTimelineAndPresetEvents();  // first what the timeline says of this beat
    // An actual preset change ends a mute that came from the timeline.
    setTimelineMute(false);
    return changePresetNow(nextPresetNum_);
  }
  pending_.presetDue = true;
  if (!pending_.locates()) pending_.frame = int(controlFrame);  // else with the jump, whose beat it is
}

void Group::changePresetNow(unsigned n) {
  setPreset(n);
  timing_.restart();  // anywhere in the bar
  // Drops any preset that was still waiting, which would otherwise replace this one at the next
  // boundary.
  nextPresetNum_ = currPresetNum_;
  if (groupOut_) groupOut_->setPresetBoundaryOffset(GroupOut::kChangedAtOnce);
}

// What waited for this frame.
void Group::handleTimelineAndPresetEvents() {
  using Cue = PendingChange::Cue;
  // Emptied before anything is acted on, so that a change set off by the calls below isn't wiped
  // afterwards.
  const PendingChange change = std::exchange(pending_, {});
  // The arrangement may have been switched off since the cue was noted; the cue is then ignored,
  // while a preset change that is due still counts.
  const Cue::Kind cue = getArrangementEnabled() ? change.cue.kind : Cue::kNone;
  if (cue == Cue::kMute) setTimelineMute(true);
  if (cue == Cue::kPlay) nextPresetNum_ = unsigned(getPresetNumForPresetId(change.cue.presetId));
  // A play cue begins its preset even if it is the current one; a change that is merely due needs
  // a different number. A restart cue resets the modules only if the stack resets on preset
  // changes.
  if (cue == Cue::kPlay || (change.presetDue && nextPresetNum_ != currPresetNum_)) {
    setTimelineMute(false);
    setPreset(nextPresetNum_);
  } else if (cue == Cue::kRestart && getResetOnPresetChange()) {
    resetAll();
  }
  // Only play cues are announced here, with the number now in force. Changes from the playlist or
  // the sync were announced when they were set.
  if (cue == Cue::kPlay) notifyProperty(kGroupCurrPreset, Integer::newInteger(mm(), int(currPresetNum_)));
}

void Group::applyLocate(unsigned controlFrame) {
  // Set back to -1, which means no jump, before locateTo runs. A preset change made on the way
  // thus doesn't take the jump for one still to come.
  const double beat = std::exchange(pending_.locateBeat, -1);
  pending_.frame = 0;  // it is here
  ClockMessage* message = ClockMessage::newMessage(mm(), getEntityId(), getEntityId(), kClockLocate);
  message->setBeatTime(beat);
  message->setCvOffset(controlFrame);
  locateTo(message);
}

// The modules first: a preset that begins there resets them.
void Group::locateTo(ClockMessage* message) {
  if (type_ != kClockStack) sendEventToAllModules(message, true);
  presetTimeline_->locate(message->getBeatTime());
  playlistLocate(message->getBeatTime());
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

bool Group::needsUiInit() const {
  return anyModule([](const StandardModule* module) { return module->needsUiInit(); });
}

void Group::preProdUISetup() {
  forEachModule([](StandardModule* module) { module->preProdUISetup(); });
}

void Group::postPreProdSetup() {
  forEachModule([](StandardModule* module) { module->postPreProdSetup(); });
}

bool Group::moduleMetaUpdated() const {
  return anyModule([](const StandardModule* module) { return module->moduleMetaUpdated(); });
}

bool Group::awaitsSamples() const {
  return anyModule([](const StandardModule* module) { return module->awaitsSamples(); });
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
  // The number of presets goes first, so that the current one exists in the module when it is
  // chosen next.
  module->setMinNumPresets(getNumPresets());
  module->setCurrPreset(currPresetNum_);
  if (Patchbay* patchbay = getPatchbay()) patchbay->addModule(module);
}

void connectModule(StandardModule* module, bool automatically) {
  // Existing connections are kept unless the module insists or the caller asks. New ones are
  // copied to all presets, or they would hold for the current one alone. updateConnections below
  // runs in either case.
  if (module->forceAutoconnect() || automatically) {
    module->autoConnect();
    module->copyAllRoutingsToAllPresets();
    module->addedToEngine(true);
  }
  module->setNeedsAutoconnect(false);
  module->updateConnections();
}

void Group::startRendering() {
  if (Patchbay* patchbay = getPatchbay())  // all of them first: a modulator's target may come after it
    forEachModule([patchbay](StandardModule* module) { patchbay->addModule(module); });
  forEachModule([this](StandardModule* module) { prepareModule(module); });
  setupPresetBoundaryReference();
  // The first start alone goes to beat 0 and arms the recorders; a later one keeps the place in
  // the arrangement and the presets as they are.
  if (!std::exchange(renderStarted_, true)) {
    presetTimeline_->locate(0);
    playlistLocate(0);
    // Acts on what the timeline noted for beat 0 before the first pass is rendered.
    handleTimelineAndPresetEvents();
    if (audioRecEnable_) armRecording(kAudioPort);
    if (midiRecEnable_) armRecording(kMidiPort);
  }
  setInRenderLoop(true);
  // After every module has been prepared and is known to the patchbay, since a connection may lead
  // to any of them.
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
    // Each preset may have a key assigned to it, so its key is subscribed to as well.
    for (size_t n = 0; n < presetDetails_->size(); ++n) subscribeToKey(getPresetDetail(n)->keyAssn, true);
  }
  // A stack outside a session makes its own groove mapper, starting with the amount set so far.
  if (!session_) setupGrooveMapper();
  if (session_ && groupOut_)  // another stack may be soloed already
    groupOut_->setProperty(kGroupSoloState, 0, session_->getProperty(kGroupSoloState, 0, nullptr), nullptr);
  forEachModule([](StandardModule* module) { module->initProductionData(); });
}

void Group::deInitProductionData() {
  Domain* domain = getDomain();
  if (!domain) return;
  // Goes through the same table as the subscription, so a type added there is covered on both
  // sides.
  for (unsigned type : kEngineEvents) domain->unSubscribeToEvent(getEntityId(), domain->getEntityId(), type);
  if (session_) domain->unsubscribeToPropertyChange(getEntityId(), session_->getEntityId(), kGroupSoloState);
}

void Group::setupPresetBoundaryReference() {
  masterSeqModule_ = nullptr;
  forEachModule([this](StandardModule* module) {  // those that play notes tell of their rounds
    // The first sequencer is taken, but gives way to the first that plays notes. With a plain
    // sequencer at 0 and note sequencers at 2 and 3, the choice ends at 2.
    const bool isFirst = !masterSeqModule_ || (module->isNoteSequencer() && !masterSeqModule_->isNoteSequencer());
    if (module->isSequencer() && isFirst) masterSeqModule_ = module;
  });
}

void Group::sequencerLapped(StandardModule* module, double, RenderContext*) {
  // Other sequencers may have shorter or longer rounds; only the reference counts for preset
  // changes.
  if (module == masterSeqModule_) timing_.roundBegan();
}

// For all modules -----------------------------------------------------------------------------------------------------

void Group::locate(double beat) {
  if (beat == 0) timing_.presetBegan();
  forEachModule([beat](StandardModule* module) { module->locate(beat); });
  playlistLocate(beat);
}

void Group::resetAll() {
  forEachModule([](StandardModule* module) { module->reset(); });
}

void Group::allNotesOff() {
  forEachModule([](StandardModule* module) { module->allNotesOff(); });
}

// Its modules won't hear the keys go up. Devices and other stacks would hear their last pass again and again.
void Group::fallSilent() {
  allNotesOff();
  const auto* context = dynamic_cast<const RenderContext*>(engineContext_);
  forEachModule([context](StandardModule* module) {
    module->leaveNotes();
    for (const PortType type : {kAudioPort, kCvPort}) {
      // Without a render context the buffers can't be fitted, so they are left alone and just the
      // notes are ended.
      for (unsigned n = 0; context && n < module->getNumPorts(type, kOutputPort); ++n) {
        const Port* port = module->getPort(type, kOutputPort, n);
        if (!port) continue;
        // Fitted to the current context first, so that the zeroing covers the size now in use.
        port->getOwnBuffer()->adjustBuffers(*context);
        port->getOwnBuffer()->zeroBufferData();
      }
    }
  });
}

void Group::connectionsWereChanged(unsigned paramId) {
  if (paramId == GroupOut::kAudioOut)
    forEachModule([paramId](StandardModule* module) { module->connectionsWereChanged(paramId); });
}

double Group::getClockOffset(RenderContext* context) const { return groupIn_ ? groupIn_->getClockOffset(*context) : 0; }

// Reads the clock's standard output, whereas followTransport takes the groove one. Null means that
// no beats are to be had.
const double* Group::getSessionStandardClockData(RenderContext* context) const {
  StandardModule* master = session_ ? session_->getMasterClock() : nullptr;
  const MediaBuffer* buffer = master
                                  ? master->getMediaBuffer(context, kClockPort, kOutputPort, MasterClock::kStandardPort)
                                  : context->clockBuffer.get();  // a host's
  return buffer ? buffer->beats() : nullptr;
}

std::optional<double> Group::getPresetStart() const {
  const PresetDetail* preset = getPresetDetail(currPresetNum_);
  // The playlist's start holds only while its entry is the preset that plays; another may have
  // been chosen by hand. No value means that the start isn't known.
  if (arrangeMode_ == kPlaylistMode && playlist_.getIndex() == currPresetNum_) return playlist_.getEntryStart();
  return preset && getArrangementEnabled() ? presetTimeline_->getTopSince(preset->presetId) : std::nullopt;
}

// Looks ahead without changing anything: isDueNext asks where takeDue would consume. Answers false
// at once if preset changes don't reset the modules. Needs engineContext_ for the length of the
// bar.
bool Group::mayChangePresetBy(double beat) const {
  if (!getResetOnPresetChange()) return false;
  if (pending_.frame > 0 && !pending_.locates()) return true;  // a loop's jump is no change
  const PresetDetail* preset = getPresetDetail(currPresetNum_);
  const auto* context = as<RenderContext>(engineContext_);
  // The fraction is dropped: with 4 beats to the bar, 8 and 8.5 both count as a bar's beginning
  // and 9 doesn't. The lower limit of 1 avoids a division by zero.
  const bool beginsBar = int64_t(beat) % std::max(1u, context->beatsPerBar) == 0;
  if (nextPresetNum_ != currPresetNum_ &&
      timing_.isDueNext(presetSyncMode_, beginsBar, preset ? preset->lengthInBeats : 0))
    return true;
  // An entry ends after its play count times its length: from beat 16, 2 times 8 beats end at 32,
  // so 32 answers true and 31 false. The end of the last entry brings no change.
  if (arrangeMode_ == kPlaylistMode)
    return preset && !playlist_.isAtEnd(*presetDetails_) &&
           playlist_.getEntryStart() + preset->playCount * preset->lengthInBeats <= beat;
  return getArrangementEnabled() && presetTimeline_->nextEventTime(beat) >= 0;
}

// Groove and mix ------------------------------------------------------------------------------------------------------

void Group::setupGrooveMapper() {
  grooveMapper_ = GrooveMapper::newGroove(mm());
  grooveMapper_->setGrooveAmount(grooveAmount_);
}

void Group::setGrooveAmount(float percent) {
  // Kept even without a mapper, so that setupGrooveMapper can start with it.
  grooveAmount_ = percent;
  if (grooveMapper_) grooveMapper_->setGrooveAmount(percent);
}

float Group::getGroupVolume() const { return groupOut_ ? groupOut_->getFloatParamById(GroupOut::kVolume) : 0; }
float Group::getGroupPan() const { return groupOut_ ? groupOut_->getFloatParamById(GroupOut::kPan) : 0; }
float Group::getGroupAux(unsigned index) const {
  return groupOut_ ? groupOut_->getFloatParamById(GroupOut::kAuxLevel, index) : 0;
}

// Track delays --------------------------------------------------------------------------------------------------------

float Group::getTotalTrackDelayMs() {
  // Summed afresh from 0 on each call and kept in delay_, so calling this also refreshes what
  // delay_.samples works with.
  delay_.module = 0;
  forEachModule([this](StandardModule* module) { delay_.module += module->outputLatencyMs(); });
  return delay_.total();
}

void Group::setSessionBaseDelayMs(float base) {
  delay_.base = base;
  // The base is stored in any case, but samples need a sample rate; without an engine context the
  // output module isn't told yet.
  if (groupOut_ && engineContext_) groupOut_->setTrackDelayInSamp(delay_.samples(engineContext_->sampleRate));
}

void Group::setUserTrackDelayOffsetMs(float offset) {
  delay_.userOffset = offset;
  updateAllTrackDelays();
}

void Group::updateAllTrackDelays() {
  // In a session the delays of all stacks are settled together. A stack alone has no others to
  // line up with, so its base is 0, and the total is called just to refresh the modules' share
  // before that.
  if (session_) return session_->updateAllTrackDelays();
  getTotalTrackDelayMs();
  setSessionBaseDelayMs(0);
}

// Levels and news -----------------------------------------------------------------------------------------------------

void Group::addAudioInputMeteringToList(ParamValueArray* list) {
  // The stack's id goes along, so that levels from several stacks can share one list. Without the
  // module, nothing is added.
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
  // The value sent is the id of the parameter, not its new setting; a listener has to read that
  // itself.
  notifyProperty(kGroupMixParamChanged, Integer::newInteger(mm(), int(paramId)));
}

void Group::updateSoloStatus() {
  if (session_) session_->updateSoloStatus();
}

}  // namespace quarlo_model
