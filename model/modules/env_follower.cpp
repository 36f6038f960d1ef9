/*
 * Measures the level of a stereo input with a small graph of nodes and hands it out as a control
 * signal. preProdSetup builds the chain: two input nodes, a conversion to control rate for each, a
 * sum, the follower and an output node. Each render binds the input buffer, runs the graph and
 * copies the result. Parameters can be set while there is no graph, so the methods that touch it
 * test graph_ first.
 */
#include "model/modules/env_follower.h"

#include <algorithm>

#include "model/nodes/mixer_node.h"
#include "model/nodes/port_nodes.h"
#include "model/nodes/rate_nodes.h"

namespace quarlo_module {

using namespace quarlo_node;

void EnvFollower::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  // Only the graph is listed; follower_ and exit_ are plain pointers to nodes made for it.
  f.own(graph_);
}

void EnvFollower::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  graph_ = NodeGraph::newNodeGraph(mm());
  MixerNode* sum = MixerNode::newMixerNode(mm(), graph_, kCvRate, 1);
  // One branch for each channel, both added up in the mixer, so the follower sees a single signal.
  for (unsigned c = 0; c < 2; ++c) {
    AudioInputNode* entry = AudioInputNode::newAudioInputNode(mm(), graph_, c);
    // Kept for render, which binds buffers by node id.
    entries_[c] = entry->getId();
    sum->addInput(AudioToCvNode::newAudioToCvNode(mm(), graph_, entry));
  }
  follower_ = EnvFollowerNode::newEnvFollowerNode(mm(), graph_, sum, 0.001f, 0.04f);
  exit_ = graph_->createOutputNode(follower_, kCvPort, sizeof(float), context->controlBufferLength);
  // Comes last, when all nodes are in the graph.
  graph_->offlineSetup(context);
}

void EnvFollower::reinitializeBuffers(EngineContext* context) {
  ModuleType::reinitializeBuffers(context);
  if (graph_) graph_->reinitializeBuffers(context);
}

void EnvFollower::updateNodeParams() {
  if (!graph_) return;
  const auto time = [this](unsigned id) {
    const float ms = getFloatParamById(id);
    // Keeps a time of exactly 0 from the follower; 10 passes as it is.
    return ms == 0 ? 0.001f : ms;
  };
  follower_->setAttackRate(time(266));
  follower_->setDecayRate(time(270));
}

void EnvFollower::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  if (id == 266 || id == 270) updateNodeParams();
}

void EnvFollower::presetWasSet(unsigned preset) {
  ModuleType::presetWasSet(preset);
  // A preset can change both times, so both are passed on again.
  updateNodeParams();
}

void EnvFollower::render(RenderContext* context) {
  MediaBuffer* out = getMediaBuffer(context, kCvPort, kOutputPort, 0);
  // The buffer is cleared, as it must not keep old values when nothing is rendered.
  if (!graph_ || getIntParamById(109)) return out->zeroBufferData();  // bypassed
  graph_->preRender(context);
  // Both nodes get the same stereo buffer, and each was created for its own channel.
  for (unsigned id : entries_) graph_->setBufferForInputNode(id, getMediaBuffer(context, kAudioPort, kInputPort, 0));
  graph_->render(context);
  std::copy_n(exit_->getMediaBuffer()->cv(), context->controlFrames, out->cv());
}

}  // namespace quarlo_module
