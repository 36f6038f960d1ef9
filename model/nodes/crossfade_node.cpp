/*
 * Mixes its inputs into one output, using the node's own media buffer as scratch space. The output
 * is cleared first and each input is then added to it, so without inputs or scratch space the
 * result is silence.
 */
#include "model/nodes/crossfade_node.h"

#include <algorithm>

#include "platform/vector.h"

namespace quarlo_node {

CrossfadeNode* CrossfadeNode::newCrossfadeNode(MemoryManager* mm, NodeGraph* graph, Node* first, Node* second) {
  CrossfadeNode* node = make(mm);
  node->init(graph);
  if (first) node->addInput(first);
  if (second) node->addInput(second);
  return node;
}

float* CrossfadeNode::renderFloat(RenderContext* context, float* out, unsigned count) {
  std::fill_n(out, count, 0.f);
  float* scratch = getBufferData(mediaBuffer_);
  for (Node* input : inputs_) {
    // An input must not render into `out`, where it would overwrite the sum so far.
    if (input && scratch) platform::add(out, input->renderFloat(context, scratch, count), count);
  }
  return out;
}

MediaBuffer* CrossfadeNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio* out = asAudio(offer);
  if (!out) return offer;
  for (unsigned c = 0; c < out->getNumChannels(); ++c) std::fill_n(out->channel(c), context->audioFrames, 0.f);
  for (size_t i = 0; mediaBuffer_ && i < inputs_.size(); ++i) {
    MediaBufferAudio* in = renderOptionalAudio(inputs_[i], context, mediaBuffer_);
    for (unsigned c = 0; in && c < std::min(in->getNumChannels(), out->getNumChannels()); ++c) {
      // With crossfade_ at 0.25 the first input is added at 0.75 and each later one at 0.25. Only
      // channels that both sides have are mixed, so a mono input reaches just the first output
      // channel.
      platform::addScaled(out->channel(c), in->channel(c), i == 0 ? 1 - crossfade_ : crossfade_, context->audioFrames);
    }
  }
  return offer;
}

}  // namespace quarlo_node
