/*
 * Holds the nodes that shape a graph's signal paths: sharing one result among consumers, closing a
 * loop through a delay, summing to mono and supplying a constant. Most of the state that outlasts
 * a call is in the first two: FanoutNode caches its result until preRender() clears the flag, and
 * FeedbackOutNode keeps past samples in a buffer that FeedbackInNode hands out.
 */
#include "model/nodes/routing_nodes.h"

#include <algorithm>

#include "model/nodes/audio_channels.h"

namespace quarlo_node {

FanoutNode* FanoutNode::newFanoutNode(MemoryManager* mm, NodeGraph* graph, unsigned renderRate, int channels,
                                      Node* input) {
  FanoutNode* node = make(mm);
  node->init(graph);
  node->setRenderRate(renderRate);
  node->setNumChannels(channels);
  node->input_ = input;
  return node;
}

void FanoutNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  // Rate and channel count decide the kind of buffer, so both must be set before setup.
  if (getRenderRate() == kCvRate) {
    mediaBuffer_ = newCvBuffer(context);
  } else {
    mediaBuffer_ = newAudioBuffer(context, getActualNumChannels());
  }
}

MediaBuffer* FanoutNode::render(RenderContext* context, MediaBuffer*) {
  // Later consumers in the block get the same buffer, so they must not write into it. The flag is
  // set only after the pull, hence the input chain may lead back here only through a feedback
  // pair.
  if (rendered_) return fanoutBuffer_;
  fanoutBuffer_ = input_ ? input_->render(context, mediaBuffer_) : nullptr;
  current_ = fanoutBuffer_ ? fanoutBuffer_->getFirstFloatValue() : 0;
  rendered_ = true;
  return fanoutBuffer_;
}

FeedbackOutNode* FeedbackOutNode::newFeedbackOutNode(MemoryManager* mm, NodeGraph* graph, Node* input,
                                                     MediaBuffer* work, MediaBuffer* feedback) {
  FeedbackOutNode* node = make(mm);
  node->init(graph);
  node->input_ = input;
  node->mediaBuffer_ = work;
  node->feedbackBuffer_ = feedback;
  return node;
}

void FeedbackOutNode::reinitializeBuffers(EngineContext* context) {
  Node::reinitializeBuffers(context);
  if (feedbackBuffer_) feedbackBuffer_ = reinitializeBuffer(context, feedbackBuffer_);
}

MediaBuffer* FeedbackOutNode::render(RenderContext* context, MediaBuffer*) {
  MediaBufferAudio* in = renderOptionalAudio(input_, context, mediaBuffer_);
  MediaBufferAudio* line = asAudio(feedbackBuffer_);
  if (!in || !line) return in;
  const unsigned frames = std::min(context->audioFrames, line->getNumActiveElements());
  for (unsigned c = 0; c < line->getNumChannels(); ++c) {
    const std::span<float> samples = line->frames(c);
    // The shift runs first and returns where the kept samples now end, which is where the new ones
    // go. With 8 samples and 3 frames, samples 3 to 7 move to 0 to 4 and the input fills 5 to 7.
    // When frames equals the whole length, nothing is shifted and the copy starts at the front.
    std::copy_n(channelOrLast(*in, c), frames, std::shift_left(samples.begin(), samples.end(), frames));
  }
  return in;
}

// This end of a loop is made first, so that the chain can be built on it; setFeedbackOutNode()
// closes the loop later. Until then render() answers null.
FeedbackInNode* FeedbackInNode::newFeedbackInNode(MemoryManager* mm, NodeGraph* graph) {
  FeedbackInNode* node = make(mm);
  node->init(graph);
  return node;
}

MonoSumNode* MonoSumNode::newMonoSumNode(MemoryManager* mm, NodeGraph* graph, InputNode* input) {
  MonoSumNode* node = make(mm);
  node->init(graph);
  node->input_ = input;
  return node;
}

MediaBuffer* MonoSumNode::render(RenderContext* context, MediaBuffer* offer) {
  const MediaBufferAudio* in = renderOptionalAudio(input_, context, offer);
  float* out = getBufferData(offer);
  if (!in || !out) return offer;
  const float *left = channelOrLast(*in, 0), *right = channelOrLast(*in, 1);
  // The input was offered the same buffer, so left may be `out`; both samples at i are read before
  // that place is written.
  for (unsigned i = 0; i < context->audioFrames; ++i) out[i] = 0.5f * (left[i] + right[i]);
  return offer;
}

ConstNode* ConstNode::newConstNode(MemoryManager* mm, NodeGraph* graph, unsigned renderRate) {
  ConstNode* node = make(mm);
  node->init(graph);
  node->setRenderRate(renderRate);
  return node;
}

MediaBuffer* ConstNode::render(RenderContext* context, MediaBuffer* offer) {
  // The number of samples follows the render rate set at creation; an offer without data is passed
  // back untouched.
  if (float* out = getBufferData(offer)) std::fill_n(out, getNumSamplesToProcess(context), value_);
  return offer;
}

}  // namespace quarlo_node
