#pragma once
#include "model/music/units.h"
#include "model/nodes/envelope_node.h"
#include "model/nodes/voices/clip_reader.h"
#include "platform/midi_bytes.h"

namespace quarlo_node {

// The source of a voice that plays a sample held in memory. It adds into the buffer that it is offered.
// For a note: setCurrNote, calcVelocityAdjust, setPitchBend, reset.
class AudioClipNode : public Class<AudioClipNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("acln"), "AudioClipNode", "AudioClipNode"};
  // The two control sources may be null. At 1 they add two octaves, and half of the longest cross-fade.
  static AudioClipNode* newAudioClipNode(MemoryManager*, NodeGraph*, Node* tuneMod, Node* xfadeMod);
  void fields(Fields&) override;
  void offlineSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  void reset() override { reader_.restart(); }
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;

  void setTuneModNode(Node* source) { tuneMod_ = source; }
  void setXfadeModNode(Node* source) { xfadeMod_ = source; }
  EnvelopeNode* getAmpEnvNode() const { return ampEnvelope_; }
  void setAmpEnvNode(EnvelopeNode* envelope) { ampEnvelope_ = envelope; }  // stopped at the sample's end; not held

  void setAudioBuffers(const MediaBufferAudio* sample);  // not held; null: none
  void setAudioFileSampleRate(double rate) { tune(fileRate_, rate); }
  void setBaseNote(float note) { tune(baseNote_, note); }  // that plays the sample at its own pitch
  void setCurrNote(float note) { tune(note_, note); }
  void setCoarseTune(float semitones) { tune(coarseTune_, semitones); }
  void setPitchBend(float semitones) { tune(bend_, semitones); }
  void setCrossFadeParam(float amount) { tune(crossFade_, amount); }
  void setConstLoopPitch(bool on) { tune(constLoopPitch_, on); }
  void setLoopMode(bool loops) { reader_.setLooping(loops); }
  void setBounds(const music::ClipBounds& bounds) { reader_.setBounds(bounds); }

  void setVelocitySense(float sense) { velocitySense_ = sense; }
  void calcVelocityAdjust(float velocity);
  float playbackIndex() const { return float(reader_.position()); }

 private:
  template <class T>
  void tune(T& setting, T value) {
    if (std::exchange(setting, value) != value) updateCurrFreq();
  }
  void updateCurrFreq(float tuneOffset = 0, float crossFadeOffset = 0);
  const float* pull(Node* source, RenderContext*, MediaBuffer* scratch);

  Ref<Node> tuneMod_, xfadeMod_;
  Ref<MediaBuffer> tuneBuffer_, xfadeBuffer_;
  EnvelopeNode* ampEnvelope_ = nullptr;
  music::ClipReader reader_;
  double engineRate_ = music::kDefaultSampleRate, fileRate_ = music::kDefaultSampleRate;
  float baseNote_ = midi::kMiddleC, note_ = midi::kMiddleC, coarseTune_ = 0, bend_ = 0, crossFade_ = 0.25f;
  float velocitySense_ = 0, velocityGain_ = 1;
  bool constLoopPitch_ = false, modulated_ = false;
};

// Up to 45 dB less for the softest note. Both from 0 to 1.
float gainForVelocity(float velocity, float sense);

}  // namespace quarlo_node
