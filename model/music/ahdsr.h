#pragma once
#include <cmath>
#include <limits>

#include "model/music/units.h"

namespace music {

// A control envelope from 0 to 1. Attack, hold and decay run whatever the gate does; only the sustain looks at it.
class Ahdsr {
 public:
  enum Stage : int { kIdle, kAttack, kHold, kDecay, kSustain, kRelease };
  struct Settings {
    float attack, hold, decay, release;  // seconds; each is read when its stage begins
    float sustain;
    float attackExp, decayExp, releaseExp;
    double secondsPerFrame;
  };
  // From 0.1 at -1, through a straight line at 0, to 9 at 1.
  static float calcCurveExponent(float amount) {
    return float((amount >= 0 ? 8.0 : 0.9) * limitValue(amount, -1, 1) + 1);
  }

  void trigger() {
    stage_ = kAttack;
    position_ = 0;
    triggered_ = true;
  }

  void run(const Settings& settings, bool gate) {  // one frame
    if (triggered_) moveToStage(kAttack, settings);
    if (stage_ == kSustain) {
      if (!gate) moveToStage(kRelease, settings);
    } else if ((position_ += step_) > 1) {
      moveToStage(stage_ == kRelease ? kIdle : Stage(stage_ + 1), settings);
    }
  }

  float value(const Settings& s) const {
    switch (stage_) {
      case kAttack:
        return std::pow(position(), s.attackExp);
      case kHold:
        return 1;
      case kDecay:
        return std::pow(1 - position(), s.decayExp) * (1 - s.sustain) + s.sustain;
      case kSustain:
        return s.sustain;
      case kRelease:
        return std::pow(1 - position(), s.releaseExp) * s.sustain;
      case kIdle:
        break;
    }
    return 0;
  }
  Stage stage() const { return stage_; }
  float position() const { return float(position_); }  // within the stage, 0 to 1

 private:
  void moveToStage(Stage stage, const Settings& s) {
    constexpr double kForever = std::numeric_limits<double>::infinity();
    const double seconds[] = {kForever, s.attack, s.hold, s.decay, kForever, s.release};
    stage_ = stage;
    position_ = 0;
    step_ = seconds[stage] > 0 ? s.secondsPerFrame / seconds[stage] : kForever;
    triggered_ = false;
  }

  Stage stage_ = kIdle;
  double position_ = 0, step_ = 0;  // in floats a stage of minutes would end early
  bool triggered_ = false;
};

}  // namespace music
