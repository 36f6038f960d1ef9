#pragma once
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// The settings of a control signal that becomes MIDI controllers. It renders nothing.
class CcGenNode : public Class<CcGenNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nccg"), "CcGenNode", "CcGenNode"};
  static CcGenNode* newCcGenNode(MemoryManager* mm, NodeGraph* graph, Node* input) {
    CcGenNode* node = make(mm);
    node->init(graph);
    node->input = input;
    return node;
  }
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(input);
  }

  Ref<Node> input;
  unsigned ccNum = 0, midiCh = 0, dataRateMs = 100, scaleMode = 0;
  float minValue = 0, maxValue = 1;
};

}  // namespace quarlo_node
