#pragma once
#include <algorithm>
#include <cmath>
#include <cstddef>

namespace music {

// A resonant ladder of four poles with a soft clipper in its last stage, for two channels at once.
class Ladder {
 public:
  enum Output : unsigned { kLowPass = 1, kHighPass = 2, kBandPass = 3 };

  struct Tuning {
    static Tuning of(float hertz, float resonance, float sampleRate) {
      const float f = 2 * std::min(hertz, float(sampleRate * 0.45)) / sampleRate, q = 1 - f;
      const float p = f + 0.8f * f * q;
      return {p, 2 * p - 1, resonance * (1 + 0.5f * q * (1 - q + 5.6f * q * q))};
    }
    float p = 0, k = 0, feedback = 0;
  };

  // `in` may be `out`, and both sides may be the same channel.
  struct Channels {
    const float *leftIn, *rightIn;
    float *leftOut, *rightOut;
  };

  template <Output kOutput>
  void render(const Channels& channels, size_t first, size_t end, Tuning tuning) {
    const float p = tuning.p, k = tuning.k, p2 = p * p, p3 = p2 * p, p4 = p2 * p2;
    auto [b0, b1, b2, b3, b4] = state_;
    for (size_t i = first; i < end; ++i) {
      // A stage gives p times its input, plus c, which comes from the frame before. The next frame waits for the last
      // stage, and that wait is what the filter costs: so the last one is worked out without waiting for the others.
      const Sides c1 = b0 * p - b1 * k, c2 = b1 * p - b2 * k, c3 = b2 * p - b3 * k, c4 = b3 * p - b4 * k;
      const Sides u = Sides{channels.leftIn[i], channels.rightIn[i]} - b4 * tuning.feedback;
      b4 = clip(u * p4 + ((c1 * p3 + c2 * p2) + c3 * p + c4));
      b0 = u;
      b1 = u * p + c1;
      b2 = b1 * p + c2;
      b3 = b2 * p + c3;
      const Sides band = 3 * (b3 - b4);
      const Sides out = kOutput == kLowPass ? b4 : kOutput == kBandPass ? band : (u - b4) - band;
      channels.leftOut[i] = out[0];
      channels.rightOut[i] = out[1];
    }
    state_ = State{b0, b1, b2, b3, b4};
  }

  void reset() { state_ = State(); }
  // After a block: an input that was no number must not stay in the filter for good.
  void recover() {
    const Sides sum = state_.b0 + state_.b1 + state_.b2 + state_.b3 + state_.b4;
    if (!std::isfinite(sum[0] + sum[1])) reset();
  }

 private:
  using Sides = float __attribute__((vector_size(16)));  // one register; the last two lanes stay 0

  // The first terms of a sine. Beyond its top the curve would turn and grow without end.
  static Sides clip(Sides y) {
    constexpr Sides kTop = {1.4142135f, 1.4142135f, 1.4142135f, 1.4142135f};
    y = y > -kTop ? y : -kTop;
    y = y < kTop ? y : kTop;
    return y - (y * y) * (y * 0.166667f);
  }

  struct State {
    Sides b0, b1, b2, b3, b4;  // the last input, with its feedback, and what the stages made of it
  } state_ = {};
};

// A setting that halves its distance to the target with each step.
struct HalvingGlide {
  float step(float target) {
    return value = std::fabs(value - target) < 0.0001f ? target : target + (value - target) * 0.5f;
  }
  float value;
};

}  // namespace music
