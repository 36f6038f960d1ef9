#pragma once
#include "model/nodes/node.h"
#include "model/runtime/base/random_number.h"

namespace quarlo_node {

// The nodes of one module. It holds them, and starts the pulls at its exits.
//
// A module builds it in preProdSetup() and ends with offlineSetup(). In render() it calls preRender(), gives the
// entries the buffers of its input ports, then either calls render() (exits made with createOutputNode) or pulls the
// last node of its chain itself. Its reinitializeBuffers() calls that of the graph.
class NodeGraph : public Class<NodeGraph, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("graf"), "NodeGraph", "NodeGraph"};
  static NodeGraph* newNodeGraph(MemoryManager* mm) { return make(mm); }
  void fields(Fields&) override;

  unsigned addNode(Node*);  // by Node::init; ids count from 1
  Node* getNodeById(unsigned id) const { return id - 1 < nodes_.size() ? nodes_[id - 1].get() : nullptr; }
  template <class T>
  T* getNodeById(unsigned id) const {
    return dynamic_cast<T*>(getNodeById(id));
  }

  // Audio exits write into the buffer that their module gives them, CV exits into one of their own.
  OutputNode* createOutputNode(Node* source, unsigned portType, unsigned channel, unsigned elementSize, unsigned count);
  OutputNode* createOutputNode(Node* source, unsigned portType, unsigned elementSize, unsigned count) {
    return createOutputNode(source, portType, 0, elementSize, count);
  }
  void setBufferForInputNode(unsigned id, MediaBuffer*);   // of an AudioInputNode
  void setBufferForOutputNode(unsigned id, MediaBuffer*);  // of an AudioOutputNode

  void offlineSetup(EngineContext*);
  void offlineShutdown();
  void reinitializeBuffers(EngineContext*);
  void preRender(RenderContext*);
  void render(RenderContext*);

  // Lent by the module; not held.
  void setRandomNumGenerator(RandomNumber* generator) { random_ = generator; }
  RandomNumber* getRandomNumGenerator() const { return random_; }

 private:
  template <class T>
  using List = std::vector<T, PoolAllocator<T>>;

  List<Ref<Node>> nodes_;  // by id
  List<OutputNode*> exits_;
  List<Node*> preRenderList_;
  RandomNumber* random_ = nullptr;
};

}  // namespace quarlo_node
