#pragma once
#include "model/music/units.h"
#include "model/nodes/audio_channels.h"
#include "model/nodes/filters/ladder.h"
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// What both filters are: a ladder on each channel of the buffer that they are offered, with a cutoff as a note number
// and a resonance that glide to their settings. An input with fewer channels gives its last one to the rest.
class LadderNode : public Node {
 public:
  void fields(Fields& f) override {
    Node::fields(f);
    f.own(input_);
  }
  void reset() override;

  Node* getInputNode() const { return input_; }
  void setInputNode(Node* input) { input_ = input; }
  float getCutoff() const { return cutoff_; }
  void setCutoff(float note) { cutoff_ = music::limitValue(note, 0, 128); }
  float getResonance() const { return resonance_; }
  void setResonance(float resonance) { resonance_ = music::limitValue(resonance, 0, 1); }

 protected:
  // `tuningAt(n)` is asked once for all channels: for each control frame n if the cutoff `sweeps`, else for the first.
  template <music::Ladder::Output, class TuningAt>
  void filter(const RenderContext&, const MediaBufferAudio& in, MediaBufferAudio& out, bool sweeps, TuningAt);

  Ref<Node> input_;
  float cutoff_ = 60, resonance_ = 0;
  music::HalvingGlide smoothedCutoff_{60}, smoothedResonance_{0};

 private:
  music::Ladder ladders_[kMaxChannels / 2];
};

// A low-pass that takes its settings once a block.
class LpFilterNode : public Class<LpFilterNode, LadderNode> {
 public:
  static constexpr ClassInfo kClass{typeCode("lpfn"), "LpFilterNode", "LpFilterNode"};
  static LpFilterNode* newLpFilterNode(MemoryManager*, NodeGraph*, Node* input);
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;
};

// Low-, high- or band-pass. With an envelope source its cutoff moves at every control frame, else once a block.
class MultiFilterNode : public Class<MultiFilterNode, LadderNode> {
 public:
  static constexpr ClassInfo kClass{typeCode("mufn"), "MultiFilterNode", "MultiFilterNode"};
  static constexpr unsigned kPassThrough = 0;  // the mode beside those of Ladder::Output
  // The two control sources may be null.
  static MultiFilterNode* newMultiFilterNode(MemoryManager*, NodeGraph*, Node* input, Node* envelope, Node* cutoffMod);
  void fields(Fields&) override;
  void offlineSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;

  Node* getEnvNode() const { return envelope_; }
  void setEnvNode(Node* source) { envelope_ = source; }
  Node* getCutoffModNode() const { return cutoffMod_; }
  void setCutoffModNode(Node* source) { cutoffMod_ = source; }  // 1 is five octaves
  float getCutoffAdjustAmt() const { return cutoffAdjust_; }
  void setCutoffAdjustAmt(float semitones) { cutoffAdjust_ = semitones; }  // for an envelope of 1
  unsigned getFilterMode() const { return mode_; }
  void setFilterMode(unsigned mode) { mode_ = mode <= music::Ladder::kBandPass ? mode : kPassThrough; }

 private:
  music::Ladder::Tuning tuningFor(float note, float sampleRate) const;

  Ref<Node> envelope_, cutoffMod_;
  Ref<MediaBuffer> envelopeBuffer_, cutoffModBuffer_;
  float cutoffAdjust_ = 36;
  unsigned mode_ = music::Ladder::kLowPass;
};

}  // namespace quarlo_node
