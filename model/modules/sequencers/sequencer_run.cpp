// When a sequencer runs, and when its next step is due.
#include <cmath>

#include "model/modules/clock/clock_position.h"
#include "model/modules/sequencers/sequencer.h"
#include "model/rack/document/master_clock.h"

namespace quarlo_module {

void Sequencer::beginSteps(RenderContext* context) {
  if (!context->transportRunning && beatsPerStepDirty_) calcBeatsPerStep();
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

// A clock with an offset is ahead of the transport as this starts. The first step is heard whole, and those after it
// come as early as they should.
void Sequencer::readStepClock(double beat) {
  constexpr double kRounding = 1e-3, kLongestLead = 2;
  stepTimer_.readClock(beat);
  if (placedAt_ && !stepTimer_.isInPreroll()) {
    lead_ = beat - *std::exchange(placedAt_, std::nullopt);
    const bool isOffset = std::fabs(lead_) > kRounding && std::fabs(lead_) <= kLongestLead;
    if (!isOffset || intValue(kSeqRunModeID) != music::kPlayNormal) lead_ = 0;
  }
  if (lead_ != 0 && !stepTimer_.getTimerFired()) stepTimer_.advanceTimer(std::exchange(lead_, 0));
}

bool Sequencer::runEvenSteps(RenderContext* context, unsigned frame, double beat, float trigger) {
  readStepClock(beat);
  const int playMode = intValue(kSeqRunModeID);
  int requested = intValue(kSeqRunStateID);
  if (playMode >= music::kTriggerPlay) requested = checkTriggerInput(playMode, trigger, requested);
  updateRunState(context, frame, playMode, requested);
  if (!running_) return false;

  if (isHardSyncBeat()) resetSeq();
  checkCalcBeatsPerStepOnBeat();
  if (!stepTimer_.getTimerFired() && !triggerStarted_) return false;
  const double beats = seqRunStep();
  if (beats == 0) return false;
  stepTimer_.resetTimerNewTime(beats);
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
    if (!barHasCome_ || !stepTimer_.isNewBeat()) return requested;
    resetSeq();
    setIntParamById(kSeqRunStateID, 1);
    pendingRunState_ = music::kStartedOnBar;
    return running_ = 1;
  }
  if (playMode == music::kTriggerStep && stepTimer_.getTimerFired() && !triggerStarted_ && running_) {
    setIntParamById(kSeqRunStateID, 0);  // no trigger came while the step played
    return running_ = 0;
  }
  const bool waitsForBeat = intValue(kSeqTriggerQuantizeID) && !stepTimer_.isOnBeat();
  if (waitsForBeat || requested == running_) return requested;
  running_ = requested;
  runStateChanged(context, frame, playMode);
  return requested;
}

void Sequencer::runStateChanged(RenderContext*, unsigned, int playMode) {
  if (running_) resetSeq(playMode != music::kTriggerStep && intValue(kSeqAutoResetID), true, true);
}

}  // namespace quarlo_module
