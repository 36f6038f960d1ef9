/*
 * Follows the loudness of a stereo sound and puts it out as a control signal. In the graph each
 * side is brought down to control rate, the two are summed, and the follower smooths the sum.
 * render feeds the input buffer to the graph, runs it and copies the result out, while changes of
 * attack or release go straight to the follower node.
 */
#include "model/modules/audio/env_follower.h"

#include <algorithm>

#include "model/nodes/mixer_node.h"
#include "model/nodes/port_nodes.h"
#include "model/nodes/rate_nodes.h"

namespace quarlo_module {

using namespace quarlo_node;

void EnvFollower::addNodes(EngineContext* context) {
  MixerNode* sum = MixerNode::newMixerNode(mm(), graph_, kCvRate, 1);
  for (unsigned c = 0; c < 2; ++c) {
    AudioInputNode* entry = AudioInputNode::newAudioInputNode(mm(), graph_, c);
    // The id is kept and not the pointer, because the graph takes its input buffers by node id.
    entries_[c] = entry->getId();
    sum->addInput(AudioToCvNode::newAudioToCvNode(mm(), graph_, entry));
  }
  follower_ = EnvFollowerNode::newEnvFollowerNode(mm(), graph_, sum, 0.001f, 0.04f);
  exit_ = graph_->createOutputNode(follower_, kCvPort, sizeof(float), context->controlBufferLength);
}

void EnvFollower::updateNodeParams() {
  if (!graph_) return;
  constexpr float kShortestMs = 0.001f;
  // A time of exactly 0 becomes 0.001 ms; any other value passes unchanged.
  const auto time = [](float ms) { return ms == 0 ? kShortestMs : ms; };
  follower_->setAttackRate(time(limitedValue(kAttack)));
  follower_->setDecayRate(time(limitedValue(kRelease)));
}

void EnvFollower::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  if (id == kAttack || id == kRelease) updateNodeParams();
}

void EnvFollower::presetWasSet(unsigned preset) {
  ModuleType::presetWasSet(preset);
  updateNodeParams();
}

void EnvFollower::render(RenderContext* context) {
  MediaBuffer* out = bufferOf(context, kCvOut);
  if (!graph_ || bypassed()) return out->zeroBufferData();
  graph_->preRender(context);
  // Both entries get the same stereo buffer: each was made for its own channel.
  for (unsigned id : entries_) graph_->setBufferForInputNode(id, audioOf(context, kAudioIn));
  graph_->render(context);
  // The graph's output has a buffer of its own, so the frames of this block are copied to the
  // port.
  std::copy_n(exit_->getMediaBuffer()->cv(), context->controlFrames, out->cv());
}

}  // namespace quarlo_module
