#pragma once
#include "model/music/gain.h"
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// A channel strip: volume as the travel of a fader, pan and mute, with gains that glide.
class PanVolNode : public Class<PanVolNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("pvmn"), "PanVolNode", "PanVolNode"};
  enum OutputMode : unsigned { kAddToOutput = 0, kReplaceOutput = 1 };
  enum PanMode : unsigned { kMonoSource = 0, kStereoSource = 1 };

  // `buffer`: offered to the source.
  static PanVolNode* newPanVolNode(MemoryManager*, NodeGraph*, Node* input, MediaBufferAudio* buffer);
  void reset() override;  // the gains are at their targets at once
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;

  void setVolumeInMM(float mm);
  void setPan(float pan);  // -1 to 1
  void setMute(bool mute);
  void setLevels(float volumeInMM, float pan, bool mute);  // cheap while nothing changes
  void setPanMode(unsigned mode) { panMode_ = mode; }
  void setOutputMode(unsigned mode) { outputMode_ = mode; }
  void setInputNode(Node* input) { input_ = input; }
  void recalcTargetVolume();

  float getVolumeInMM() const { return volume_; }
  float getPan() const { return pan_; }
  bool getMute() const { return muted_; }
  unsigned getPanMode() const { return panMode_; }
  unsigned getOutputMode() const { return outputMode_; }
  Node* getInputNode() const { return input_; }

 private:
  Node* input_ = nullptr;  // of the same graph, which holds it
  float volume_ = music::kUnityFader, pan_ = 0;
  bool muted_ = false;
  unsigned panMode_ = kMonoSource, outputMode_ = kAddToOutput;
  float targets_[2] = {1, 1}, gains_[2] = {};
};

}  // namespace quarlo_node
