#pragma once
#include "model/music/gain.h"
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// Audio times a control signal. The gain moves in steps, one a control frame.
class VcaNode : public Class<VcaNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("vcan"), "VcaNode", "VcaNode"};
  static VcaNode* newVcaNode(MemoryManager*, NodeGraph*, Node* audioInput, Node* cvLevel);
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(audioInput_);
    f.own(cvLevel_);
    f.own(scratch_);
  }
  void offlineSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;

  void setVolumeInMM(float mm);
  float getVolumeInMM() const { return volume_; }
  void setCvAmount(float amount) { cvAmount_ = amount; }
  float getCvAmount() const { return cvAmount_; }
  void setAudioInput(Node* input) { audioInput_ = input; }
  Node* getAudioInput() const { return audioInput_; }
  void setCvLevel(Node* input) { cvLevel_ = input; }
  Node* getCvLevel() const { return cvLevel_; }

 private:
  Ref<Node> audioInput_, cvLevel_;
  Ref<MediaBuffer> scratch_;
  float cvAmount_ = 1, volume_ = music::kUnityFader, volumeRatio_ = 1;
  float gain_ = 0;  // the last one, which holds through a block without a control frame
};

}  // namespace quarlo_node
