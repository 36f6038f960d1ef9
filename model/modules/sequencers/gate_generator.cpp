/*
 * Times the on and off segments of a step's gate. reset starts a step or joins it partway, and
 * readClock then moves on as the timer fires, asking calcTimeForStep for each new length. Even
 * segments are on and odd ones off, and the last one holds until the next reset.
 */
#include "model/modules/sequencers/gate_generator.h"

#include <algorithm>

namespace quarlo_model {

void GateGenerator::basicReset(double stepTime, double gateTime, unsigned divide, double gateStepValue) {
  currStepIndex_ = 0;
  stepTime_ = stepTime;
  gateTime_ = gateTime;
  divide_ = divide;
  prevGateStepValue_ = gateStepValue_;
  gateStepValue_ = gateStepValue;
}

void GateGenerator::reset(double stepTime, double gateTime, unsigned divide, double gateStepValue, double elapsed) {
  basicReset(stepTime, gateTime, divide, gateStepValue);
  double length = calcTimeForStep();
  // In the default pattern a step of 1 beat with gate time 0.5 and divide 2 has segments of 0.25,
  // so 0.6 elapsed passes two and leaves 0.1 in the third.
  for (; elapsed >= length && currStepIndex_ + 1 < 2 * divide_; length = calcTimeForStep()) {
    elapsed -= length;
    ++currStepIndex_;
  }
  gateTimer_.locate(0, float(length), float(elapsed), false);
}

void GateGenerator::reset() {
  currStepIndex_ = 0;
  gateStepValue_ = prevGateStepValue_ = 0;
  gateTimer_.resetTimer();
}

void GateGenerator::readClock(double beat) {
  gateTimer_.readClock(beat);
  // A timer of length 0 never fires: a segment without length is passed over.
  while ((gateTimer_.getTimerFired() || gateTimer_.getTimerLength() == 0) && currStepIndex_ + 1 < 2 * divide_) {
    // The bound on the index also ends the loop: past the pattern's end each length is 0, which
    // would keep it going forever.
    ++currStepIndex_;
    gateTimer_.resetTimerNewTime(calcTimeForStep());
  }
}

double GateGenerator::calcTimeForStep() const {
  const unsigned i = currStepIndex_, size = pattern_.firstPatternSize();
  const bool isOff = i % 2;
  const double fraction = pattern_.timeForStep(i, divide_);
  const auto value = static_cast<float>(gateStepValue_);
  // At exactly 1 an arpeggio's off segment would vanish, 2 - 2 * 1 = 0, and its notes would run
  // together.
  const double shape = value == 1.f ? 0.99f : value;
  switch (pattern_.getPatternType()) {
    case kGateDivide:
      return fraction * (isOff ? stepTime_ - gateTime_ : gateTime_);
    case kArpeggiate:
      return fraction * stepTime_ * (isOff ? 2 - 2 * shape : 2 * shape);
  }
  // The last pulse shares its time by the value. A strum plays as fast as the tempo allows and waits before that pulse.
  const bool isFast = pattern_.getPatternType() == kStrum;
  // At tempo 120 a strum's unit is 0.3 beats, so in a step of 1 beat the wait is 0.7.
  const double unit = isFast ? std::min<double>(tempo_ * 0.0025f, stepTime_) : stepTime_;
  const double share = isFast ? value : shape;
  if (i + 2 == size) {
    const double wait = isFast ? static_cast<float>(stepTime_ - unit) : 0;
    return (fraction + wait) * share * unit;
  }
  // The part of the last on segment that the share left out is added here.
  if (i + 1 == size) {
    return (fraction + (1 - share) * static_cast<float>(pattern_.timeForStep(i - 1, divide_))) * unit;
  }
  return fraction * unit;
}

}  // namespace quarlo_model
