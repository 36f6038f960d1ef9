/*
 * Declares the node that gives voices their amplitude envelope and the interface through which a
 * voice hears that it has ended. The node wraps one envelope and adds what that lacks: a gate
 * input, delays in control frames and the report to the voice.
 */
#pragma once
#include "model/nodes/envelope.h"
#include "model/nodes/node_graph.h"

namespace quarlo_node {

class EnvelopeNode;

// A voice, which is free again when its envelope has ended.
class EnvelopeListener {
 public:
  // Comes from within render(), or from within moveToStage() before that returns, once for an end.
  virtual void ampEnvelopeDone(EnvelopeNode*) = 0;

 protected:
  // Protected, so that a voice cannot be deleted through this interface.
  ~EnvelopeListener() = default;
};

// The amplitude envelope of voices, driven by the gate that it pulls or by calls. Renders into its own buffer.
class EnvelopeNode : public Class<EnvelopeNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nenv"), "EnvelopeNode", "EnvelopeNode"};
  static EnvelopeNode* newEnvelopeNode(MemoryManager*, NodeGraph*, MediaBuffer*, unsigned renderRate);
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(gateInput_);
  }
  void offlineSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  // Answers its own buffer, whatever is offered.
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;

  void setAttackParam(float seconds) { envelope_.setTime(music::Envelope::kAttack, seconds); }
  void setHoldParam(float seconds) { envelope_.setTime(music::Envelope::kHold, seconds); }
  void setDecayParam(float seconds) { envelope_.setTime(music::Envelope::kDecay, seconds); }
  void setReleaseParam(float seconds) { envelope_.setTime(music::Envelope::kRelease, seconds); }
  void setSustainParam(float level) { envelope_.setSustain(level); }

  void triggerEnv();
  void releaseEnv();
  // Set it between triggerEnv() and the releaseEnv() it is meant for: the trigger clears it and
  // the release uses it up.
  void delayNextRelease(unsigned controlFrames) { nextReleaseDelay_ = controlFrames; }
  void abortEnv(unsigned delay = 0);  // in control frames
  // Drops to 0 without a fade and forgets pending calls, unlike abortEnv().
  void abortEnvHardStop() { moveToStage(music::Envelope::kIdle); }
  void moveToStage(unsigned stage);
  unsigned getStage() const { return envelope_.getStage(); }
  bool isRunning() const { return envelope_.isRunning(); }

  Node* getGateInput() const { return gateInput_; }
  void setGateInput(Node* input) { gateInput_ = input; }
  // The voice has to outlive its use here, or be replaced by null first.
  void setSynthNode(EnvelopeListener* voice) { voice_ = voice; }  // not held
  float* getLocalBuffer() const { return getBufferData(mediaBuffer_); }
  unsigned getLocalBufferSize() const { return mediaBuffer_ ? mediaBuffer_->getNumActiveElements() : 0; }

 private:
  void tellVoice();
  void renderByCalls(const RenderContext&, float* out, unsigned frames);

  Ref<Node> gateInput_;
  EnvelopeListener* voice_ = nullptr;
  music::Envelope envelope_;
  // The first waits for a releaseEnv() call; the other two count down while rendering.
  unsigned nextReleaseDelay_ = 0, releaseIn_ = 0, abortIn_ = 0;  // control frames; 0: none
};

}  // namespace quarlo_node
