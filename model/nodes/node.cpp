/*
 * Shared groundwork of the nodes: joining a graph, making buffers in the sizes that the engine
 * context gives, and pulling from a source that may be missing. The pull helpers check the kind of
 * buffer that comes back, so that callers get a pointer of the right kind or null.
 */
#include "model/nodes/node.h"

#include "model/nodes/node_graph.h"

namespace quarlo_node {

void Node::init(NodeGraph* graph) {
  graph_ = graph;
  if (graph) graph->addNode(this);
}

void Node::reinitializeBuffers(EngineContext* context) {
  // A node that holds no buffer gets none here.
  if (mediaBuffer_) mediaBuffer_ = reinitializeBuffer(context, mediaBuffer_);
}

MediaBufferAudio* Node::newAudioBuffer(const EngineContext* context, unsigned channels) const {
  return MediaBufferAudio::newBuffer(mm(), context->audioBufferLength, channels);
}

MediaBuffer* Node::newCvBuffer(const EngineContext* context) const {
  return MediaBuffer::newBuffer(mm(), kCvPort, sizeof(float), context->controlBufferLength);
}

Ref<MediaBuffer> Node::reinitializeBuffer(const EngineContext* context, MediaBuffer* model) const {
  // Keeps the channel count; the length comes from the context, and the old samples are not
  // copied.
  if (MediaBufferAudio* audio = asAudio(model)) return newAudioBuffer(context, audio->getNumChannels());
  const unsigned type = model->getType();
  return MediaBuffer::newBuffer(mm(), type, EngineContext::getElementSizeForType(type),
                                context->getBufferLengthForType(type));
}

MediaBufferAudio* Node::renderOptionalAudio(Node* node, RenderContext* context, MediaBuffer* scratch) {
  // A control buffer in answer becomes null here, not silence.
  if (node) return asAudio(node->render(context, scratch));
  if (scratch) scratch->zeroBufferData();
  return asAudio(scratch);
}

const float* Node::renderOptionalCv(Node* node, RenderContext* context, MediaBuffer* scratch) {
  MediaBuffer* answered = scratch;
  if (node) {
    answered = node->renderCv(context, scratch);
  } else if (scratch) {
    scratch->zeroBufferData();
  }
  return answered && answered->getType() == kCvPort ? answered->cv() : nullptr;
}

float* Node::getBufferData(MediaBuffer* buffer, unsigned channel) {
  MediaBufferAudio* audio = asAudio(buffer);
  // For a control buffer the channel number is ignored.
  if (!audio) return buffer ? buffer->cv() : nullptr;
  if (channel < audio->getNumChannels()) return audio->channel(channel);
  buffer->error("Node.getBufferData, invalid channel num: %d\n", int(channel));
  return nullptr;
}

InputNode* InputNode::newInputNode(MemoryManager* mm, NodeGraph* graph) {
  InputNode* node = make(mm);
  node->init(graph);
  return node;
}

}  // namespace quarlo_node
