#include "model/nodes/envelope_node.h"

namespace quarlo_node {

EnvelopeNode* EnvelopeNode::newEnvelopeNode(MemoryManager* mm, NodeGraph* graph, MediaBuffer* buffer,
                                            unsigned renderRate) {
  EnvelopeNode* node = make(mm);
  node->init(graph);
  node->setRenderRate(renderRate);
  node->mediaBuffer_ = buffer;
  return node;
}

void EnvelopeNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  const auto ms = float(context->msPerControlFrame);
  envelope_.setMsPerFrame(getRenderRate() == kAudioRate ? ms / float(context->controlRate) : ms);
}

void EnvelopeNode::reinitializeBuffers(EngineContext* context) {
  Node::reinitializeBuffers(context);
  offlineSetup(context);
}

void EnvelopeNode::tellVoice() {
  if (envelope_.takeEnded() && voice_) voice_->ampEnvelopeDone(this);
}

void EnvelopeNode::moveToStage(unsigned stage) {
  envelope_.moveToStage(stage);
  tellVoice();
}

MediaBuffer* EnvelopeNode::render(RenderContext* context, MediaBuffer*) {
  MediaBufferAudio* gate = renderOptionalAudio(gateInput_, context, nullptr);
  float* out = getLocalBuffer();
  if (!out) return mediaBuffer_;
  const unsigned frames = getNumSamplesToProcess(context);
  if (gate) {
    const float* open = gate->channel(0);
    for (unsigned i = 0; i < frames; ++i) {
      envelope_.followGate(open[i]);
      out[i] = envelope_.next();
    }
  } else {
    for (unsigned i = 0; i < frames; ++i) out[i] = envelope_.next();
  }
  tellVoice();
  return mediaBuffer_;
}

}  // namespace quarlo_node
