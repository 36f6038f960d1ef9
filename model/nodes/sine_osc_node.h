/*
 * Passes the graph's audio-rate rendering on to one oscillator held by value. The oscillator is
 * silent until a sample rate or a frequency has been set, which offlineSetup does before the first
 * render. There a null context means the default rate, while reinitializeBuffers needs a real one.
 */
#pragma once
#include "model/music/units.h"
#include "model/nodes/node_graph.h"
#include "model/nodes/sine_oscillator.h"

namespace quarlo_node {

// A sine at audio rate.
class SineOscNode : public Class<SineOscNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("sino"), "SineOscNode", "SineOscNode"};
  static SineOscNode* newSineOscNode(MemoryManager* mm, NodeGraph* graph) {
    SineOscNode* node = make(mm);
    node->init(graph);
    return node;
  }
  void offlineSetup(EngineContext* context) override {
    Node::offlineSetup(context);
    oscillator.setSampleRate(context ? context->sampleRate : music::kDefaultSampleRate);
  }
  void reinitializeBuffers(EngineContext* context) override {
    Node::reinitializeBuffers(context);
    oscillator.setSampleRate(context->sampleRate);
  }
  float* renderFloat(RenderContext*, float* out, unsigned count) override {
    oscillator.render(out, count);
    return out;
  }

  music::SineOscillator oscillator;
};

}  // namespace quarlo_node
