// Which step plays next, and where the sequence is at a beat.
#include <algorithm>

#include "model/modules/sequencers/sequencer.h"
#include "model/modules/sequencers/step_length.h"
#include "model/rack/module/module_stack.h"

namespace quarlo_module {

int Sequencer::seqSize() const { return music::limitIntValue(intValue(kSeqSizeID), 1, music::StepZone::kMaxSize); }

music::StepZone Sequencer::activeZone() const {
  return music::StepZone::within(intValue(kSeqStartStepID), intValue(kSeqEndStepID), seqSize());
}

bool Sequencer::getSkipValue(int step) const { return intValue(kSeqStepSkipValueID, step) == 1; }

music::StepRules Sequencer::stepRules() const {
  return {activeZone(), intValue(kSeqDirectionID), intValue(kSeqLengthID), intValue(kSeqLoopModeID) != 0};
}

void Sequencer::seqRunStep(bool advance) {
  const auto skips = [this](int step) { return getSkipValue(step); };
  const auto draw = [this] { return random(); };
  if (!advance && run_.runStepCount == 0) {  // the current step is still to come
    if (!seqStepInActiveZone(run_.nextStep)) run_.nextStep = stepRules().restartStep();
    return;
  }
  if (!advance) return run_.chooseNext(intValue(kSeqCurrStepID), stepRules(), skips, draw);
  const int step = run_.advance(stepRules(), skips, draw);
  if (step < 0) {  // a sequence that doesn't loop has ended
    setIntParamById(kSeqRunStateID, 0);
    running_ = 0;
    return setForceNotesOff(true);
  }
  store(kSeqCurrStepID, step);
  if (run_.allSkipped) error("ERROR in seqBasicNextStep");
}

int Sequencer::pickRandomStep() {
  return music::StepRun::randomStep(activeZone(), random(), [this](int step) { return getSkipValue(step); });
}

void Sequencer::resetSeq(bool resetPosition, bool, bool) {
  stepTimer_.resetTimer(true);
  if (!resetPosition) return;
  const music::StepRules rules = stepRules();
  run_.reset(rules);
  store(kSeqCurrStepID, rules.restartStep());
  resetCursor();
}

double Sequencer::getLengthOfStep(int step) const { return getSkipValue(step) ? 0 : beatsPerStep(); }

double Sequencer::getLengthOfPattern() const {
  return music::patternLength(stepRules(), intValue(kSeqHardSyncID),
                              [this](int step) { return getLengthOfStep(step); });
}

void Sequencer::locateSeq(double beat) {
  const int oldStep = intValue(kSeqCurrStepID);
  const double patternLength = getLengthOfPattern();
  resetSeq(true, false, false);
  const music::LocatedStep located = music::locateStep(
      run_, stepRules(), beat, patternLength, [this](int step) { return getSkipValue(step); },
      [this] { return random(); }, [this](int step) { return getLengthOfStep(step); });
  store(kSeqCurrStepID, located.step);
  if (located.step != oldStep) locateIsToNewStep(beat, oldStep, located.step, float(located.offset));
  locateClocks(float(beat), float(getLengthOfStep(located.step)), float(located.offset), located.onStepStart);
}

void Sequencer::locateClocks(float beat, float stepLength, float position, bool onStepStart) {
  stepTimer_.locate(beat, stepLength, position, onStepStart);
}

void Sequencer::notifyGroupIfNewLap(int step, double beat, RenderContext* context) {
  const music::StepRules rules = stepRules();
  if (getGroup() && (step == rules.zone.start || (rules.direction == music::kBackward && step == rules.zone.end)))
    getGroup()->sequencerLapped(this, beat, context);
}

void Sequencer::calcBeatsPerStep() {
  beatsPerStepDirty_ = false;
  rawSetFloatParamByOffset(kSeqBeatsPerStepOF, beatsPerStepOf(*this));
}

float Sequencer::beatsPerStep() const { return music::limitValue(floatValue(kSeqBeatsPerStepID), 0.001f, 1000); }

}  // namespace quarlo_module
