#pragma once
#include <algorithm>
#include <cmath>
#include <optional>

namespace music {

// Bends a note towards the next step's pitch over the last part of its gate. Times in beats, wheel values -1 to 1.
class PitchGlide {
 public:
  // `glide` is the part of the gate that bends, 0 for none.
  void startStep(float glide, double gateTime, float interval, float maxBendRange) {
    active_ = false;
    startTime_ = -1;
    if (glide > 0) {
      startTime_ = gateTime - glide * gateTime;
      gateTime_ = gateTime;
      msSinceSent_ = 0;
      bend_ = interval == 0 ? 0 : std::copysign(std::min(std::fabs(interval) / maxBendRange, 1.f), interval);
      active_ = bend_ != 0;
    }
  }

  // The other frames of the step: the wheel value to send now, if any.
  std::optional<float> next(double timeInStep, float msPerFrame) {
    std::optional<float> value;
    const bool isDue = msSinceSent_ >= kMsBetweenValues && active_ && startTime_ >= 0;
    if (isDue && timeInStep >= startTime_ && timeInStep <= gateTime_ && gateTime_ > startTime_) {
      value = static_cast<float>((timeInStep - startTime_) * bend_ / (gateTime_ - startTime_));
      msSinceSent_ = 0;
    }
    msSinceSent_ += msPerFrame;
    return value;
  }

 private:
  static constexpr float kMsBetweenValues = 30;

  double startTime_ = -1, gateTime_ = 0;
  float bend_ = 0, msSinceSent_ = 0;
  bool active_ = false;
};

}  // namespace music
