#include "model/modules/audio/effects/audio_feedback.h"

#include "model/music/gain.h"
#include "model/music/smoothed_gain.h"
#include "model/nodes/audio_channels.h"

namespace quarlo_module {
namespace {

// The curve doesn't reach the limit: the step between them is part of its sound. What is no number would go round the
// loop for good, and becomes the lower limit.
float clipFeedback(float y) {
  constexpr float kLimit = 0.6667f;
  return y > kLimit ? kLimit : y >= -kLimit ? y - 0.3333f * y * y * y : -kLimit;
}

}  // namespace

void AudioFeedback::render(RenderContext* context) {
  const MediaBufferAudio &in = *audioOf(context, kAudioIn), &back = *audioOf(context, kFeedbackIn);
  MediaBufferAudio& out = *audioOf(context, kAudioOut);
  if (bypassed()) return quarlo_node::spreadAudio(in, out, context->audioFrames);

  const auto gainFor = [](float dB, bool muted) { return muted || dB <= kSilence ? 0 : music::logParamToRatio(dB); };
  const float inputTarget = gainFor(limitedValue(kInputLevel), intValue(kInputMute));
  const float outputTarget = gainFor(limitedValue(kOutputLevel), intValue(kOutputMute));
  const float feedback = intValue(kFeedbackMute) ? 0 : ratioOfPercent(limitedValue(kFeedbackLevel));
  const float inputStart = inputGain_, outputStart = outputGain_;
  for (unsigned c = 0; c < out.getNumChannels(); ++c) {
    const float *dry = quarlo_node::channelOrLast(in, c), *returned = quarlo_node::channelOrLast(back, c);
    float inputGain = inputStart, outputGain = outputStart;
    for (unsigned i = 0; i < context->audioFrames; ++i) {
      inputGain = music::kSmoothRamp.step(inputGain, inputTarget);
      outputGain = music::kSmoothRamp.step(outputGain, outputTarget);
      out.channel(c)[i] = clipFeedback((returned[i] * feedback + dry[i] * inputGain) * outputGain);
    }
    inputGain_ = inputGain;
    outputGain_ = outputGain;
  }
}

}  // namespace quarlo_module
