/*
 * Multiplies an audio input by a gain made from a control signal, an amount and a fader setting.
 * The input is offered the caller's buffer and the control signal gets scratch_, which both setup
 * methods make anew and which render relies on.
 */
#include "model/nodes/vca_node.h"

#include <algorithm>

#include "model/music/gain.h"
#include "model/music/units.h"
#include "model/nodes/audio_channels.h"
#include "platform/vector.h"

namespace quarlo_node {

VcaNode* VcaNode::newVcaNode(MemoryManager* mm, NodeGraph* graph, Node* audioInput, Node* cvLevel) {
  VcaNode* node = make(mm);
  node->init(graph);
  node->audioInput_ = audioInput;
  node->cvLevel_ = cvLevel;
  return node;
}

void VcaNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  scratch_ = newCvBuffer(context);
}

void VcaNode::reinitializeBuffers(EngineContext* context) {
  Node::reinitializeBuffers(context);
  scratch_ = newCvBuffer(context);
}

void VcaNode::setVolumeInMM(float mm) {
  volume_ = mm;
  volumeRatio_ = music::faderMMToRatio(mm);
}

MediaBuffer* VcaNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio* in = renderOptionalAudio(audioInput_, context, offer);
  const float* cv = renderOptionalCv(cvLevel_, context, scratch_);
  MediaBufferAudio* out = asAudio(offer);
  if (!in || !out || !cv) return offer;
  forEachControlFrame(*context, [&](unsigned i, unsigned first, unsigned frames) {
    // Without control frames cv has no value for this block, so the last gain stays. A product
    // that isn't finite becomes 0 and so can't spoil the audio.
    if (context->controlFrames) gain_ = music::finiteOrZero(float(double(cv[i] * cvAmount_) * volumeRatio_));
    for (unsigned c = 0; c < std::min(in->getNumChannels(), out->getNumChannels()); ++c) {
      platform::scale(out->channel(c) + first, in->channel(c) + first, gain_, frames);
    }
  });
  return offer;
}

}  // namespace quarlo_node
