#pragma once
#include <algorithm>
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

// The step that comes next, and what the choice of the one after it depends on.
struct StepChoice {
  int nextStep = 0;
  int number = 1;  // of that step since the last reset
  bool movingBackward = false;
  bool lapped = false;  // a new round has begun, or the next step begins one
};

// Where a sequence is. A copy comes back to the same place. `isSkipped(step)` reads the skip lane, `random()` answers 0
// up to but not including 1.
struct StepRun : StepChoice {
  enum Phase { kAtStart, kPlaced, kPlaying };

  Phase phase = kAtStart;   // before it plays, the next step is the first that is heard
  int step = 0;             // that plays, or will when it stands
  int repeatsLeft = 0;      // of that step, before the next one comes
  double groove = 0;        // by which the start of the next one is moved
  bool allSkipped = false;  // there was nothing to play

  void reset(const StepRules& rules) {
    *this = {};
    restart(rules);
  }
  // Plays a step next, whatever was chosen.
  void moveTo(int newStep) {
    step = nextStep = newStep;
    repeatsLeft = 0;
    phase = kPlaced;
  }

  bool isOver(const StepRules& rules) const { return lapped && !rules.loops && repeatsLeft <= 0; }

  template <class Skips, class Random>
  void advance(const StepRules& rules, Skips&& isSkipped, Random&& random) {
    chosen_ = *this;
    step = nextStep;
    phase = kPlaying;
    chooseNext(rules, isSkipped, random);
  }

  void repeat() {
    --repeatsLeft;
    phase = kPlaying;
  }

  // The rules have changed: what comes next follows them, as if they had always been so.
  template <class Skips, class Random>
  void chooseAgain(const StepRules& rules, Skips&& isSkipped, Random&& random) {
    if (phase == kPlaying) {
      static_cast<StepChoice&>(*this) = chosen_;
      chooseNext(rules, isSkipped, random);
    } else if (phase == kAtStart || !rules.zone.contains(nextStep)) {
      restart(rules);
    }
  }

  bool isSamePlace(const StepRun& other, const StepRules& rules) const {
    return nextStep == other.nextStep && (rules.autoReset <= 0 || number == other.number) &&
           movingBackward == other.movingBackward && lapped == other.lapped && step == other.step &&
           repeatsLeft == other.repeatsLeft && groove == other.groove;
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
  void restart(const StepRules& rules) {
    step = nextStep = rules.restartStep();
    movingBackward = rules.direction == kBackward;
  }

  template <class Skips, class Random>
  void chooseNext(const StepRules& rules, Skips&& isSkipped, Random&& random) {
    allSkipped = false;
    int next = successor(step, rules, isSkipped, random);
    const bool isLast = rules.autoReset > 0 && number >= rules.autoReset;
    if (isLast || !rules.zone.contains(step)) {
      next = rules.restartStep();
      lapped = true;
    }
    number = isLast ? 1 : number + 1;
    nextStep = next;
  }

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

  StepChoice chosen_;  // as the step that plays was still to come
};

struct LocatedStep {
  int step;
  double length, offset;  // beats, and since the step began
  bool onStepStart;       // the step plays from its start at the next advance
};

// Plays a run that was just reset up to a beat, unheard. `begin(run)` begins the next step and answers its beats.
template <class Begin>
LocatedStep locateStep(StepRun& run, const StepRules& rules, double beat, Begin&& begin) {
  constexpr int kLongestWalk = 4096;  // damaged lengths must not hold up a block
  constexpr double kRounding = 1e-4;  // beats
  StepRun before = run, mark = run;
  double start = 0, markedAt = 0, length = 0;
  bool roundsPassed = false;
  for (int walked = 1, markNext = 1; walked <= kLongestWalk; ++walked) {
    before = run;
    length = begin(run);
    if (!(length > 0) || beat < start + length - kRounding) break;
    start += length;
    if (!rules.loops) run.lapped = false;  // it is somewhere in its only round
    if (roundsPassed) continue;
    if (run.isSamePlace(mark, rules)) {  // it goes round from here on
      start += std::floor((beat - start + kRounding) / (start - markedAt)) * (start - markedAt);
      roundsPassed = true;
    } else if (walked == markNext) {
      mark = run;
      markedAt = start;
      markNext *= 2;
    }
  }
  const double offset = std::clamp(beat - start, 0.0, std::max(length, 0.0));
  const LocatedStep located{run.step, length, offset, beat >= 0 && offset < 0.01};
  if (located.onStepStart || beat < 0) {
    run = before;
    run.step = located.step;
    if (run.phase == StepRun::kPlaying) run.phase = StepRun::kPlaced;
  }
  return located;
}

}  // namespace music
