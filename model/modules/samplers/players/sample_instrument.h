#pragma once
#include "model/media/recordings/whole_sample.h"
#include "model/modules/samplers/players/player_ids.h"
#include "model/nodes/filters/filter_nodes.h"
#include "model/nodes/lfo_node.h"
#include "model/nodes/mixer_node.h"
#include "model/nodes/pan_vol_node.h"
#include "model/nodes/routing_nodes.h"
#include "model/nodes/voices/audio_clip_node.h"
#include "model/nodes/voices/poly_node.h"

namespace quarlo_module {

using namespace quarlo_model;

// One sample under eight voices, with a volume and a pan: a sample synth, or a part of a drum kit. A voice is
//
//   clip -> filter -> times the amplitude envelope
//
// with a second envelope on the filter, an LFO, and two slots that each take a source to the cutoff, the tuning or the
// cross-fade. Its nodes belong to the module's graph.
class SampleInstrument final : public quarlo_node::VoiceOwner, PlayerIds {
 public:
  static constexpr unsigned kVoices = 8, kModSlots = 2;
  static constexpr int kSources[] = {kNoSource,           kFromLfo,        kFromAmpEnvelope,
                                     kFromSecondEnvelope, kFromNoteNumber, kFromVelocity};
  static constexpr int kDestinations[] = {kNoDestination, kToCutoff, kToTuning, kToCrossFade};
  struct Modulation {
    int source = kNoSource, destination = kNoDestination;
    float amount = 0;
  };

  void addNodes(MemoryManager*, quarlo_node::NodeGraph*, const EngineContext*);  // first; the filter is off
  quarlo_node::PolyNode& pool() const { return *pool_; }
  bool isSounding() const { return pool_->getNumActiveVoices() > 0; }

  void setSample(const WholeSample&);       // which the module holds
  void set(unsigned paramId, float value);  // one of PlayerIds; others change nothing
  void setBounds(const music::ClipBounds&);
  void setModulation(unsigned slot, Modulation);
  void setPitchBend(float semitones);
  void setMute(bool mute) { output_->setMute(mute); }

  void playBaseNote(bool on);  // ends the note that it started, whatever the base note is by then
  void silence();
  void render(RenderContext*, MediaBufferAudio* out);

  void prepareSynthNodeNoteOn(quarlo_node::SynthNode*, MidiEvent*) override;
  void prepareSynthNodeNoteOff(quarlo_node::SynthNode*, MidiEvent*) override;

  struct Voice {
    quarlo_node::Node* sourceFor(int source, unsigned slot) const;

    quarlo_node::SynthNode* synth;
    quarlo_node::AudioClipNode* clip;
    quarlo_node::MultiFilterNode* filter;
    quarlo_node::EnvelopeNode *ampEnvelope, *secondEnvelope;
    quarlo_node::LfoNode* lfo;
    quarlo_node::Node *ampEnvelopeOut, *secondEnvelopeOut, *lfoOut;  // for any number of consumers, at control rate
    quarlo_node::ConstNode* noteValues[kModSlots];
    quarlo_node::MixerNode *toCutoff, *toTuning, *toCrossFade;  // an input for each slot
  };

 private:
  Voice newVoice(MemoryManager*, quarlo_node::NodeGraph*, const EngineContext*) const;
  const Voice& voiceOf(const quarlo_node::SynthNode*) const;

  quarlo_node::PolyNode* pool_ = nullptr;
  quarlo_node::PanVolNode* output_ = nullptr;
  Voice voices_[kVoices] = {};
  int sources_[kModSlots] = {};
  float baseNote_ = 60;
  std::optional<float> playedNote_;
};

}  // namespace quarlo_module
