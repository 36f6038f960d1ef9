#pragma once
#include "model/media/render_context.h"

namespace quarlo_node {

class NodeGraph;

enum NodeRenderRate : unsigned { kAudioRate = 1, kCvRate = 2 };

// One DSP building block. There is no scheduler: a consumer pulls a block of values from its source, which pulls from
// its own. Every pull moves the node's state on, so what several consumers read goes through a FanoutNode. Always read
// what a pull answers, never the buffer that it was offered. Frame counts come with each pull: passes are split.
//
// Made by its module on the dispatcher's thread, then used on the render thread only. Buffers are made in offlineSetup
// and reinitializeBuffers, never in a pull.
class Node : public Class<Node, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("node"), "Node", "Node"};
  void fields(Fields& f) override { f.own(mediaBuffer_); }

  void init(NodeGraph*);  // every factory's first step; the graph then holds the node

  virtual void offlineSetup(EngineContext* context) { engineContext_ = context; }
  virtual void offlineShutdown() {}                  // lets go of what offlineSetup took from the system
  virtual void reinitializeBuffers(EngineContext*);  // the sizes of passes have changed
  virtual void reset() {}
  virtual bool needsPreRender() const { return false; }
  virtual void preRender(RenderContext*) {}

  // The next `count` values, in `out` or in an array of the node's own.
  virtual float* renderFloat(RenderContext*, float* out, unsigned count) { return out; }
  // The next block, in the buffer that is offered or in another.
  virtual MediaBuffer* render(RenderContext*, MediaBuffer* offer) { return offer; }
  virtual MediaBuffer* renderCv(RenderContext* context, MediaBuffer* offer) { return render(context, offer); }

  // What a node that may be missing plays: without one the scratch buffer, silent. Null: of another kind, or nothing.
  static MediaBufferAudio* renderOptionalAudio(Node*, RenderContext*, MediaBuffer* scratch);
  static const float* renderOptionalCv(Node*, RenderContext*, MediaBuffer* scratch);

  virtual float getCurrOutputValue() const { return 0; }
  virtual bool outputIsNonZero() const { return true; }  // false: its consumers may skip it

  unsigned getId() const { return id_; }
  void setId(unsigned id) { id_ = id; }
  virtual MediaBuffer* getMediaBuffer() const { return mediaBuffer_; }
  virtual void setMediaBuffer(MediaBuffer* buffer) { mediaBuffer_ = buffer; }
  unsigned getRenderRate() const { return renderRate_; }
  void setRenderRate(unsigned rate) { renderRate_ = rate; }
  int getNumChannels() const { return numChannels_; }
  void setNumChannels(int channels) { numChannels_ = channels; }
  unsigned getActualNumChannels() const { return numChannels_ < 0 ? 8 : unsigned(numChannels_); }

 protected:
  static constexpr unsigned kMaxChannels = MediaBufferAudio::kMaxChannels;

  unsigned getNumSamplesToProcess(const RenderContext* context) const {
    return renderRate_ == kCvRate ? context->controlFrames : context->audioFrames;
  }
  static float* getBufferData(MediaBuffer*, unsigned channel = 0);  // null: there is no such channel
  static MediaBufferAudio* asAudio(MediaBuffer* buffer) {
    return buffer && buffer->getType() == kAudioPort ? as<MediaBufferAudio>(buffer) : nullptr;
  }
  MediaBufferAudio* newAudioBuffer(const EngineContext*, unsigned channels) const;
  MediaBuffer* newCvBuffer(const EngineContext*) const;
  Ref<MediaBuffer> reinitializeBuffer(const EngineContext*, MediaBuffer* model) const;  // a new one of its kind

  EngineContext* engineContext_ = nullptr;
  NodeGraph* graph_ = nullptr;
  Ref<MediaBuffer> mediaBuffer_;

 private:
  unsigned id_ = 0;
  unsigned renderRate_ = kAudioRate;
  int numChannels_ = 1;  // of buffers that it makes; negative: as many as there are
};

// Works on one channel of its buffer.
class BufferNode : public Class<BufferNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nbuf"), "BufferNode", "BufferNode"};
  unsigned getChannel() const { return channel_; }
  void setChannel(unsigned channel) { channel_ = channel; }
  bool getProcessInline() const { return processInline_; }
  void setProcessInline(bool on) { processInline_ = on; }  // hands out the port's own samples, not a copy

 private:
  unsigned channel_ = 0;
  bool processInline_ = false;
};

// Stands at a port: its module gives it the port's buffer before each pull. That buffer may be another module's and is
// not held: the node can leave the engine while the other one plays on.
class PortNode : public BufferNode {
 public:
  void setMediaBuffer(MediaBuffer* buffer) override { port_ = buffer; }
  MediaBuffer* getMediaBuffer() const override { return port_; }
  void reinitializeBuffers(EngineContext*) override { port_ = nullptr; }

 protected:
  MediaBuffer* port_ = nullptr;
};

// An entry of a graph.
class InputNode : public Class<InputNode, PortNode> {
 public:
  static constexpr ClassInfo kClass{typeCode("nin "), "InputNode", "InputNode"};
  static InputNode* newInputNode(MemoryManager*, NodeGraph*);
  MediaBuffer* render(RenderContext*, MediaBuffer*) override { return port_; }
};

// An exit of a graph.
class OutputNode : public Class<OutputNode, PortNode> {
 public:
  static constexpr ClassInfo kClass{typeCode("nout"), "OutputNode", "OutputNode"};
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(source_);
  }
  using Node::render;
  virtual void render(RenderContext*) {}  // pulls a block; the source must write into the array that it is given
  Node* getSourceNode() const { return source_; }
  void setSourceNode(Node* source) { source_ = source; }

 protected:
  Ref<Node> source_;
};

}  // namespace quarlo_node
