/*
 * Declares a node that follows the amplitude of its input, either as a plain float block or
 * channel by channel in media buffers. Both ways end in the same followers, whose state carries on
 * from block to block, so a channel number has to stay with one signal.
 */
#pragma once
#include "model/music/envelope_follower.h"
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// The amplitude of a signal, for its first eight channels. Times in milliseconds.
class EnvFollowerNode : public Class<EnvFollowerNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nevf"), "EnvFollowerNode", "EnvFollowerNode"};
  static EnvFollowerNode* newEnvFollowerNode(MemoryManager*, NodeGraph*, unsigned renderRate, Node* input, float attack,
                                             float release);
  static EnvFollowerNode* newEnvFollowerNode(MemoryManager* mm, NodeGraph* graph, Node* input, float attack,
                                             float release) {
    return newEnvFollowerNode(mm, graph, kAudioRate, input, attack, release);
  }
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(input_);
  }
  void offlineSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  float* renderFloat(RenderContext*, float* out, unsigned count) override;
  // Beyond the last follower nothing is written, so `out` keeps what it held.
  void renderFloat(const float* in, float* out, unsigned channel, unsigned count) {
    if (channel < kFollowed) followers_[channel].follow(in, out, count, attackFactor_, releaseFactor_);
  }
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;

  // Both setters recompute the factors at once; the followers go on from their present state.
  void setAttackRate(float ms);
  void setDecayRate(float ms);
  float getAttackRate() const { return attack_; }
  float getDecayRate() const { return release_; }
  Node* getInput() const { return input_; }
  // The followers are not reset, so the new input is followed from the old one's level.
  void setInput(Node* input) { input_ = input; }

 private:
  static constexpr unsigned kFollowed = 8;
  void calcFactors();

  Ref<Node> input_;
  // The times are in milliseconds; the factors stay 0 until calcFactors() has an engine context.
  float attack_ = 1, release_ = 2, attackFactor_ = 0, releaseFactor_ = 0;
  music::EnvelopeFollower followers_[kFollowed];
};

}  // namespace quarlo_node
