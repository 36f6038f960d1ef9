#pragma once
#include "model/nodes/lfo_time.h"

namespace music {

enum LfoShape { kLfoSine, kLfoSquare, kLfoSaw, kLfoTriangle, kLfoSampleAndHold };

// -1 to 1. The first half of the shape takes up the pulse width. All but kLfoSampleAndHold.
float lfoShapeAt(int shape, float phase, float pulseWidthDegrees);

struct LfoSettings {
  int shape = kLfoTriangle, unit = kBeats, hardSync = 0;
  float pulseWidth = 50;  // percent
  float frequency = 16;   // or the count of units in a cycle
  float startPhase = 0;
  bool rectify = false, invert = false;

  float pulseWidthDegrees() const;
  bool isClockLocked() const { return unit >= kSixteenths && unit <= kBars; }
};

// One voice of the LFO module: runs free, or stays in phase with the beat. Phases in degrees.
class LfoVoice {
 public:
  void reset(float startPhase) {
    phase_ = startPhase;
    adjustment_ = 0;
  }

  // True when a half cycle ended: the increments of all voices are then to be computed anew.
  bool advance(const LfoSettings& settings, const LfoTime& time, double beat);
  void recalcValueIncrements(const LfoSettings& settings, const LfoTime& time);
  void hardSync(const LfoSettings& settings);  // takes effect with the next frame

  // Of the frame that advance() moved to.
  template <class Random>
  float value(const LfoSettings& settings, Random&& random) {
    if (settings.shape == kLfoSampleAndHold && takesSample(settings)) held_ = 2 * random() - 1;
    const float value = settings.shape == kLfoSampleAndHold
                            ? held_
                            : lfoShapeAt(settings.shape, static_cast<float>(shown_), settings.pulseWidthDegrees());
    const float rectified = settings.rectify ? std::fabs(value) : value;
    return settings.invert ? -rectified : rectified;
  }

  double phase() const { return phase_; }

 private:
  bool takesSample(const LfoSettings& settings) const;

  double phase_ = 0, shown_ = 0, shownBefore_ = 0;
  double increment_ = 0.5;
  double clockPhase_ = 0, adjustment_ = 0;
  float held_ = 0.5f;
};

// Level 1 fills the range, 0 stays in its middle.
inline float scaledLfo(float value, float level, float min, float max) {
  return (value * 0.5f * level + 0.5f) * (max - min) + min;
}

}  // namespace music
