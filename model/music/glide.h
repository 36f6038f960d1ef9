#pragma once
#include <algorithm>
#include <cmath>

#include "model/music/units.h"

namespace music {

// A value that moves to its target at a steady speed, so that it arrives after a number of beats. The speed is worked
// out when it sets off: a change of tempo leaves a glide alone.
class Glide {
 public:
  void place(float position) {
    position_ = finiteOrZero(position);
    setOffAgain();
  }
  void setOffAgain() { underWay_ = false; }

  // Before each block.
  void follow(float target, float beats, double beatsPerFrame) {
    target = finiteOrZero(target);
    if (underWay_ && target == target_ && beats == beats_) return;
    underWay_ = true;
    target_ = target;
    beats_ = beats;
    const double distance = std::abs(target_ - position_);
    step_ = beats >= kLeast && distance > kLeast ? distance * beatsPerFrame / beats : 0;
    if (!(step_ > 0)) position_ = target_, step_ = 0;
  }
  float next() {
    position_ = position_ < target_ ? std::min(position_ + step_, target_) : std::max(position_ - step_, target_);
    return position();
  }
  float position() const { return float(position_); }

 private:
  static constexpr double kLeast = 0.001;        // a shorter time or way is a jump
  double position_ = 0, target_ = 0, step_ = 0;  // a slow step is less than a float's last digit
  float beats_ = 0;
  bool underWay_ = false;
};

}  // namespace music
