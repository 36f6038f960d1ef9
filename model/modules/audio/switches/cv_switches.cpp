/*
 * Routes control signals frame by frame, from several inputs to one output or from one input to
 * several outputs, with the port number for each frame taken from Choices.
 */
#include "model/modules/audio/switches/cv_switches.h"

namespace quarlo_module {

void CvSwitch2::render(RenderContext* context) {
  const float* in[kMostPorts];
  for (unsigned i = 0, count = size(); i < count; ++i) in[i] = switchedBuffer(context, kInputs, i)->cv();
  float* out = switchedBuffer(context, kOutput)->cv();
  // Under Bypass next() is not called, so the clock is not read and Switch Value stays as it is.
  const bool switches = !bypassed();
  Choices choices(*this, context);
  for (unsigned frame = 0; frame < context->controlFrames; ++frame)
    out[frame] = in[switches ? choices.next() : 0][frame];
}

void CvSwitchOut::render(RenderContext* context) {
  const float* in = switchedBuffer(context, kInput)->cv();
  float* out[kMostPorts];
  for (unsigned i = 0, count = size(); i < count; ++i) {
    out[i] = switchedBuffer(context, kOutputs, i)->cv();
    // The loop below writes one output per frame, so the rest must be cleared first.
    std::fill_n(out[i], context->controlFrames, 0.f);
  }
  const bool switches = !bypassed();
  Choices choices(*this, context);
  for (unsigned frame = 0; frame < context->controlFrames; ++frame)
    out[switches ? choices.next() : 0][frame] = in[frame];
}

}  // namespace quarlo_module
