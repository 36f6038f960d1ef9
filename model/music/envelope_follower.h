#pragma once
#include <cmath>
#include <cstddef>

namespace music {

// The part of the distance that is left after one frame; 0 for a time of 0.
inline float followerCoefficient(float ms, double framesPerSecond) {
  return static_cast<float>(std::exp(-1000 / (ms * framesPerSecond)));
}

// The amplitude of one channel: rises by one time constant and falls by another.
class EnvelopeFollower {
 public:
  // `in` may be `out`.
  void follow(const float* in, float* out, size_t frames, float attack, float release) {
    float y = level_;
    for (size_t i = 0; i < frames; ++i) {
      const float amplitude = std::fabs(in[i]);
      y = (y < amplitude ? attack : release) * (y - amplitude) + amplitude;
      out[i] = y;
    }
    level_ = y;
  }

 private:
  float level_ = 0;
};

}  // namespace music
