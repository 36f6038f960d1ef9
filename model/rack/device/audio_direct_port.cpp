/*
 * Carries samples between a device's channels and the port's buffers. Before the pass an output
 * copies the device's samples into its own buffer; after it a connected input adds its mix to the
 * device's. The endpoints must be set before the pass.
 */
#include "model/rack/device/audio_direct_port.h"

#include <algorithm>

#include "platform/vector.h"

namespace quarlo_model {

void AudioDirectPort::preRender(RenderContext* context) {
  Port::preRender(context);
  if (isInput()) return;
  const auto& buffer = as<const MediaBufferAudio>(*getOwnBuffer());
  for (unsigned c = 0; c < buffer.getNumChannels(); ++c) {
    const std::span<float> to = buffer.frames(c);
    const AudioEndpoint* from = endpoints_[c];
    const size_t count = from && from->samples ? std::min<size_t>(from->frames, to.size()) : 0;
    if (count && from->frames != context->audioFrames)
      panic("AudioDirectPort, audio sample count mismatch! %u vs. %u\n", context->audioFrames, from->frames);
    // Whatever the device does not fill becomes silence, so samples of an earlier pass are not
    // heard again.
    std::fill(count ? std::copy_n(from->samples, count, to.begin()) : to.begin(), to.end(), 0.f);
  }
}

void AudioDirectPort::postRender(RenderContext* context) {
  if (isInput() && isConnected()) {
    const auto& buffer = as<const MediaBufferAudio>(*getMediaBuffer(context));
    for (unsigned c = 0; c < buffer.getNumChannels(); ++c) {
      const AudioEndpoint* to = endpoints_[c];
      // Adding, not copying, lets several ports share one channel.
      if (to && to->samples)
        platform::add(to->samples, buffer.channel(c), std::min(to->frames, buffer.getNumActiveElements()));
    }
  }
  Port::postRender(context);
}

}  // namespace quarlo_model
