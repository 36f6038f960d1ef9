#pragma once
#include <algorithm>

#include "model/media/render_context.h"

// Between audio buffers whose channels differ in number: a mono source feeds both sides, and no channel is left as it
// was, for an output that isn't written repeats its last block.
namespace quarlo_node {

inline const float* channelOrLast(const quarlo_model::MediaBufferAudio& audio, unsigned channel) {
  return audio.channel(std::min(channel, audio.getNumChannels() - 1));
}

inline void spreadAudio(const quarlo_model::MediaBufferAudio& in, quarlo_model::MediaBufferAudio& out, unsigned frames,
                        unsigned first = 0) {
  for (unsigned c = 0; c < out.getNumChannels(); ++c) {
    const float* from = channelOrLast(in, c);
    if (from != out.channel(c)) std::copy_n(from + first, frames, out.channel(c) + first);
  }
}

// For a node's own buffers, which are as long as a whole pass.
inline void silenceAudio(quarlo_model::MediaBufferAudio& audio, unsigned frames) {
  for (unsigned c = 0; c < audio.getNumChannels(); ++c) std::fill_n(audio.channel(c), frames, 0.f);
}

// Calls `run(controlFrame, firstAudioFrame, audioFrames)` until each audio frame of the block has had its turn. A
// host's blocks need not be whole control frames: the last run takes what is left.
template <class Run>
void forEachControlFrame(const quarlo_model::RenderContext& context, Run run) {
  const unsigned frames = context.audioFrames, runs = std::max(context.controlFrames, frames ? 1u : 0u);
  for (unsigned i = 0; i < runs; ++i) {
    const unsigned first = std::min(i * context.controlRate, frames);
    run(i, first, i + 1 < runs ? std::min(context.controlRate, frames - first) : frames - first);
  }
}

}  // namespace quarlo_node
