/*
 * Joins a graph to the buffers of its module's ports. An input node hands out samples of one port
 * channel, and the output nodes pull their source straight into their own buffer, at audio or
 * control rate. Port buffers have to be set before the pass; a node that lacks one does nothing.
 */
#include "model/nodes/port_nodes.h"

#include <algorithm>

namespace quarlo_node {

AudioInputNode* AudioInputNode::newAudioInputNode(MemoryManager* mm, NodeGraph* graph, unsigned channel) {
  AudioInputNode* node = make(mm);
  node->init(graph);
  node->setChannel(channel);
  return node;
}

float* AudioInputNode::renderFloat(RenderContext*, float* out, unsigned count) {
  MediaBufferAudio* port = asAudio(port_);
  // With no such channel, `out` goes back as it came, not cleared.
  if (!port || getChannel() >= port->getNumChannels()) return out;
  float* samples = port->channel(getChannel());
  // Inline, the caller gets the port's own memory and `out` stays unwritten, so it must read from
  // the returned pointer.
  if (getProcessInline()) return samples;
  std::copy_n(samples, count, out);
  return out;
}

AudioOutputNode* AudioOutputNode::newAudioOutputNode(MemoryManager* mm, NodeGraph* graph, MediaBuffer* buffer,
                                                     Node* source, unsigned channel) {
  AudioOutputNode* node = make(mm);
  node->init(graph);
  node->setMediaBuffer(buffer);
  node->setSourceNode(source);
  node->setChannel(channel);
  return node;
}

void AudioOutputNode::render(RenderContext* context) {
  MediaBufferAudio* port = asAudio(port_);
  if (!port || !source_ || getChannel() >= port->getNumChannels()) return;
  source_->renderFloat(context, port->channel(getChannel()), context->audioFrames);
}

CvOutputNode* CvOutputNode::newCvOutputNode(MemoryManager* mm, NodeGraph* graph, MediaBuffer* buffer, Node* source) {
  CvOutputNode* node = make(mm);
  node->init(graph);
  node->setMediaBuffer(buffer);
  node->setSourceNode(source);
  return node;
}

void CvOutputNode::render(RenderContext* context) {
  // Counts control frames, not audio frames, as the buffer holds one value for each control frame.
  if (mediaBuffer_ && source_) source_->renderFloat(context, mediaBuffer_->cv(), context->controlFrames);
}

}  // namespace quarlo_node
