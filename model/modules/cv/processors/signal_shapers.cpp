/*
 * Shapes a control signal in two ways. ScaleOffset is a plain multiply and add without memory.
 * SignalProc maps one range onto another, limits the result, and smooths it with a one-pole filter
 * whose last output carries over to the next pass in last_.
 */
#include "model/modules/cv/processors/signal_shapers.h"

#include <cmath>

#include "model/music/units.h"

namespace quarlo_module {

namespace {
// Wrap and fold act once; what is still outside then ends on the bound.
float keptInWindow(float value, float low, float high, int mode) {
  if (mode == SignalProc::kWrap || mode == SignalProc::kFold) {
    // In a window of -1 to 1 a value of 1.5 wraps to -0.5 and folds to 0.5. A value folded at the
    // top may still fold at the bottom: 4 gives -2 and then 0.
    if (value > high) value = mode == SignalProc::kWrap ? value + (low - high) : 2 * high - value;
    if (value < low) value = mode == SignalProc::kWrap ? value + (high - low) : 2 * low - value;
  }
  return music::limitValue(value, low, high);
}
}  // namespace

void ScaleOffset::render(RenderContext* context) {
  if (bypassed()) return bufferOf(context, kCvOut)->zeroBufferData();
  const float* in = cvOf(context, kCvIn);
  float* out = cvOf(context, kCvOut);
  const float scale = floatValue(kScale), offset = floatValue(kOffset);
  for (unsigned i = 0; i < context->controlFrames; ++i) out[i] = in[i] * scale + offset;
}

float SignalProc::slewCoefficient() {
  constexpr double kLog2OfAMillionth = -19.931568569324174;
  if (const float slew = floatValue(kSlew); slew != slew_) {
    slew_ = slew;
    // Multiplied by itself over 1000 * slew frames, the coefficient comes to a millionth: a slew
    // of 1 gives about 0.9863 per frame. A slew of 0 gives 0, which passes the value on
    // unsmoothed.
    coefficient_ = slew > 0 ? float(std::exp2(kLog2OfAMillionth / (1000 * slew))) : 0;
  }
  return coefficient_;
}

void SignalProc::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  if (id == kSlew) show(kSlewCoef, slewCoefficient());
}

void SignalProc::render(RenderContext* context) {
  if (bypassed()) return bufferOf(context, kCvOut)->zeroBufferData();
  const float* in = cvOf(context, kCvIn);
  float* out = cvOf(context, kCvOut);
  const float inMin = floatValue(kInMin), perInSpan = 1 / std::abs(floatValue(kInMax) - inMin);
  const float outMin = floatValue(kOutMin), outSpan = std::abs(floatValue(kOutMax) - outMin);
  const float scale = intValue(kInvert) ? -floatValue(kScale) : floatValue(kScale), offset = floatValue(kOffset);
  const float low = floatValue(kClipLow), high = floatValue(kClipHigh), keep = slewCoefficient();
  const bool rectifies = intValue(kRectify);
  const int clipMode = intValue(kClipMode);
  float last = last_;
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    const float mapped = (in[i] - inMin) * outSpan * perInSpan + outMin;
    const float value = keptInWindow((rectifies ? std::abs(mapped) : mapped) * scale + offset, low, high, clipMode);
    out[i] = last = float(last * keep + value * (1.0 - keep));
  }
  // The filter feeds on its own output, so an infinity or NaN kept here would spoil the passes
  // that follow, even without slew, since infinity times 0 is NaN.
  last_ = std::isfinite(last) ? last : 0;
}

}  // namespace quarlo_module
