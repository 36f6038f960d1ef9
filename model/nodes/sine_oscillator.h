#pragma once
#include <cmath>
#include <cstddef>

namespace music {

// A sine by recursion: one multiplication and one subtraction a sample.
class SineOscillator {
 public:
  void setSampleRate(double sampleRate) {
    radiansPerHertz_ = static_cast<float>(kCycle / sampleRate);
    prepare();
  }
  // The wave goes on from where it is.
  void setFrequency(float frequency) {
    frequency_ = frequency;
    prepare();
  }
  float getFrequency() const { return frequency_; }

  void render(float* out, size_t frames) {
    for (size_t i = 0; i < frames; ++i) {
      const float sample = coefficient_ * previous_ - beforePrevious_;
      beforePrevious_ = previous_;
      previous_ = out[i] = sample;
      phase_ += increment_;
      if (phase_ > kCycle) phase_ -= kCycle;
    }
  }

 private:
  static constexpr float kCycle = 6.28318f;

  void prepare() {
    increment_ = frequency_ * radiansPerHertz_;
    coefficient_ = 2 * std::cos(increment_);
    previous_ = std::sin(phase_ - increment_);
    beforePrevious_ = std::sin(frequency_ * (-2 * radiansPerHertz_) + phase_);
  }

  float radiansPerHertz_ = kCycle / 44100, frequency_ = 220;
  float phase_ = 0, increment_ = 0;
  float coefficient_ = 0, previous_ = 0, beforePrevious_ = 0;  // silent until prepared
};

}  // namespace music
