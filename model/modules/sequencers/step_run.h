#pragma once
#include <cmath>

#include "model/modules/sequencers/step_zone.h"

namespace music {

enum StepDirection { kForward, kBackward, kPendulum, kPendulumRepeated, kRandomSteps };

struct StepRules {
  StepZone zone;
  int direction = kForward;
  int autoReset = 0;  // steps, 0 = never
  bool loops = true;

  int restartStep() const { return direction == kBackward ? zone.end : zone.start; }
};

// Which step comes next. `isSkipped(step)` reads the skip lane, `random()` answers 0 up to but not including 1.
struct StepRun {
  int nextStep = 0;
  int runStepCount = 0;  // since the last reset: 1 for the first step, 0 before it
  int nextRunStepCount = 1;
  bool movingBackward = false;
  bool lapped = false;      // the next step begins a new round
  bool allSkipped = false;  // there was nothing to play

  void reset(const StepRules& rules) {
    *this = {.nextStep = rules.restartStep(), .movingBackward = rules.direction == kBackward};
  }

  // Makes the next step current and answers it, or -1 when a one-shot run is over.
  template <class Skips, class Random>
  int advance(const StepRules& rules, Skips&& isSkipped, Random&& random) {
    if (lapped && !rules.loops) {
      lapped = false;
      return -1;
    }
    const int current = nextStep;
    chooseNext(current, rules, isSkipped, random);
    return current;
  }

  template <class Skips, class Random>
  void chooseNext(int current, const StepRules& rules, Skips&& isSkipped, Random&& random) {
    allSkipped = false;
    runStepCount = nextRunStepCount;
    int next = successor(current, rules, isSkipped, random);
    const bool isLast = rules.autoReset > 0 && nextRunStepCount >= rules.autoReset;
    if (isLast || !rules.zone.contains(current)) {
      next = rules.restartStep();
      lapped = true;
    }
    nextRunStepCount = isLast ? 1 : nextRunStepCount + 1;
    nextStep = next;
  }

  template <class Skips>
  int neighbour(const StepZone& zone, bool backward, int step, Skips&& isSkipped) {
    for (int tried = 0; tried < zone.size; ++tried) {
      step = backward ? zone.before(step) : zone.after(step);
      if (!isSkipped(step)) return step;
    }
    allSkipped = true;
    return zone.start;
  }

  template <class Skips>
  static int randomStep(const StepZone& zone, float random, Skips&& isSkipped) {
    int step = zone.at(static_cast<int>(static_cast<float>(zone.count()) * random));
    for (int tried = 0; tried <= zone.size; ++tried, step = zone.after(step)) {
      if (!isSkipped(step)) return step;
    }
    return zone.start;
  }

  // The step played before this one; skips don't count.
  int stepBefore(int step, const StepZone& zone) const {
    if (movingBackward) return step < zone.end ? step + 1 : zone.start;
    return step > zone.start ? step - 1 : zone.end;
  }

 private:
  template <class Skips, class Random>
  int successor(int current, const StepRules& rules, Skips&& isSkipped, Random&& random) {
    const StepZone& zone = rules.zone;
    const auto neighbourOf = [&](bool backward) { return neighbour(zone, backward, current, isSkipped); };
    int next = zone.end;
    switch (rules.direction) {
      case kForward:
        next = neighbourOf(false);
        lapped |= next == zone.start;
        break;
      case kBackward:
        next = neighbourOf(true);
        lapped |= next == zone.end;
        break;
      case kPendulum:  // each end plays once
        next = neighbourOf(movingBackward);
        if (next == current || next == (movingBackward ? zone.start : zone.end)) turn();
        break;
      case kPendulumRepeated:  // each end plays twice
        if (current == (movingBackward ? zone.start : zone.end)) {
          next = current;
          turn();
        } else {
          next = neighbourOf(movingBackward);
        }
        break;
      case kRandomSteps:
        next = randomStep(zone, random(), isSkipped);
        lapped |= next == zone.start;
        break;
    }
    return next;
  }
  void turn() {
    lapped |= movingBackward;
    movingBackward = !movingBackward;
  }
};

// `lengthOf(step)` answers beats, 0 for a skipped step.
template <class Lengths>
double patternLength(const StepRules& rules, int hardSync, Lengths&& lengthOf) {
  if (hardSync > 0) return hardSync;
  double sum = 0;
  rules.zone.forEach([&](int step) { sum += lengthOf(step); });
  switch (rules.direction) {
    case kForward:
    case kBackward:
    case kRandomSteps:
      return sum;
    case kPendulum:
      return 2 * sum - lengthOf(rules.zone.start) - lengthOf(rules.zone.end);
    case kPendulumRepeated:
      return 2 * sum;
    default:
      return 0;
  }
}

struct LocatedStep {
  int step;
  double offset;     // beats since the step began
  bool onStepStart;  // the step plays from its start at the next advance
};

// Walks a run that was just reset to the step that plays at a beat.
template <class Skips, class Random, class Lengths>
LocatedStep locateStep(StepRun& run, StepRules rules, double beat, double patternLength, Skips&& isSkipped,
                       Random&& random, Lengths&& lengthOf) {
  constexpr int kLongestWalk = 4096;  // damaged lengths must not hold up a block
  rules.loops = true;
  LocatedStep located{run.nextStep, patternLength > 0 && beat > 0 ? std::fmod(beat, patternLength) : 0, false};
  if (located.offset > 0) {
    for (int walked = 0; walked < kLongestWalk; ++walked) {
      const auto length = static_cast<float>(lengthOf(run.nextStep));
      if (!(length > 0 && located.offset >= length)) break;
      located.offset -= length;
      run.advance(rules, isSkipped, random);
    }
    located.step = run.advance(rules, isSkipped, random);
  }
  located.onStepStart = beat >= 0 && located.offset < 0.01;
  if (located.onStepStart) {
    run.nextStep = located.step;
    run.runStepCount = 0;
    run.nextRunStepCount = 1;
  }
  return located;
}

}  // namespace music
