#pragma once
#include "model/nodes/node_graph.h"
#include "model/nodes/ring_delay.h"

namespace quarlo_node {

// A feedback comb of 44100 frames on one channel, at any sample rate. The dry signal is always there.
class SimpleDelayNode : public Class<SimpleDelayNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("sdln"), "SimpleDelayNode", "SimpleDelayNode"};
  static SimpleDelayNode* newSimpleDelayNode(MemoryManager*, NodeGraph*, Node* input);
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(input_);
  }
  void offlineSetup(EngineContext*) override;
  float* renderFloat(RenderContext*, float* out, unsigned count) override;
  float readWriteTap(float sample) { return delay_.readWriteTap(sample, feedback_); }

  // Kept for whoever set them; they change nothing.
  void setWetDryMix(float mix) { mix_ = mix; }
  float getWetDryMix() const { return mix_; }
  void setLengthInMs(float ms) { lengthInMs_ = ms; }
  float getLengthInMs() const { return lengthInMs_; }

  void setFeedback(float feedback) { feedback_ = feedback; }
  float getFeedback() const { return feedback_; }
  Node* getInput() const { return input_; }
  void setInput(Node* input) { input_ = input; }

 private:
  Ref<Node> input_;
  float mix_ = 0.5f, feedback_ = 0.5f, lengthInMs_ = 100;
  music::RingDelay delay_;
};

// One channel through a buffer of one second, with feedback and a mix.
class VarDelayNode : public Class<VarDelayNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("sdln"), "VarDelayNode", "VarDelayNode"};
  static VarDelayNode* newVarDelayNode(MemoryManager*, NodeGraph*, Node* input);
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(input_);
  }
  void offlineSetup(EngineContext*) override;
  float* renderFloat(RenderContext*, float* out, unsigned count) override;
  float readWriteTap(float sample) { return delay_.readWriteTap(sample, feedback_); }

  void setLengthInMs(float ms);  // until the first call the delay is the whole second
  float getLengthInMs() const { return lengthInMs_; }
  void setWetDryMix(float mix) { mix_ = mix; }
  float getWetDryMix() const { return mix_; }
  void setFeedback(float feedback) { feedback_ = feedback; }
  float getFeedback() const { return feedback_; }
  Node* getInput() const { return input_; }
  void setInput(Node* input) { input_ = input; }

 private:
  void placeHead();

  Ref<Node> input_;
  float mix_ = 0.5f, feedback_ = 0.5f, lengthInMs_ = 100;
  bool lengthWasSet_ = false;
  music::RingDelay delay_;
};

}  // namespace quarlo_node
