#pragma once
#include <optional>

#include "model/nodes/envelope_node.h"

namespace quarlo_node {

class PolyNode;
class SynthNode;

// What a voice asks of a sample source that plays a live sampler's buffer. Bounds are in percent.
class SamplerSource : public Node {
 public:
  virtual float playbackIndex() const = 0;
  virtual unsigned getBufferLenInSamples() const = 0;
  virtual void nodeIsFree(SynthNode*) = 0;  // the note is over: it lets go of its buffer

  virtual int getBoundsModeParam() const = 0;  // 0: the loop keeps its length; else it keeps its end
  virtual float getSampleStartParam() const = 0;
  virtual float getLoopEndParam() const = 0;
  virtual void setSampleStartParam(float) = 0;
  virtual void setLoopStartParam(float) = 0;
  virtual void setLoopEndParam(float) = 0;
};

// One voice of a PolyNode: the last node of a chain, its tail, times an amplitude envelope. Its owner makes the nodes
// in the common graph, which holds them, and registers them here; each registration answers the index by which the
// node is found again.
class SynthNode : public Class<SynthNode, Node>, public EnvelopeListener {
 public:
  static constexpr ClassInfo kClass{typeCode("nsyn"), "SynthNode", "SynthNode"};
  static constexpr int kNoZone = -1;
  static constexpr unsigned kTellsOwner = 1;  // a flag
  static constexpr unsigned kModBusses = 2;
  static constexpr unsigned kSampleStartDest = 428;  // the one parameter that a modulation bus moves

  static SynthNode* newSynthNode(MemoryManager*, NodeGraph*, PolyNode* pool);
  void reset() override;
  MediaBuffer* render(RenderContext*, MediaBuffer* silence) override;  // sources add into what it is offered

  unsigned addSubNode(Node*);
  unsigned addAmpEnvSubNode(EnvelopeNode*);
  unsigned addAmpEnvFanoutSubNode(Node*);
  unsigned addAudioSampleSubNode(SamplerSource*);
  unsigned addCvSrcSubNode(Node*);  // rendered in every block, whether or not the tail pulls it
  unsigned addSynthTailSubNode(Node*);
  bool hasSubNodes() const { return !subNodes_.empty(); }
  Node* getSubNode(unsigned index) const { return index < subNodes_.size() ? subNodes_[index] : nullptr; }
  SamplerSource* getAudioSampleNode() const { return sampler_; }
  PolyNode* getPolyNode() const { return pool_; }

  float getNoteNum() const { return note_; }
  void setNoteNum(float note) { note_ = note; }
  int getZone() const { return zone_; }
  void setZone(int zone) { zone_ = zone; }
  unsigned getFlags() const { return flags_; }
  void setFlags(unsigned flags) { flags_ = flags; }
  void setCvRenderOffset(unsigned slot) { startSlot_ = slot; }  // where in the next block the note begins

  bool isRunning() const { return ampEnvelope_ && ampEnvelope_->isRunning(); }
  unsigned getAmpEnvelopeStage() const { return ampEnvelope_ ? ampEnvelope_->getStage() : 0; }
  bool isReleased() const { return released_ || getAmpEnvelopeStage() == music::Envelope::kRelease; }
  bool isAborted() const { return aborted_; }

  void willBeReleasedAt(unsigned slot);  // the next release of its envelopes waits until then
  void abort(unsigned slot = 0);         // a quick release, there
  void abortHardStop();                  // free at once
  void ampEnvelopeDone(EnvelopeNode*) override { envelopeDone_ = true; }
  void notifyFree();

  // A bus takes one value of a sub-node in each block to a parameter. Ids of 0: none.
  void setModSrcId(unsigned bus, unsigned sourceId, unsigned subNode);
  void setModDestParam(unsigned bus, unsigned paramId);
  void setModAmount(unsigned bus, float amount);
  bool modBusActive(unsigned bus) const {
    return bus < kModBusses && busses_[bus].sourceId && busses_[bus].destination;
  }
  void handleModBus(unsigned bus);
  void handleModBusses();
  void setSampleStartPercent(float modulation);  // -1 to 1 sweeps the whole buffer

 private:
  struct ModBus {
    unsigned sourceId = 0, subNode = 0, destination = 0;
    float amount = 0;
    std::optional<float> lastValue;
  };
  template <class T>
  using List = std::vector<T*, PoolAllocator<T*>>;

  unsigned delayUntil(unsigned slot) const;
  void renderSound(RenderContext*, MediaBufferAudio& out);

  PolyNode* pool_ = nullptr;
  List<Node> subNodes_, cvSources_;
  List<EnvelopeNode> envelopes_;
  EnvelopeNode* ampEnvelope_ = nullptr;
  SamplerSource* sampler_ = nullptr;
  Node *ampFanout_ = nullptr, *tail_ = nullptr;
  ModBus busses_[kModBusses];

  float note_ = 0;
  int zone_ = kNoZone;
  unsigned flags_ = 0, startSlot_ = 0;
  bool hasSounded_ = false, released_ = false, aborted_ = false, envelopeDone_ = false;
};

}  // namespace quarlo_node
