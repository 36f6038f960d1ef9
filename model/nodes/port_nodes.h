#pragma once
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// One channel of an audio port's buffer.
class AudioInputNode : public Class<AudioInputNode, InputNode> {
 public:
  static constexpr ClassInfo kClass{typeCode("nain"), "AudioInputNode", "AudioInputNode"};
  static AudioInputNode* newAudioInputNode(MemoryManager*, NodeGraph*, unsigned channel);
  float* renderFloat(RenderContext*, float* out, unsigned count) override;
};

// Writes into one channel of an audio port's buffer.
class AudioOutputNode : public Class<AudioOutputNode, OutputNode> {
 public:
  static constexpr ClassInfo kClass{typeCode("naot"), "AudioOutputNode", "AudioOutputNode"};
  static AudioOutputNode* newAudioOutputNode(MemoryManager*, NodeGraph*, MediaBuffer*, Node* source, unsigned channel);
  using OutputNode::render;
  void render(RenderContext*) override;
};

// After render() its buffer holds the control values of the pass.
class CvOutputNode : public Class<CvOutputNode, OutputNode> {
 public:
  static constexpr ClassInfo kClass{typeCode("naot"), "CvOutputNode", "CvOutputNode"};
  static CvOutputNode* newCvOutputNode(MemoryManager*, NodeGraph*, MediaBuffer*, Node* source);
  void setMediaBuffer(MediaBuffer* buffer) override { Node::setMediaBuffer(buffer); }
  MediaBuffer* getMediaBuffer() const override { return mediaBuffer_; }
  void reinitializeBuffers(EngineContext* context) override { Node::reinitializeBuffers(context); }
  using OutputNode::render;
  void render(RenderContext*) override;
};

}  // namespace quarlo_node
