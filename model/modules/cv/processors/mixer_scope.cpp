/*
 * Combines A with B and the result with C, and at intervals writes one chosen point of that path
 * to a parameter for the scope.
 */
#include "model/modules/cv/processors/mixer_scope.h"

namespace quarlo_module {

void MixerScope::render(RenderContext* context) {
  constexpr float kScopeIntervalMs = 100;
  if (bypassed()) return bufferOf(context, kCvOut)->zeroBufferData();
  // One solo overrides the mutes: an input with both switches on is heard, and those without solo
  // are silent.
  const bool anySolo = intValue(kSolo, 0) || intValue(kSolo, 1) || intValue(kSolo, 2);
  struct Input {
    const float* values;
    float level;
    bool heard;
    float scaled(unsigned frame) const { return values[frame] * level; }
    float mixed(unsigned frame) const { return heard ? scaled(frame) : 0; }  // times 0 would leave a NaN
  };
  const auto input = [&](unsigned n, const float* values) {
    return Input{values, floatValue(kLevel, n), anySolo ? intValue(kSolo, n) != 0 : !intValue(kMute, n)};
  };
  const Input a = input(0, cvOf(context, kInA)), b = input(1, cvOf(context, kInB)), c = input(2, cvOf(context, kInC));
  const auto mix = [](int op, float x, float y) { return op == kMultiply ? x * y : x + y; };
  const int opA = intValue(kMixOpA), opB = intValue(kMixOpB);
  float* out = cvOf(context, kCvOut);
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    // A silent input still takes part as 0, so a muted A multiplied by a B of 0.5 gives 0, not
    // 0.5.
    const float ab = mix(opA, a.mixed(i), b.mixed(i));
    out[i] = mix(opB, c.mixed(i), ab);
    if ((scopeTimer_ += float(context->msPerControlFrame)) <= kScopeIntervalMs) continue;
    scopeTimer_ = 0;
    // The three inputs are shown at their level even while muted, and the fourth signal as it
    // comes in.
    const float points[] = {a.scaled(i), b.scaled(i), c.scaled(i), ab, out[i], cvOf(context, kAuxIn)[i]};
    if (const auto point = unsigned(intValue(kScopeInput)); point < std::size(points))
      setFloatParamById(kOutputValue, points[point]);  // also an equal one: the trace goes on
  }
}

}  // namespace quarlo_module
