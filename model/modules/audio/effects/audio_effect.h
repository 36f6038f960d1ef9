#pragma once
#include "model/modules/audio/node_module.h"
#include "model/nodes/port_nodes.h"

namespace quarlo_module {

// An insert effect on a stereo signal. The input is copied to the output, a mono one to both sides; unless it is
// bypassed, the type then changes it there.
//
// A type hands its values to its nodes in every block. That costs a few nanoseconds, and no way in which a value can
// change (an edit, a preset, a new graph) can be missed.
class AudioEffect : public NodeModule {
 public:
  enum : unsigned { kAudioIn = 192, kAudioOut = 193 };
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  std::optional<InsertPorts> insertPorts() const override { return InsertPorts{kAudioIn, kAudioOut}; }
  void reinitializeBuffers(EngineContext*) override;
  void render(RenderContext*) override;

 protected:
  virtual void process(RenderContext*, MediaBufferAudio& sound) = 0;
  quarlo_node::InputNode* addSoundNode();  // the entry through which nodes get that sound

 private:
  quarlo_node::InputNode* sound_ = nullptr;
};

// An effect with a node of its own on each side, made by `kNewNode(mm, graph, input)`.
template <class ChannelNode, ChannelNode* (*kNewNode)(MemoryManager*, quarlo_node::NodeGraph*, quarlo_node::Node*)>
class PerChannelEffect : public AudioEffect {
 protected:
  virtual void updateNode(ChannelNode&) {}

  void addNodes(EngineContext*) override {
    for (unsigned c = 0; c < kSides; ++c) {
      entries_[c] = quarlo_node::AudioInputNode::newAudioInputNode(mm(), graph_, c);
      entries_[c]->setProcessInline(true);
      nodes_[c] = kNewNode(mm(), graph_, entries_[c]);
    }
  }
  void process(RenderContext* context, MediaBufferAudio& sound) override {
    for (unsigned c = 0; c < std::min(kSides, sound.getNumChannels()); ++c) {
      updateNode(*nodes_[c]);
      entries_[c]->setMediaBuffer(&sound);
      nodes_[c]->renderFloat(context, sound.channel(c), context->audioFrames);
    }
  }

 private:
  static constexpr unsigned kSides = 2;
  quarlo_node::AudioInputNode* entries_[kSides] = {};
  ChannelNode* nodes_[kSides] = {};
};

inline float ratioOfPercent(float percent) { return float(percent * 0.01); }

}  // namespace quarlo_module
