// When a sequencer runs, and when its next step is due.
#include <cmath>

#include "model/modules/clock/clock_position.h"
#include "model/modules/sequencers/sequencer.h"

namespace quarlo_module {

void Sequencer::beginSteps(RenderContext* context) {
  if (!(context->transportRunning && running_) && beatsPerStepDirty_) calcBeatsPerStep();
  checkAutoRunMode(context);
}

// A trigger that is high when the transport starts is no edge.
void Sequencer::rememberTrigger(RenderContext* context, const float* trigger) {
  if (context->controlFrames && intValue(kSeqRunModeID) >= music::kTriggerPlay)
    prevTriggerValue_ = trigger[context->controlFrames - 1];
}

// A new rate waits for the beat while the transport runs. A step that is longer than a beat then ends there.
void Sequencer::checkCalcBeatsPerStepOnBeat() {
  if (!beatsPerStepDirty_ || !stepTimer_.isNewBeat()) return;
  calcBeatsPerStep();
  if (stepTimer_.getTimerValue() > 1) stepTimer_.setTimerFired(0);
}

bool Sequencer::isHardSyncBeat() const {
  return stepTimer_.isNewBeat() && music::isHardSyncBeat(stepTimer_.getCurrBeatInt(), intValue(kSeqHardSyncID));
}

double Sequencer::transportBeat(RenderContext* context, unsigned frame) const {
  const double* beats = getGroup() ? getGroup()->getSessionStandardClockData(context) : nullptr;
  return beats ? beats[frame] : stepTimer_.getCurrBeat();
}

// The beat from which a preset's steps count: with its clip in an arrangement. Elsewhere one that came in the middle of
// a beat, by a switch or an edit, counts as come on the beat that was meant.
double Sequencer::presetStart(const RenderContext& context, unsigned frame, double now, bool hasOwnTime) const {
  const auto clip = getGroup() && !hasOwnTime ? getGroup()->getPresetStart() : std::nullopt;
  return clip.value_or(context.newBeatOffset == int(frame) ? now : music::meantBeat(now));
}

// A Groove Clock of the stack: it begins anew with each preset.
const MasterClock* Sequencer::ownClock() const {
  const Port* in = getPortByParamId(kSeqClockInPortID);
  const Port* source = in ? in->getConnectedPort(0) : nullptr;
  const StandardModule* clock = source ? source->getModule() : nullptr;
  const bool isOwn = clock && getGroup() && clock->getGroup() == getGroup() && clock != getGroup()->getMasterClock();
  return isOwn ? dynamic_cast<const MasterClock*>(clock) : nullptr;
}

// Its own clock may be ahead of the transport, or behind it: then the steps come as early or as late.
void Sequencer::readStepClock(RenderContext* context, unsigned frame, double beat) {
  constexpr double kJustBegun = 0.01, kNotYet = -1;
  // One of the stack that stands below this is heard a pass later: until then it has not begun anew with the preset.
  const MasterClock* own = placedAt_ ? ownClock() : nullptr;
  const bool isOld = own && beat > std::max(own->getCurrBeat(), own->expectedBeat(0));
  stepTimer_.readClock(isOld ? kNotYet : beat);
  if (!placedAt_ || !context->transportRunning) return;
  const double transport = transportBeat(context, frame);
  if (placedAt_ == kHere) placedAt_ = transport;
  if (stepTimer_.isInPreroll()) return;
  const bool hasOwnTime = std::fabs(beat - transport) > kLongestLead || (placedAt_ == kWithPreset && own);
  double start = 0;
  // The transport has gone on from there while this was bypassed.
  bool isLate = beat - *placedAt_ > kLongestLead && !hasOwnTime;
  if (placedAt_ == kWithPreset) {
    const double now = hasOwnTime ? beat : transport;
    placedAt_ = start = presetStart(*context, frame, now, hasOwnTime);
    isLate = std::min(beat, now) - start > kJustBegun;
  }
  if (running_) isLate ? locateSeq(beat, start) : keepDistance(beat - *placedAt_);
  placedAt_.reset();
}

void Sequencer::keepDistance(double ahead) {
  constexpr double kRounding = 1e-3;
  if (std::fabs(ahead) <= kRounding || std::fabs(ahead) > kLongestLead) return;
  if (!stepTimer_.getTimerFired()) return locateSeq(stepTimer_.getCurrBeat());  // it stands within a step
  if (ahead < 0) return stepTimer_.waitFor(stepTimer_.getCurrBeat() - ahead);
  stepTimer_.advanceTimer(ahead);
  startsLate_ = true;
}

// A first step that should have begun before is played in the time that it has left.
Sequencer::GateSpan Sequencer::gateSpan() {
  if (!stepIsOver() && std::exchange(startsLate_, false)) return {stepTimer_.getTimeRemaining(), 0};
  return {stepTimer_.getTimerLength(), stepTimer_.getTimerValue()};
}

// After a long bypass there are thousands of steps to catch up with.
bool Sequencer::beginNextStep(float humanize) {
  constexpr int kMostAtOnce = 64;
  for (int steps = 0; steps < kMostAtOnce; ++steps) {
    const double beats = seqRunStep(humanize);
    if (beats == 0) return false;
    stepTimer_.resetTimerNewTime(beats);
    if (!stepIsOver()) break;
  }
  return true;
}

bool Sequencer::runEvenSteps(RenderContext* context, unsigned frame, double beat, float trigger) {
  readStepClock(context, frame, beat);
  const int playMode = intValue(kSeqRunModeID);
  int requested = intValue(kSeqRunStateID);
  if (playMode >= music::kTriggerPlay) requested = checkTriggerInput(playMode, trigger, requested);
  updateRunState(context, frame, playMode, requested);
  if (!running_) return false;

  if (isHardSyncBeat()) resetSeq();
  checkCalcBeatsPerStepOnBeat();
  if (!stepTimer_.getTimerFired() && !triggerStarted_) return false;
  if (!beginNextStep()) return false;
  updateRemotesForNewStep(unsigned(currStep()));
  return true;
}

// Run modes -----------------------------------------------------------------------------------------------------------

void Sequencer::checkAutoRunMode(RenderContext* context) {
  const int playStop = intValue(kSeqRunStateID);
  music::RunState state{playStop, running_, pendingRunState_};
  const music::ClockRequest request = music::followTransport(state, intValue(kSeqRunModeID), intValue(kSeqLoopModeID),
                                                             context->transportRunning, context->transportChanged);
  if (request == music::ClockRequest::start) {
    debug("**Seq, start master clock\n");
    startMasterClock(*this);
  }
  if (request == music::ClockRequest::stop) stopMasterClock(*this);
  running_ = state.running;
  pendingRunState_ = state.pendingRunState;
  if (state.playStop != playStop) setIntParamById(kSeqRunStateID, state.playStop);
}

int Sequencer::checkTriggerInput(int playMode, float value, int requested) {
  const music::RunRequest request =
      music::followTriggerInput(playMode, prevTriggerValue_, value, intValue(kSeqRunStateID));
  prevTriggerValue_ = value;
  triggerStarted_ = request.stepStarted;
  if (request.notesOff) setForceNotesOff(true);
  if (!request.playStop) return requested;
  setIntParamById(kSeqRunStateID, *request.playStop);
  return *request.playStop;
}

int Sequencer::updateRunState(RenderContext* context, unsigned frame, int playMode, int requested) {
  if (playMode == music::kPlayNormal) {
    const bool waits = pendingRunState_ >= music::kPlayWaits;
    barHasCome_ = waits && (barHasCome_ || context->newBar);
    if (!barHasCome_) return requested;
    double ahead = 0;
    if (!stepTimer_.isNewBeat() && !stepTimer_.endsPreroll()) {  // a clock that is ahead has had this one
      ahead = stepTimer_.getCurrBeat() - transportBeat(context, frame);
      if (context->newBarOffset != int(frame) || ahead < 0 || ahead > kLongestLead) return requested;
    }
    resetSeq(true, false, true);  // a note-off that waited would end its first note
    keepDistance(ahead);
    setIntParamById(kSeqRunStateID, 1);
    pendingRunState_ = music::kStartedOnBar;
    return running_ = 1;
  }
  if (playMode == music::kTriggerStep && stepTimer_.getTimerFired() && !triggerStarted_ && running_) {
    setIntParamById(kSeqRunStateID, 0);  // no trigger came while the step played
    return running_ = 0;
  }
  if (requested == running_) return requested;
  // What another module does on the beat comes a little later, or a whole pass when that renders after this one.
  constexpr unsigned kLateFrames = 8;
  const std::optional<double> late =
      intValue(kSeqTriggerQuantizeID)
          ? stepTimer_.sinceBeat(kLateFrames + context->controlFrameOffset + context->controlFrames)
          : 0;
  if (!late) return requested;
  running_ = requested;
  runStateChanged(context, frame, playMode);
  if (running_) keepDistance(*late);
  return requested;
}

void Sequencer::runStateChanged(RenderContext*, unsigned, int playMode) {
  if (running_) resetSeq(playMode != music::kTriggerStep && intValue(kSeqAutoResetID), true, true);
}

}  // namespace quarlo_module
