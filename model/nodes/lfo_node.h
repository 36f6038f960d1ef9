#pragma once
#include "model/nodes/lfo_oscillator.h"
#include "model/nodes/node_graph.h"
#include "model/runtime/base/random_number.h"

namespace quarlo_node {

// A slow oscillator, at control or audio rate. A rate that varies by chance needs the graph's random numbers.
class LfoNode : public Class<LfoNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nlfo"), "LfoNode", "LfoNode"};
  static LfoNode* newLfoNode(MemoryManager*, NodeGraph*, unsigned renderRate);
  void fields(Fields&) override;

  void reset() override { oscillator.reset(); }
  MediaBuffer* render(RenderContext*, MediaBuffer* offer) override;  // into the buffer that it is offered

  music::LfoOscillator oscillator;

 private:
  NodeGraph* graph_ = nullptr;  // holds this node
  Ref<RandomNumber> random_;    // for the random steps
};

}  // namespace quarlo_node
