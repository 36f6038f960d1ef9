#pragma once
#include "model/nodes/node_graph.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// A module that renders through a graph of nodes. The graph holds them, so a type keeps plain pointers.
class NodeModule : public StandardModule {
 public:
  void fields(Fields& f) override {
    StandardModule::fields(f);
    f.own(graph_);
  }
  void preProdSetup(EngineContext* context) override {
    StandardModule::preProdSetup(context);
    setupNodeGraph(context);
  }
  void reinitializeBuffers(EngineContext* context) override {
    StandardModule::reinitializeBuffers(context);
    if (graph_) graph_->reinitializeBuffers(context);
  }

 protected:
  virtual void addNodes(EngineContext*) = 0;  // to a new graph
  void setupNodeGraph(EngineContext* context) {
    graph_ = quarlo_node::NodeGraph::newNodeGraph(mm());
    addNodes(context);
    graph_->offlineSetup(context);
  }
  MediaBufferAudio* newAudioBuffer(const EngineContext* context, unsigned channels) const {
    return MediaBufferAudio::newBuffer(mm(), context->audioBufferLength, channels);
  }

  Ref<quarlo_node::NodeGraph> graph_;  // null before preProdSetup
};

inline constexpr unsigned kPfControl = kPfAssignable | kPfNotify;  // the flags of most knobs

}  // namespace quarlo_module
