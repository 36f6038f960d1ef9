#pragma once
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// Takes the first audio frame of each control frame.
class AudioToCvNode : public Class<AudioToCvNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("na2c"), "AudioToCvNode", "AudioToCvNode"};
  static AudioToCvNode* newAudioToCvNode(MemoryManager*, NodeGraph*, Node* input);
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(input_);
    f.own(scratch_);
  }
  void offlineSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  float* renderFloat(RenderContext*, float* out, unsigned count) override;
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;
  Node* getInput() const { return input_; }
  void setInput(Node* input) { input_ = input; }

 private:
  Ref<Node> input_;
  Ref<MediaBufferAudio> scratch_;
};

// Holds each control value for the audio frames of its control frame.
class CvToAudioNode : public Class<CvToAudioNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("c2an"), "CvToAudioNode", "CvToAudioNode"};
  static CvToAudioNode* newCvToAudioNode(MemoryManager*, NodeGraph*, Node* cvInput, MediaBufferAudio* output);
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(input_);
    f.own(scratch_);
  }
  void offlineSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;
  Node* getCvInput() const { return input_; }
  void setCvInput(Node* input) { input_ = input; }

 private:
  Ref<Node> input_;
  Ref<MediaBuffer> scratch_;
  float held_ = 0;  // also through a block that is too short to have a control frame
};

}  // namespace quarlo_node
