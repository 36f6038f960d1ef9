/*
 * Converts between audio rate and control rate. One node pulls audio and keeps one sample in every
 * controlRate, the other pulls control values and repeats each over its stretch of audio. Both
 * pull into a scratch buffer that offlineSetup() makes and reinitializeBuffers() replaces, so
 * setup has to come before the first render.
 */
#include "model/nodes/rate_nodes.h"

#include <algorithm>

#include "model/nodes/audio_channels.h"

namespace quarlo_node {

AudioToCvNode* AudioToCvNode::newAudioToCvNode(MemoryManager* mm, NodeGraph* graph, Node* input) {
  AudioToCvNode* node = make(mm);
  node->init(graph);
  node->input_ = input;
  return node;
}

void AudioToCvNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  reinitializeBuffers(context);
}

void AudioToCvNode::reinitializeBuffers(EngineContext* context) {
  Node::reinitializeBuffers(context);
  scratch_ = newAudioBuffer(context, 1);
}

float* AudioToCvNode::renderFloat(RenderContext* context, float* out, unsigned count) {
  if (!input_ || !scratch_) return out;
  const float* in = input_->renderFloat(context, scratch_->channel(0), context->audioFrames);
  // With a controlRate of 32, out[0] to out[2] take in[0], in[32] and in[64]. `count` is in
  // control frames, so (count - 1) * controlRate must stay below audioFrames. `in` need not be the
  // scratch buffer, as the input may answer with samples of its own.
  for (unsigned i = 0; i < count; ++i) out[i] = in[i * context->controlRate];
  return out;
}

MediaBuffer* AudioToCvNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio* in = renderOptionalAudio(input_, context, scratch_);
  MediaBufferAudio* audio = asAudio(offer);
  // An offer that is not audio counts as one channel of control values. Without input or offer the
  // count is 0 and nothing is written.
  const unsigned channels = !in || !offer ? 0 : std::min(in->getNumChannels(), audio ? audio->getNumChannels() : 1);
  for (unsigned c = 0; c < channels; ++c) {
    const float* samples = in->channel(c);
    float* out = audio ? audio->channel(c) : offer->cv();
    for (unsigned i = 0; i < context->controlFrames; ++i) out[i] = samples[i * context->controlRate];
  }
  return offer;
}

CvToAudioNode* CvToAudioNode::newCvToAudioNode(MemoryManager* mm, NodeGraph* graph, Node* cvInput,
                                               MediaBufferAudio* output) {
  CvToAudioNode* node = make(mm);
  node->init(graph);
  node->input_ = cvInput;
  node->mediaBuffer_ = output;
  return node;
}

void CvToAudioNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  scratch_ = newCvBuffer(context);
}

void CvToAudioNode::reinitializeBuffers(EngineContext* context) {
  Node::reinitializeBuffers(context);
  scratch_ = newCvBuffer(context);
}

// Ignores the offer: the result is in the buffer given at creation, which stays as it was if there
// is no input or no audio buffer.
MediaBuffer* CvToAudioNode::render(RenderContext* context, MediaBuffer*) {
  const float* cv = renderOptionalCv(input_, context, scratch_);
  MediaBufferAudio* audio = asAudio(mediaBuffer_);
  if (!cv || !audio) return mediaBuffer_;
  forEachControlFrame(*context, [&](unsigned i, unsigned first, unsigned frames) {
    // With no control frame in the block, cv[i] is not valid to read, and the value of an earlier
    // block carries on.
    if (context->controlFrames) held_ = cv[i];
    std::fill_n(audio->channel(0) + first, frames, held_);
  });
  return mediaBuffer_;
}

}  // namespace quarlo_node
