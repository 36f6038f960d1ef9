#pragma once
#include "model/nodes/gliding_delay.h"
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// Delays audio, or one control signal, by a length that can change while it plays (see GlidingDelay). Without a delay
// buffer the input passes unchanged.
class AudioDelayNode : public Class<AudioDelayNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("sdln"), "AudioDelayNode", "AudioDelayNode"};
  static AudioDelayNode* newAudioDelayNode(MemoryManager*, NodeGraph*, Node* input);
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(input_);
    f.own(delayBuffer_);
  }
  void reset() override;  // at once at its length, and silent
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;
  MediaBuffer* renderCv(RenderContext*, MediaBuffer*) override;
  float readWriteTap(float sample, float* line, unsigned frames) { return delay_.readWriteTap(sample, line, frames); }

  // Not on the render thread.
  void setupDelayBuffer(const EngineContext*, unsigned channels, float seconds);
  void setDelayBuffer(MediaBuffer* buffer) { delayBuffer_ = buffer; }
  unsigned getDelayBufferLength() const { return delayBuffer_ ? delayBuffer_->getNumActiveElements() : 0; }

  void setLengthInSamples(unsigned frames);
  unsigned getLengthInSamples() const { return delay_.getLength(); }
  void setWetDryMix(float mix) { delay_.setMix(mix); }
  float getWetDryMix() const { return delay_.getMix(); }
  void setFeedback(float feedback) { delay_.setFeedback(feedback); }
  float getFeedback() const { return delay_.getFeedback(); }
  void setInputLevel(float level) { delay_.setInputLevel(level); }
  float getInputLevel() const { return delay_.getInputLevel(); }
  void setSlew(float slew) { delay_.setSlew(slew); }
  float getSlew() const { return delay_.getSlew(); }
  Node* getInput() const { return input_; }
  void setInput(Node* input) { input_ = input; }

 private:
  Ref<Node> input_;
  Ref<MediaBuffer> delayBuffer_;
  music::GlidingDelay delay_;
};

}  // namespace quarlo_node
