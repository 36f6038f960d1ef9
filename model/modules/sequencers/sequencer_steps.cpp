// Which step plays next, and where the sequence is at a beat.
#include <algorithm>
#include <cmath>

#include "model/modules/sequencers/sequencer.h"
#include "model/modules/sequencers/step_length.h"
#include "model/rack/module/module_stack.h"

namespace quarlo_module {

// At least 1, because StepZone::at takes remainders by this size, and at most 512.
int Sequencer::seqSize() const { return music::limitIntValue(intValue(kSeqSizeID), 1, music::StepZone::kMaxSize); }

music::StepZone Sequencer::activeZone() const {
  return music::StepZone::within(intValue(kSeqStartStepID), intValue(kSeqEndStepID), seqSize());
}

bool Sequencer::getSkipValue(int step) const { return intValue(kSeqStepSkipValueID, step) == 1; }

music::StepRules Sequencer::stepRules() const {
  // The values go in the order of the StepRules fields, so the length parameter becomes autoReset:
  // at 0 the steps are not counted out, at 5 every fifth one is followed by the restart step.
  return {activeZone(), intValue(kSeqDirectionID), intValue(kSeqLengthID), intValue(kSeqLoopModeID) != 0};
}

// Changes only the run it is given and draws from random() when the direction asks for it. It
// stores no parameter, which lets locateSeq walk through many steps without showing them.
double Sequencer::beginStep(music::StepRun& run, const music::StepRules& rules, float) {
  run.advance(
      rules, [this](int step) { return getSkipValue(step); }, [this] { return random(); });
  return beatsPerStep();
}

double Sequencer::seqRunStep(float humanize) {
  const music::StepRules rules = stepRules();
  // Asked before the run advances, because lapped is set while the last step begins. With a zone
  // of 0 to 3 played forward, beginning step 3 chooses 0 as the next and sets lapped; step 3 still
  // gets its full length, and the call after it ends the sequence.
  if (run_.isOver(rules)) {
    // Left set, this would end the sequence again at the first step of its next start.
    run_.lapped = false;
    setIntParamById(kSeqRunStateID, 0);
    running_ = 0;
    setForceNotesOff(true);
    return 0;
  }
  const double beats = beginStep(run_, rules, humanize);
  store(kSeqCurrStepID, run_.step);
  if (run_.allSkipped) error("ERROR in seqBasicNextStep");
  return beats;
}

// A sequence that was located walks the whole way again, since a changed zone or skip can alter
// any step before that beat. Otherwise only the next step is chosen anew, from the state saved as
// the current step began, and a step that is playing goes on.
void Sequencer::chooseNextStepAgain() {
  if (placedAt_ && *placedAt_ >= 0) return locateSeq(*placedAt_);
  run_.chooseAgain(
      stepRules(), [this](int step) { return getSkipValue(step); }, [this] { return random(); });
  if (intValue(kSeqCurrStepID) != run_.step) store(kSeqCurrStepID, run_.step);
}

int Sequencer::pickRandomStep() {
  return music::StepRun::randomStep(activeZone(), random(), [this](int step) { return getSkipValue(step); });
}

void Sequencer::resetSeq(bool resetPosition, bool, bool) {
  stepTimer_.resetTimer(true);
  // Dropped even when the position stays, or a later chooseNextStepAgain would go back to the old
  // beat.
  placedAt_.reset();
  startsLate_ = false;
  if (!resetPosition) return;
  const music::StepRules rules = stepRules();
  run_.reset(rules);
  store(kSeqCurrStepID, rules.restartStep());
  resetCursor();
}

void Sequencer::locateSeq(double beat, double start) {
  // Must come first: locateStep counts from a run that was just reset.
  resetSeq(true, false, false);
  const int hardSync = intValue(kSeqHardSyncID);
  // With a hard sync of 16, beat 18 lies 2 beats after the last sync. The walk below takes the
  // smaller of this and the distance from the start, so a start at 17 leaves 1 beat.
  const double sinceSync = hardSync > 0 && beat > 0 ? std::fmod(beat, hardSync) : beat;
  const music::StepRules rules = stepRules();
  const music::LocatedStep located = music::locateStep(run_, rules, std::min(sinceSync, beat - start),
                                                       [&](music::StepRun& run) { return beginStep(run, rules, 0); });
  store(kSeqCurrStepID, located.step);
  locateClocks(beat, located);
  // Set last, because resetSeq clears it. A beat before 0 is kept as 0.
  placedAt_ = std::max(beat, 0.0);
}

// A step that plays from its start counts as begun when it should have.
void Sequencer::locateClocks(double beat, const music::LocatedStep& at) {
  stepTimer_.locate(float(beat), float(at.length), float(at.offset + (at.onStepStart ? at.length : 0)), at.onStepStart);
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

// The lower limit keeps every step longer than nothing; locateStep ends its walk at a length of 0.
float Sequencer::beatsPerStep() const { return music::limitValue(floatValue(kSeqBeatsPerStepID), 0.001f, 1000); }

}  // namespace quarlo_module
