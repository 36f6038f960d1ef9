#pragma once
#include "model/media/recordings/whole_sample.h"
#include "model/modules/samplers/players/player_ids.h"
#include "model/modules/samplers/voice_chain.h"
#include "model/nodes/pan_vol_node.h"
#include "model/nodes/voices/audio_clip_node.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

using namespace quarlo_model;

// One sample under eight voices (and some for notes that fade), with a volume and a pan: a sample synth, or a part of a
// drum kit. Its nodes belong to the module's graph.
class SampleInstrument final : public quarlo_node::VoiceOwner, PlayerIds {
 public:
  static constexpr unsigned kVoices = 8, kMostFading = 4, kModSlots = VoiceChain::kModSlots;
  static constexpr int kSources[] = {kNoSource,           kFromLfo,        kFromAmpEnvelope,
                                     kFromSecondEnvelope, kFromNoteNumber, kFromVelocity};
  static constexpr int kDestinations[] = {kNoDestination, kToCutoff, kToTuning, kToCrossFade};
  using Modulation = VoiceChain::Modulation;

  // First; the filter is off. So many notes that gave way to others at once can fade.
  void addNodes(MemoryManager*, quarlo_node::NodeGraph*, const EngineContext*, unsigned numFading);
  quarlo_node::PolyNode& pool() const { return *pool_; }
  bool isSounding() const { return pool_->getNumActiveVoices() > 0; }

  void setSample(const WholeSample&);       // which the module holds
  void set(unsigned paramId, float value);  // one of PlayerIds; others change nothing
  void setBounds(const music::ClipBounds&);
  void setModulation(unsigned slot, Modulation);
  void setPitchBend(float semitones);
  void setMute(bool mute) { output_->setMute(mute); }

  void playBaseNote(bool on);  // ends the note that it started, whatever the base note is by then
  bool playsBaseNote() const { return playedNote_.has_value(); }
  void silence();  // a quick release
  void render(RenderContext*, MediaBufferAudio* out);

  void prepareSynthNodeNoteOn(quarlo_node::SynthNode*, MidiEvent*) override;
  void prepareSynthNodeNoteOff(quarlo_node::SynthNode*, MidiEvent*) override;

  struct Voice : VoiceChain {
    quarlo_node::AudioClipNode* clip = nullptr;
  };

 private:
  const Voice& voiceOf(const quarlo_node::SynthNode*) const;
  std::span<Voice> voices() { return {voices_, pool_->numSynthNodes()}; }

  quarlo_node::PolyNode* pool_ = nullptr;
  quarlo_node::PanVolNode* output_ = nullptr;
  Voice voices_[kVoices + kMostFading] = {};
  float baseNote_ = midi::kMiddleC;
  std::optional<float> playedNote_;
};

}  // namespace quarlo_module
