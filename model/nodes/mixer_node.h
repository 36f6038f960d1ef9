/*
 * Holds the sources in fixed slots with one level each and gives their sum as plain floats, audio
 * or control values. A source and its level are set by separate calls, in either order.
 */
#pragma once
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// The sum of up to eight sources, each at its level.
class MixerNode : public Class<MixerNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nmix"), "MixerNode", "MixerNode"};
  static constexpr unsigned kMaxInputs = 8;
  static MixerNode* newMixerNode(MemoryManager*, NodeGraph*, unsigned renderRate, int channels, Node* first = nullptr,
                                 Node* second = nullptr);
  void fields(Fields& f) override {
    Node::fields(f);
    for (Ref<Node>& input : inputs_) f.own(input);
  }
  void offlineSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  float* renderFloat(RenderContext*, float* out, unsigned count) override;  // without the levels
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;
  MediaBuffer* renderCv(RenderContext*, MediaBuffer*) override;
  bool outputIsNonZero() const override;

  void addInput(Node*);
  void setInput(unsigned slot, Node*);
  void setInputLevel(unsigned slot, float level) {
    if (slot < kMaxInputs) levels_[slot] = level;
  }
  float getLevelForInput(unsigned slot) const { return slot < kMaxInputs ? levels_[slot] : 0; }

 private:
  Ref<Node> inputs_[kMaxInputs];
  // One past the highest slot in use, so empty slots below it count too.
  unsigned numInputs_ = 0;
  // A level belongs to its slot: a new source there takes it over.
  float levels_[kMaxInputs] = {1, 1, 1, 1, 1, 1, 1, 1};
};

}  // namespace quarlo_node
