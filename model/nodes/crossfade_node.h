#pragma once
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// The first source against all others: 0 plays the first alone, 1 the others.
class CrossfadeNode : public Class<CrossfadeNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nxfd"), "CrossfadeNode", "CrossfadeNode"};
  static CrossfadeNode* newCrossfadeNode(MemoryManager*, NodeGraph*, Node* first = nullptr, Node* second = nullptr);
  void fields(Fields& f) override {
    Node::fields(f);
    for (Ref<Node>& input : inputs_) f.own(input);
  }
  float* renderFloat(RenderContext*, float* out, unsigned count) override;  // the plain sum
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;               // needs a media buffer to offer
  void addInput(Node* input) { inputs_.push_back(input); }
  void setCrossfade(float crossfade) { crossfade_ = crossfade; }
  float getCrossfade() const { return crossfade_; }

 private:
  std::vector<Ref<Node>, PoolAllocator<Ref<Node>>> inputs_;
  float crossfade_ = 0.5f;
};

}  // namespace quarlo_node
