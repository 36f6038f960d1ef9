/*
 * Passes the chosen stereo input to the output, with a linear crossfade when the choice changes.
 * The choice is taken once per control frame, while the fade moves on with each audio frame and
 * can run across several blocks.
 */
#include "model/modules/audio/switches/audio_switch.h"

#include "model/nodes/audio_channels.h"

namespace quarlo_module {

using namespace quarlo_node;

void AudioSwitch::fade(const MediaBufferAudio& from, const MediaBufferAudio& to, MediaBufferAudio& out, unsigned first,
                       unsigned frames, float step) {
  const float start = position_;
  for (unsigned c = 0; c < out.getNumChannels(); ++c) {
    const float *leaving = channelOrLast(from, c), *coming = channelOrLast(to, c);
    // Each channel starts from the same position, so that all of them fade alike.
    float position = start;
    for (unsigned i = first; i < first + frames; ++i) {
      out.channel(c)[i] = float(double(coming[i]) * position + (1.0 - position) * leaving[i]);
      position = std::min(position + step, 1.f);
    }
    position_ = position;
  }
}

void AudioSwitch::render(RenderContext* context) {
  const auto audio = [&](const Ports& ports, unsigned number) {
    return as<MediaBufferAudio>(switchedBuffer(context, ports, number));
  };
  MediaBufferAudio& out = *audio(kOutput, 0);
  if (bypassed()) return spreadAudio(*audio(kInputs, 0), out, context->audioFrames);
  const MediaBufferAudio* in[kMostPorts];
  for (unsigned i = 0, count = size(); i < count; ++i) in[i] = audio(kInputs, i);

  const float fadeMs = limitedValue(kCrossfadeMs);
  // The first block that is played has no fade, as nothing was heard before it. A rate of 0 cuts
  // hard, ends a fade under way and is kept out of the division below.
  const bool fades = std::exchange(hasPlayed_, true) && fadeMs > 0;
  // With 0.02 ms per audio frame and a rate of 30 ms the step is 1/1500: the fade takes 1500
  // frames.
  const float step = fades ? float(std::min(context->msPerAudioFrame / fadeMs, 1.0)) : 1;
  if (!fades) position_ = 1;
  Choices choices(*this, context);
  forEachControlFrame(*context, [&](unsigned, unsigned first, unsigned frames) {
    const unsigned choice = choices.next();
    if (position_ >= 1 && choice != playing_) {
      fadingFrom_ = std::exchange(playing_, choice);
      if (fades) position_ = 0;
    }
    if (position_ < 1) return fade(*in[fadingFrom_], *in[playing_], out, first, frames, step);
    spreadAudio(*in[playing_], out, frames, first);
  });
}

}  // namespace quarlo_module
