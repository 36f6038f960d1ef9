/*
 * Connects a gliding delay to the node graph, for audio blocks and for control signals. The node
 * owns the memory and the GlidingDelay works on it, so the buffer's channels and length are handed
 * over at each reset and render. A new buffer is cleared and followed by a reset before it is
 * used. The input may render straight into the offered buffer, so source and destination can be
 * the same memory.
 */
#include "model/nodes/audio_delay_node.h"

#include <algorithm>
#include <cmath>

namespace quarlo_node {

AudioDelayNode* AudioDelayNode::newAudioDelayNode(MemoryManager* mm, NodeGraph* graph, Node* input) {
  AudioDelayNode* node = make(mm);
  node->init(graph);
  node->input_ = input;
  return node;
}

void AudioDelayNode::setupDelayBuffer(const EngineContext* context, unsigned channels, float seconds) {
  // Rounded up, so that a part of a frame still gets a whole one: 0.5 seconds at 0.02 ms per frame
  // makes 25000 frames.
  const auto frames = unsigned(std::ceil(float(seconds * 1000.0 / context->msPerAudioFrame)));
  delayBuffer_ = MediaBufferAudio::newBuffer(mm(), frames, channels);
  delayBuffer_->zeroBufferData();  // so that its pages are there before it renders
  reset();
}

void AudioDelayNode::reset() {
  float* line[kMaxChannels];
  MediaBufferAudio* audio = asAudio(delayBuffer_);
  // A buffer that is not audio counts as one channel of control values, and without a buffer there
  // are none to reset.
  const unsigned channels = audio ? audio->getNumChannels() : delayBuffer_ ? 1 : 0;
  for (unsigned c = 0; c < channels; ++c) line[c] = getBufferData(delayBuffer_, c);
  delay_.reset({line, channels}, getDelayBufferLength());
}

void AudioDelayNode::setLengthInSamples(unsigned frames) {
  // Without a buffer `most` is 0 and the length is taken as it is, because there is nothing to
  // measure it against.
  if (const unsigned most = getDelayBufferLength(); most && frames > most) {
    warn("AudioDelayNode.setLenInSamp: %d value longer than buffer! (truncating)\n", int(frames));
    frames = most;
  }
  delay_.setLength(frames);
}

MediaBuffer* AudioDelayNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio *in = renderOptionalAudio(input_, context, offer), *out = asAudio(offer),
                   *line = asAudio(delayBuffer_);
  if (!in || !out) return offer;
  const unsigned frames = context->audioFrames;
  const unsigned through = std::min(in->getNumChannels(), out->getNumChannels());
  // Only channels that input, output and delay buffer all have are delayed. With stereo on both
  // sides and a mono buffer, `through` is 2 and `channels` is 1: the first is delayed and the
  // second copied dry.
  const unsigned channels = line ? std::min(through, line->getNumChannels()) : 0;
  const float* ins[kMaxChannels];
  float *outs[kMaxChannels], *lines[kMaxChannels];
  for (unsigned c = 0; c < through; ++c) {
    ins[c] = in->channel(c);
    outs[c] = out->channel(c);
    if (c < channels) {
      lines[c] = line->channel(c);
    } else if (ins[c] != outs[c]) {
      std::copy_n(ins[c], frames, outs[c]);
    }
  }
  if (channels) delay_.render({ins, channels}, {outs, channels}, {lines, channels}, getDelayBufferLength(), frames);
  return offer;
}

MediaBuffer* AudioDelayNode::renderCv(RenderContext* context, MediaBuffer* offer) {
  const float* in = renderOptionalCv(input_, context, offer);
  if (!in || !offer) return offer;
  // Control signals advance by control frames, not audio frames, and use only the buffer's first
  // channel.
  if (delayBuffer_) {
    delay_.renderCv(in, offer->cv(), getBufferData(delayBuffer_), getDelayBufferLength(), context->controlFrames);
  } else if (in != offer->cv()) {
    std::copy_n(in, context->controlFrames, offer->cv());
  }
  return offer;
}

}  // namespace quarlo_node
