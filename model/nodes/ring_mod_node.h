/*
 * Multiplies the input by the inherited oscillator and blends the product with the dry signal,
 * working in place in the caller's buffer.
 */
#pragma once
#include "model/nodes/sine_osc_node.h"

namespace quarlo_node {

// One channel times a sine, mixed with itself.
class RingModNode : public Class<RingModNode, SineOscNode> {
 public:
  static constexpr ClassInfo kClass{typeCode("nrgm"), "RingModNode", "RingModNode"};
  static RingModNode* newRingModNode(MemoryManager* mm, NodeGraph* graph, Node* input) {
    RingModNode* node = make(mm);
    node->init(graph);
    node->input_ = input;
    return node;
  }
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(input_);
  }
  float* renderFloat(RenderContext* context, float* out, unsigned count) override {
    // Without an input the oscillator does not advance either, so its phase stands still.
    if (!input_) return out;
    const float* in = input_->renderFloat(context, out, count);
    // A fixed block on the stack avoids allocating while rendering; a count of 150 runs as 64, 64
    // and 22 frames.
    float sine[64];
    for (unsigned first = 0; first < count; first += std::size(sine)) {
      const unsigned frames = std::min<unsigned>(count - first, std::size(sine));
      oscillator.render(sine, frames);
      for (unsigned i = 0; i < frames; ++i) {
        // `in` may be `out` itself, so the dry sample is read before its place is overwritten.
        const float x = in[first + i];
        // A mix of 0.25 and an amount of 2 give 0.5 * x * sine + 0.75 * x; the amount leaves the
        // dry part alone.
        out[first + i] = float(mix_ * x * sine[i] * amount_ + x * (1.0 - mix_));
      }
    }
    return out;
  }

  Node* getInput() const { return input_; }
  void setInput(Node* input) { input_ = input; }
  float getWetDryMix() const { return mix_; }
  void setWetDryMix(float mix) { mix_ = mix; }
  float getAmount() const { return amount_; }
  void setAmount(float gain) { amount_ = gain; }  // of the product
  float getFrequency() const { return oscillator.getFrequency(); }
  void setFrequency(float hertz) { oscillator.setFrequency(hertz); }

 private:
  Ref<Node> input_;
  float mix_ = 1, amount_ = 2;
};

}  // namespace quarlo_node
