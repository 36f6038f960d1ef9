/*
 * Pulls the sources in turn and adds what they answer to a zeroed output. They are all offered the
 * same scratch buffer, mediaBuffer_, so each answer is added before the next pull may overwrite
 * it. offlineSetup() has to run first, since it makes that buffer.
 */
#include "model/nodes/mixer_node.h"

#include <algorithm>

#include "platform/vector.h"

namespace quarlo_node {

MixerNode* MixerNode::newMixerNode(MemoryManager* mm, NodeGraph* graph, unsigned renderRate, int channels, Node* first,
                                   Node* second) {
  MixerNode* node = make(mm);
  node->init(graph);
  node->setRenderRate(renderRate);
  node->setNumChannels(channels);
  if (first) node->addInput(first);
  if (second) node->addInput(second);
  return node;
}

void MixerNode::addInput(Node* input) {
  if (numInputs_ >= kMaxInputs) return panic("MixerNode.addInput, max supported inputs reached!\n");
  inputs_[numInputs_++] = input;
}

// A slot past the last used one raises the count and leaves empty slots between: slot 5 of an
// empty mixer makes it 6. The loops therefore test each input for null.
void MixerNode::setInput(unsigned slot, Node* input) {
  if (slot >= kMaxInputs) return;
  inputs_[slot] = input;
  numInputs_ = std::max(numInputs_, slot + 1);
}

void MixerNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  reinitializeBuffers(context);
}

void MixerNode::reinitializeBuffers(EngineContext* context) {
  if (getRenderRate() == kCvRate) {
    mediaBuffer_ = newCvBuffer(context);
  } else {
    mediaBuffer_ = newAudioBuffer(context, getActualNumChannels());
  }
}

float* MixerNode::renderFloat(RenderContext* context, float* out, unsigned count) {
  std::fill_n(out, count, 0.f);
  float* scratch = getBufferData(mediaBuffer_);
  for (Node* input : inputs_) {
    // The source may answer with an array of its own, so the answer is added, not the scratch.
    if (input && scratch) platform::add(out, input->renderFloat(context, scratch, count), count);
  }
  return out;
}

MediaBuffer* MixerNode::render(RenderContext* context, MediaBuffer* offer) {
  if (!mediaBuffer_) {
    error("MixerNode no media buffer!!\n");
    return offer;
  }
  MediaBufferAudio* out = asAudio(offer);
  if (!out) return getRenderRate() == kCvRate ? renderCv(context, offer) : offer;
  for (unsigned c = 0; c < out->getNumChannels(); ++c) std::fill_n(out->channel(c), context->audioFrames, 0.f);
  for (unsigned i = 0; i < numInputs_; ++i) {
    // A source at level 0 is pulled too, which keeps its state moving with the others. An answer
    // that is not audio adds nothing.
    MediaBufferAudio* in = inputs_[i] ? asAudio(inputs_[i]->render(context, mediaBuffer_)) : nullptr;
    // A source with fewer channels than the output is missing from the remaining ones.
    for (unsigned c = 0; in && c < std::min(in->getNumChannels(), out->getNumChannels()); ++c) {
      platform::addScaled(out->channel(c), in->channel(c), levels_[i], context->audioFrames);
    }
  }
  return offer;
}

MediaBuffer* MixerNode::renderCv(RenderContext* context, MediaBuffer* offer) {
  if (!offer) return nullptr;
  offer->zeroBufferData();
  for (unsigned i = 0; i < numInputs_; ++i) {
    const float* in = inputs_[i] ? renderOptionalCv(inputs_[i], context, mediaBuffer_) : nullptr;
    if (in) platform::addScaled(offer->cv(), in, levels_[i], context->controlFrames);
  }
  return offer;
}

bool MixerNode::outputIsNonZero() const {
  // Looks at the slots and levels only and does not ask the sources.
  for (unsigned i = 0; i < numInputs_; ++i) {
    if (inputs_[i] && (levels_[i] < 0 || levels_[i] > 0)) return true;
  }
  return false;
}

}  // namespace quarlo_node
