/*
 * Turns the input's signal into its amplitude, with one follower for each channel. Attack and
 * release times are kept as given and converted into factors whenever a time or the engine's setup
 * changes, so rendering only applies the factors.
 */
#include "model/nodes/env_follower_node.h"

#include <algorithm>

namespace quarlo_node {

EnvFollowerNode* EnvFollowerNode::newEnvFollowerNode(MemoryManager* mm, NodeGraph* graph, unsigned renderRate,
                                                     Node* input, float attack, float release) {
  EnvFollowerNode* node = make(mm);
  node->init(graph);
  node->setRenderRate(renderRate);
  node->input_ = input;
  node->attack_ = attack;
  node->release_ = release;
  return node;
}

// Without an engine context the times are merely stored, and the setup calls this again. At
// control rate a step covers controlRate samples: 48000 / 64 gives 750 steps a second.
void EnvFollowerNode::calcFactors() {
  if (!engineContext_) return;
  const double rate = engineContext_->sampleRate / (getRenderRate() == kAudioRate ? 1 : engineContext_->controlRate);
  attackFactor_ = music::followerCoefficient(attack_, rate);
  releaseFactor_ = music::followerCoefficient(release_, rate);
}

void EnvFollowerNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  calcFactors();
}

void EnvFollowerNode::reinitializeBuffers(EngineContext* context) {
  Node::reinitializeBuffers(context);
  // Must come before calcFactors(), which reads the rates from it.
  engineContext_ = context;
  calcFactors();
}

void EnvFollowerNode::setAttackRate(float ms) {
  attack_ = ms;
  calcFactors();
}

void EnvFollowerNode::setDecayRate(float ms) {
  release_ = ms;
  calcFactors();
}

float* EnvFollowerNode::renderFloat(RenderContext* context, float* out, unsigned count) {
  // The input may use `out` as its scratch space, and its answer is then followed into `out` as
  // channel 0.
  if (input_) renderFloat(input_->renderFloat(context, out, count), out, 0, count);
  return out;
}

MediaBuffer* EnvFollowerNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio* in = renderOptionalAudio(input_, context, mediaBuffer_);
  MediaBuffer* answer = offer ? offer : mediaBuffer_.get();
  MediaBufferAudio* out = asAudio(answer);
  if (!in || !out) return answer;
  // Channels that only one of the two buffers has are left alone.
  for (unsigned c = 0; c < std::min(in->getNumChannels(), out->getNumChannels()); ++c) {
    renderFloat(in->channel(c), out->channel(c), c, getNumSamplesToProcess(context));
  }
  return answer;
}

}  // namespace quarlo_node
