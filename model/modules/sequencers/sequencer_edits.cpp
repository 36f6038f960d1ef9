// Edits of whole patterns, and by chance.
#include "model/modules/sequencers/sequencer.h"
#include "model/modules/sequencers/step_edits.h"
#include "model/runtime/base/domain.h"

namespace quarlo_module {

// Rotation and inversion ----------------------------------------------------------------------------------------------

void Sequencer::shiftAllStepsLeft() {
  const music::StepZone zone = activeZone();
  // The first copy overwrites the zone's first step, so its values are saved here and written to
  // the last step at the end. With a zone of 2 to 5, steps 3, 4 and 5 move to 2, 3 and 4, and the
  // old step 2 lands on 5.
  cacheValuesForShift(zone.start);
  for (int i = 1; i < zone.count(); ++i) shiftStepToStep(zone.at(i), zone.at(i - 1));
  setCachedValues(zone.end);
}
void Sequencer::shiftAllStepsRight() {
  const music::StepZone zone = activeZone();
  cacheValuesForShift(zone.end);
  // Runs from the far end down, so that each step is read before its neighbour is written over it.
  for (int i = zone.count() - 1; i > 0; --i) shiftStepToStep(zone.at(i - 1), zone.at(i));
  setCachedValues(zone.start);
}
void Sequencer::invertAllPitches() {
  for (int step = 0; step < seqSize(); ++step) invertStepValueForStep(step);
}

void Sequencer::cacheValuesForShift(int step) {
  // setCachedValues writes whatever the cache holds, so values left from an earlier shift must go
  // first.
  shiftCache_.clear();
  cacheLane(kSeqStepValueID, step);
  for (unsigned lane : patternLanes()) cacheLane(lane, step);
}
void Sequencer::setCachedValues(int step) {
  for (const auto& [lane, value] : shiftCache_) setStep(lane, step, value);
}
void Sequencer::shiftStepToStep(int from, int to) {
  copyLane(kSeqStepValueID, from, to);
  for (unsigned lane : patternLanes()) copyLane(lane, from, to);
}

void Sequencer::invertStepValueForStep(int step) {
  const music::ValueRange range = stepValueRange();
  // Mirrors the value about the middle of the range: from 1 to 5 the middle is 3, and a 4 becomes
  // 2. A value within the range stays within it.
  const float middle = range.min + (range.max - range.min) * 0.5f;
  setStep(kSeqStepValueID, step, 2 * middle - floatValue(kSeqStepValueID, step));
}

// Patterns ------------------------------------------------------------------------------------------------------------

void Sequencer::doubleSequence() {
  const music::StepZone zone = activeZone();
  debug("Seq.doubleSeq, start: %d end: %d max: %d\n", zone.start, zone.end, zone.size);
  Domain* domain = getDomain();
  // The copy below counts straight up from the start, which a zone that runs past the last step
  // back to the first does not allow.
  if (zone.wraps()) {
    if (domain) domain->userError("Cannot double a sequence where start > end!\n");
    return;
  }
  // The new end is an index, not a count: steps 4 to 7 have length 4 and end at 11. So it must
  // stay below kMostSteps.
  const int length = zone.count(), end = zone.end + length;
  if (end >= music::kMostSteps) {
    if (domain) domain->userError("Cannot double this sequence, it would be too long!\n");
    return;
  }
  if (end >= zone.size) autoAdjustSeqLength(end);
  // Targets begin right after the old end, so no source step is overwritten before it is read.
  for (int i = 0; i < length; ++i) copySeqStep(zone.start + i, zone.end + 1 + i);
  setIntParamById(kSeqEndStepID, end);
}

void Sequencer::autoAdjustSeqLength(int steps) {
  if (seqSize() <= steps) setParamById(kSeqSizeID, 0, music::sizeForSteps(steps));
}

// Also takes the skip and select lanes by name, which shiftStepToStep does not.
void Sequencer::copySeqStep(int from, int to) {
  for (unsigned lane : {kSeqStepValueID, kSeqStepSkipValueID, kSeqStepSelectID}) copyLane(lane, from, to);
  for (unsigned lane : patternLanes()) copyLane(lane, from, to);
}

void Sequencer::skipAllSteps() {
  const music::StepZone zone = activeZone();
  zone.forEach([&](int step) {
    // The first and last steps of the zone are left as they are, so a zone of one or two steps
    // does not change.
    if (step != zone.start && step != zone.end) setIntParamById(kSeqStepSkipValueID, unsigned(step), 1);
  });
}
void Sequencer::unskipAllSteps() {
  activeZone().forEach([this](int step) { setIntParamById(kSeqStepSkipValueID, unsigned(step), 0); });
}
void Sequencer::invertAllSkips() {
  const music::StepZone zone = activeZone();
  zone.forEach([&](int step) {
    if (step != zone.start && step != zone.end)
      setIntParamById(kSeqStepSkipValueID, unsigned(step), !getSkipValue(step));
  });
}

// Covers the whole sequence, also the steps outside the active zone.
void Sequencer::setAllStepValues(unsigned lane, ParamValue value) {
  for (int step = 0; step < seqSize(); ++step) setStep(lane, step, value);
}
void Sequencer::invertLane(unsigned lane) {
  // Any value other than 0 becomes 0, so a 3 turns into 0 and, on a second call, into 1.
  for (int step = 0; step < seqSize(); ++step) setStep(lane, step, int(getIntParamById(lane, unsigned(step)) == 0));
}

void Sequencer::updateAllSelectedStepsFloat(unsigned lane, int editedStep, float delta, float min, float max) {
  if (delta == 0) return;
  forOtherSelectedSteps(editedStep, [&](int step) {
    // Each step is limited by itself, so distances between steps can shrink at the edge: with a
    // maximum of 1, adding 0.3 to 0.9 and 0.5 gives 1 and 0.8.
    setStep(lane, step, music::limitValue(getFloatParamById(lane, unsigned(step)) + delta, min, max));
  });
}

void Sequencer::updateAllSelectedStepsInt(unsigned lane, int editedStep, int delta, int min, int max) {
  if (delta == 0) return;
  forOtherSelectedSteps(editedStep, [&](int step) {
    // Limiting the old value first lets the change count at once: 12 with a maximum of 10 and a
    // delta of -1 gives 9, not 10.
    const int value = music::limitIntValue(getIntParamById(lane, unsigned(step)), min, max);
    setStep(lane, step, music::limitIntValue(value + delta, min, max));
  });
}

void Sequencer::followSelectedSteps(int editedStep, float delta, music::ValueRange range) {
  if (delta == 0) return;
  forOtherSelectedSteps(editedStep, [&](int step) {
    setStep(kSeqStepValueID, step, music::limitValue(floatValue(kSeqStepValueID, step), range.min, range.max) + delta);
  });
}

void Sequencer::updateScaleMode(int mode) {
  if (mode == music::kCustomRange) return;
  const music::ValueRange range = music::rangeForScaleMode(mode);
  setFloatParamById(kSeqMinValueID, range.min);
  setFloatParamById(kSeqMaxValueID, range.max);
  for (int step = 0; step < seqSize(); ++step) {
    const float value = floatValue(kSeqStepValueID, step), limited = music::limitValue(value, range.min, range.max);
    // Writes only the values that the new range cuts off; the others cause no parameter change.
    if (value != limited) setParamById(kSeqStepValueID, unsigned(step), limited);
  }
}

// By chance -----------------------------------------------------------------------------------------------------------

std::vector<int, PoolAllocator<int>> Sequencer::collectMatchingSteps(unsigned lane, int value) const {
  const music::StepZone zone = activeZone();
  std::vector<int, PoolAllocator<int>> steps;
  steps.reserve(size_t(zone.count()));
  zone.forEach([&](int step) {
    // Keeps chance edits to the rule of skipAllSteps: the zone's ends are not offered for
    // skipping.
    const bool fixed = lane == kSeqStepSkipValueID && (step == zone.start || step == zone.end);
    if (!fixed && getIntParamById(lane, unsigned(step)) == value) steps.push_back(step);
  });
  return steps;
}

void Sequencer::setParamOnOneStep(unsigned lane, int value) {
  // Looks for the opposite value, 1 when clearing and 0 when setting, so that the write changes
  // something.
  const auto steps = collectMatchingSteps(lane, value == 0);
  // The product is cut to an index: 5 matches and a draw of 0.7 give 3.5, so index 3. This needs
  // random() to stay below 1.
  if (!steps.empty()) setIntParamById(lane, unsigned(steps[size_t(float(steps.size()) * random())]), value);
}

void Sequencer::setParamOnSomeSteps(float probability, unsigned lane, int value) {
  // The matches are collected before the first write, and each gets its own draw.
  for (int step : collectMatchingSteps(lane, value == 0))
    if (random() < probability) setIntParamById(lane, unsigned(step), value);
}

int Sequencer::getARandomStep() { return music::roundedStep(activeZone(), random()); }

void Sequencer::swapStepValues(int a, int b, unsigned lane) {
  // Kept because the copy from b overwrites a.
  const ParamValue value = getParamById(lane, unsigned(a));
  copyLane(lane, b, a);
  setStep(lane, b, value);
}

std::pair<int, int> Sequencer::getTwoRandomSeqSteps() {
  const int first = getARandomStep(), second = getARandomStep();
  // An equal second step is drawn again just once, so the pair can still be equal; swapStepValues
  // then leaves that step's value as it was.
  return {first, second == first ? getARandomStep() : second};
}

void Sequencer::swapTwoRandomSteps(std::span<const unsigned> lanes) {
  // One pair serves all the lanes, so the values of a step move together.
  const auto [a, b] = getTwoRandomSeqSteps();
  for (unsigned lane : lanes) swapStepValues(a, b, lane);
}

void Sequencer::moveIndexedFloatValue(unsigned lane, int step, float offset, float min, float max) {
  setStep(lane, step, music::movedValue(getFloatParamById(lane, unsigned(step)), offset, min, max, random()));
}
void Sequencer::randomizeIndexedFloatValue(unsigned lane, int step, float min, float max) {
  setStep(lane, step, min + random() * (max - min));
}
void Sequencer::randomizeIndexedIntValue(unsigned lane, int step, int min, int max) {
  setStep(lane, step, music::randomInRange(random(), min, max));
}
void Sequencer::randomizeIndexedIntValueByRange(unsigned lane, int step, int current, int range, int min, int max) {
  // Two named draws fix their order, which C++ leaves open between function arguments.
  const float direction = random(), distance = random();
  setStep(lane, step,
          music::movedByRange(music::limitIntValue(current, min, max), range, min, max, direction, distance));
}

void Sequencer::randomizeGate(unsigned lane, unsigned step, RandomNumber* generator) {
  // The first draw decides between 0 and a value, and only a sounding step takes a second draw for
  // that value. So the generator advances by one or two: 0.4 gives 0, while 0.7 followed by 0.2
  // gives 0.2.
  const bool sounds = generator->getRandomValue() >= 0.5f;
  setFloatParamById(lane, step, sounds ? generator->getRandomValue() : 0);
}

}  // namespace quarlo_module
