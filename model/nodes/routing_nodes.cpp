#include "model/nodes/routing_nodes.h"

#include <algorithm>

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
  if (getRenderRate() == kCvRate) {
    mediaBuffer_ = newCvBuffer(context);
  } else {
    mediaBuffer_ = newAudioBuffer(context, getActualNumChannels());
  }
}

MediaBuffer* FanoutNode::render(RenderContext* context, MediaBuffer*) {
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
  if (!in || !feedbackBuffer_) return feedbackBuffer_;
  feedbackBuffer_->resetCopy();
  feedbackBuffer_->copyFrom(*in, *context, 0);
  return feedbackBuffer_;
}

FeedbackInNode* FeedbackInNode::newFeedbackInNode(MemoryManager* mm, NodeGraph* graph) {
  FeedbackInNode* node = make(mm);
  node->init(graph);
  return node;
}

ConstNode* ConstNode::newConstNode(MemoryManager* mm, NodeGraph* graph, unsigned renderRate) {
  ConstNode* node = make(mm);
  node->init(graph);
  node->setRenderRate(renderRate);
  return node;
}

MediaBuffer* ConstNode::render(RenderContext* context, MediaBuffer* offer) {
  if (float* out = getBufferData(offer)) std::fill_n(out, getNumSamplesToProcess(context), value_);
  return offer;
}

}  // namespace quarlo_node
