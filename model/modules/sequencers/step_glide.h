#pragma once
#include "model/music/gain.h"

namespace music {

// The part of the last value that a slewed control signal keeps in each frame.
inline float slewCoefficient(float slew) { return slew > 0 ? 1 - logPowerParamToRatio(-30 * slew) : 0; }

// A control signal that moves in a straight line from one step's value to the next one's.
class StepGlide {
 public:
  void startStep(float value, float nextValue, double beatsPerStep, double beat) {
    value_ = value;
    aim(nextValue, beatsPerStep);
    lastBeat_ = beat;
  }
  // After an edit in mid-step; `elapsed` is the part of the step that has passed.
  void editStep(float value, float nextValue, double beatsPerStep, double elapsed) {
    value_ = static_cast<float>(value + (nextValue - value) * elapsed);
    aim(nextValue, (1 - elapsed) * beatsPerStep);
  }
  float valueAt(double beat) {
    value_ = static_cast<float>(value_ + perBeat_ * (beat - lastBeat_));
    lastBeat_ = beat;
    return value_;
  }

 private:
  void aim(float target, double beats) { perBeat_ = beats == 0 ? 0 : static_cast<float>((target - value_) / beats); }

  float value_ = 0, perBeat_ = 0;
  double lastBeat_ = 0;
};

}  // namespace music
