#pragma once
#include <optional>

#include "model/music/units.h"
#include "model/nodes/voices/clip_reader.h"
#include "model/nodes/voices/synth_node.h"
#include "model/nodes/voices/tap_node.h"
#include "platform/midi_bytes.h"

namespace quarlo_node {

// The source of a live sampler's voice. Two heads take turns on a buffer that may change under them: one hands over to
// the other at the loop's seam, at the exact frame, and wherever playing has to jump. A head that is fading out keeps
// the buffer and the bounds that it had, so no change cuts through a fade. It overwrites the buffer that it is offered.
//
// For a note: the buffer and the settings in any order, and reset().
class AudioSampleNode : public Class<AudioSampleNode, SamplerSource> {
 public:
  static constexpr ClassInfo kClass{typeCode("aspn"), "AudioSampleNode", "AudioSampleNode"};
  // The two control sources may be null. At 1 they add two octaves, and half of the longest cross-fade.
  static AudioSampleNode* newAudioSampleNode(MemoryManager*, NodeGraph*, Node* tuneMod, Node* xfadeMod,
                                             bool pitchTimeMode);
  void fields(Fields&) override;
  void offlineSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  void reset() override;
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;
  void nodeIsFree(SynthNode*) override;

  void setAmpEnvNode(EnvelopeNode* envelope) { ampEnvelope_ = envelope; }  // stopped at a one-shot's end; not held
  void setMediaBufferAudio(MediaBufferAudioNg*);                           // null: none
  void quickFadeToBuffer(MediaBufferAudioNg*);  // or to its new length: to the same place in percent
  // Played as it is, in place of all else. Its length is that of the part of the pass.
  void setSourceBuffer(MediaBufferAudio* source) { source_ = source; }
  unsigned getBufferLenInSamples() const override { return length_; }

  void setAudioFileSampleRate(double rate) { fileRate_ = rate; }
  void setBaseNote(float note) { baseNote_ = note; }
  void setCurrNote(float note) { note_ = note; }
  void setCoarseTune(float semitones) { coarseTune_ = semitones; }
  void setSpeed(float speed) { speed_ = speed; }  // in the pitch and time mode
  void setDirection(float direction) { move(direction_, direction < 0 ? -1.f : 1.f); }
  void setLoopMode(bool loops) { move(looping_, loops); }
  void setConstLoopPitch(bool on) { constLoopPitch_ = on; }
  void setCrossFadeParam(float amount) { crossFade_ = amount; }             // of half the loop, 0 to 1
  void setQuickCrossFadeInSamples(float frames) { quickFrames_ = frames; }  // of jumps, and of a one-shot's end
  void setVelocityGain(float gain) { velocityGain_ = gain; }

  int getBoundsModeParam() const override { return boundsMode_; }
  void setBoundsModeParam(int mode) { boundsMode_ = mode; }
  float getSampleStartParam() const override { return bounds_.sampleStart; }
  float getLoopEndParam() const override { return bounds_.loopEnd; }
  void setBounds(const music::ClipBounds& bounds) { move(bounds_, bounds); }
  void setSampleStartParam(float percent) override { move(bounds_.sampleStart, percent); }
  void setLoopStartParam(float percent) override { move(bounds_.loopStart, percent); }
  void setLoopEndParam(float percent) override { move(bounds_.loopEnd, percent); }

  void setScrub(float percent);  // it jumps there; before a note's first block it begins there
  float playbackIndex() const override;

 private:
  struct Block {
    Block from(unsigned first) const { return {left + first, right + first, frames - first, passFrames}; }
    float *left, *right;
    unsigned frames, passFrames;
  };

  template <class T>
  void move(T& setting, T value) {
    moved_ |= !(std::exchange(setting, value) == value);
  }
  VarTapNode& active() { return heads_[active_]; }
  VarTapNode& other() { return heads_[!active_]; }

  double frameAt(float percent) const;
  TapNode::Loop loop() const;
  double entry() const;
  bool isOutside(double position) const;
  double distanceToEnd(const VarTapNode&) const;
  double seamFrames(const VarTapNode&) const;

  float firstValueOf(Node* source, RenderContext*);
  void updateCurrFreq(float tuneOffset, float crossFadeOffset);
  void place(VarTapNode&, double position);
  bool startJump();
  void play(VarTapNode&, const Block&, unsigned frames);
  unsigned renderAlone(const Block&);  // both answer how many frames they did
  unsigned crossFade(const Block&);

  Ref<Node> tuneMod_, xfadeMod_;
  Ref<MediaBuffer> cvBuffer_;
  Ref<MediaBufferAudio> otherOutput_, source_;
  Ref<MediaBufferAudioNg> buffer_, next_;
  unsigned length_ = 0;
  EnvelopeNode* ampEnvelope_ = nullptr;

  double engineRate_ = music::kDefaultSampleRate, fileRate_ = music::kDefaultSampleRate;
  float baseNote_ = midi::kMiddleC, note_ = midi::kMiddleC, coarseTune_ = 0, speed_ = 1, direction_ = 1,
        velocityGain_ = 1;
  float crossFade_ = 0.25f, modulatedCrossFade_ = 0.25f, quickFrames_ = 64;
  bool pitchTimeMode_ = false, looping_ = false, constLoopPitch_ = false;
  int boundsMode_ = 0;
  music::ClipBounds bounds_;
  bool moved_ = false;  // the active head doesn't know the bounds or the direction yet
  std::optional<float> scrub_;

  VarTapNode heads_[2];
  bool active_ = 0, begun_ = false, ended_ = false;
  struct Fade {
    double mix;   // 0: the active head alone, 1: the other
    double span;  // frames of the buffer that it takes
    bool quick;   // or the quick length, if that is sooner
  };
  std::optional<Fade> fade_;
};

}  // namespace quarlo_node
