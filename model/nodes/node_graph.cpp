/*
 * Keeps nodes under ids and drives them in bulk: setup, shutdown and new buffers go to every node,
 * the pre-render pass to those that asked for it, and render() to the exits, which pull the rest
 * through their sources. nodes_ owns, while exits_ and preRenderList_ hold plain pointers to the
 * same nodes. preRender() must come before render() in a block, as it clears state such as that of
 * a FanoutNode.
 */
#include "model/nodes/node_graph.h"

#include "model/nodes/port_nodes.h"

namespace quarlo_node {

void NodeGraph::fields(Fields& f) {
  for (Ref<Node>& node : nodes_) f.own(node);
}

unsigned NodeGraph::addNode(Node* node) {
  nodes_.push_back(node);
  // The size after the push is the id, so the first node gets 1 and sits at index 0.
  node->setId(unsigned(nodes_.size()));
  if (node->needsPreRender()) preRenderList_.push_back(node);
  return node->getId();
}

OutputNode* NodeGraph::createOutputNode(Node* source, unsigned portType, unsigned channel, unsigned elementSize,
                                        unsigned count) {
  OutputNode* exit = nullptr;
  if (portType == kAudioPort) {
    // Has no buffer yet, and renders nothing until setBufferForOutputNode() gives it one.
    exit = AudioOutputNode::newAudioOutputNode(mm(), this, nullptr, source, channel);
  } else if (portType == kCvPort) {
    exit = CvOutputNode::newCvOutputNode(mm(), this, MediaBuffer::newBuffer(mm(), kCvPort, elementSize, count), source);
  } else {
    error("NodeGraph.creatOutputNode, invalid type\n");
    return nullptr;
  }
  exits_.push_back(exit);
  return exit;
}

void NodeGraph::setBufferForInputNode(unsigned id, MediaBuffer* buffer) {
  auto* node = getNodeById<AudioInputNode>(id);
  // The typed lookup is also null for the id of another kind of node; the old buffer then stays.
  if (!node || !buffer || buffer->getType() != kAudioPort) {
    error("NodeGraph.setBufferForInputNode, invalid buffer type!\n");
  } else {
    node->setMediaBuffer(buffer);
  }
}

void NodeGraph::setBufferForOutputNode(unsigned id, MediaBuffer* buffer) {
  auto* node = getNodeById<AudioOutputNode>(id);
  if (!node || !buffer || buffer->getType() != kAudioPort) {
    error("NodeGraph.setBufferForOutputNode, invalid buffer type!\n");
  } else {
    node->setMediaBuffer(buffer);
  }
}

void NodeGraph::offlineSetup(EngineContext* context) {
  for (Node* node : nodes_) node->offlineSetup(context);
}

void NodeGraph::offlineShutdown() {
  for (Node* node : nodes_) node->offlineShutdown();
}

void NodeGraph::reinitializeBuffers(EngineContext* context) {
  for (Node* node : nodes_) node->reinitializeBuffers(context);
}

void NodeGraph::preRender(RenderContext* context) {
  for (Node* node : preRenderList_) node->preRender(context);
}

void NodeGraph::render(RenderContext* context) {
  for (OutputNode* exit : exits_) exit->render(context);
}

}  // namespace quarlo_node
