#pragma once
#include "model/media/clock_watcher.h"
#include "model/modules/sequencers/gate_pattern.h"
#include "model/music/units.h"

namespace quarlo_model {

// Opens and closes the gate within a step. All times in beats.
class GateGenerator {
 public:
  // A new step, or one that began a while ago. The value shapes swing and arpeggio patterns.
  void reset(double stepTime, double gateTime, unsigned divide, double gateStepValue, double elapsed = 0);
  void basicReset(double stepTime, double gateTime, unsigned divide, double gateStepValue);  // the timer runs on
  void reset();

  void readClock(double beat);
  float getGateValue() const { return gateTime_ <= 0 || currStepIndex_ % 2 ? 0.f : 1.f; }

  unsigned getCurrStepIndex() const { return currStepIndex_; }
  float getGateTime() const { return static_cast<float>(gateTime_); }
  float getGateStepValue() const { return static_cast<float>(gateStepValue_); }
  float getPrevGateStepValue() const { return static_cast<float>(prevGateStepValue_); }
  void setTempo(float tempo) { tempo_ = tempo; }
  void setGatePattern(const GatePattern& pattern) { pattern_ = pattern; }
  const GatePattern& getGatePattern() const { return pattern_; }

 private:
  double calcTimeForStep() const;

  ClockWatcher gateTimer_;
  unsigned currStepIndex_ = 0, divide_ = 1;
  double gateTime_ = 0, stepTime_ = 0;
  GatePattern pattern_;
  float tempo_ = music::kDefaultTempo;
  double gateStepValue_ = 0, prevGateStepValue_ = 0;
};

}  // namespace quarlo_model
