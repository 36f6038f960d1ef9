#pragma once
#include <cmath>
#include <cstddef>
#include <numbers>

#include "model/music/units.h"

namespace music {

// A sine by recursion: one multiplication and one subtraction a sample. In double precision: a float can't tell the
// coefficient of a few hertz from 2, with which the recursion is a ramp without end.
class SineOscillator {
 public:
  void setSampleRate(double sampleRate) {
    radiansPerHertz_ = kCycle / sampleRate;
    prepare();
  }
  // The wave goes on from where it is.
  void setFrequency(float frequency) {
    frequency_ = limitValue(frequency, 0, kHighestFrequency);
    prepare();
  }
  float getFrequency() const { return frequency_; }

  void render(float* out, size_t frames) {
    for (size_t i = 0; i < frames; ++i) {
      const double sample = coefficient_ * previous_ - beforePrevious_;
      beforePrevious_ = previous_;
      previous_ = sample;
      out[i] = float(sample);
    }
    phase_ = std::fmod(phase_ + increment_ * double(frames), kCycle);
  }

 private:
  static constexpr double kCycle = 2 * std::numbers::pi;
  static constexpr float kHighestFrequency = 100000;

  void prepare() {
    increment_ = frequency_ * radiansPerHertz_;
    coefficient_ = 2 * std::cos(increment_);
    previous_ = std::sin(phase_ - increment_);
    beforePrevious_ = std::sin(phase_ - 2 * increment_);
  }

  float frequency_ = 220;
  double radiansPerHertz_ = kCycle / music::kDefaultSampleRate, phase_ = 0, increment_ = 0;
  double coefficient_ = 0, previous_ = 0, beforePrevious_ = 0;  // silent until prepared
};

}  // namespace music
