#pragma once
#include <memory>

#include "model/media/recordings/media_buffer_audio_ng.h"
#include "platform/time_pitch.h"

namespace quarlo_node {

// A read head on a buffer that may be recorded into meanwhile. Near the record head it plays what that has just
// overwritten, so no seam is heard where new and old audio meet. It never reads outside the buffer. Places are frames.
class TapNode {
 public:
  struct Loop {
    double start = 0, end = 1;  // whole frames, one at least; the end is not played
    bool wraps = true;          // else the head runs on
  };

  void fields(Fields& f) { f.own(buffer_); }
  void setMediaBufferAudio(MediaBufferAudioNg*);  // at its present length; null: none
  const Loop& getLoop() const { return loop_; }
  void setLoop(const Loop& loop) { loop_ = loop; }
  double getPhaseInc() const { return increment_; }
  void setPhaseInc(double increment) { increment_ = increment; }  // negative: backwards
  double getVoiceIndex() const { return position_; }
  void setVoiceIndex(double position) { position_ = position, sidetrackLevel_ = 0; }
  double rolloverVoiceIndex(double position) const;

  // Overwrites the frames, which are some of a pass of `passFrames`. A mono buffer plays on both sides.
  void render(float* left, float* right, unsigned frames, unsigned passFrames);

 private:
  using Frame = music::Sidetrack::Frame;
  template <class FrameAt>
  void read(float* left, float* right, unsigned frames, FrameAt);
  void readNearRecordHead(float* left, float* right, unsigned frames, unsigned passFrames);
  float sidetrackLevelFor(double distance, unsigned passFrames) const;

  Ref<MediaBufferAudioNg> buffer_;
  unsigned length_ = 0;
  Loop loop_;
  double position_ = 0, increment_ = 1;
  float sidetrackLevel_ = 0;  // 0: the buffer alone, 1: the side-track alone
};

// A tap that plays either plainly, or through a unit that sets speed and pitch apart. That unit reads far ahead: the
// place that counts is the one that is heard.
class VarTapNode final : private platform::TimePitch::Source {
 public:
  void fields(Fields& f) { tap_.fields(f); }
  void setupTimePitch(double sampleRate);  // takes milliseconds and the heap, as does destroying the tap then
  bool getPitchTimeMode() const { return unit_ != nullptr; }

  void setMediaBufferAudio(MediaBufferAudioNg* buffer) { tap_.setMediaBufferAudio(buffer); }
  const TapNode::Loop& getLoop() const { return tap_.getLoop(); }
  void setLoop(const TapNode::Loop& loop) { tap_.setLoop(loop); }
  void setPhaseIncAndSemitoneTune(double increment, double semitones);  // the increment has the semitones in it
  void setSpeed(double speed);                                          // of the unit
  double getPhaseInc() const { return unit_ ? tap_.getPhaseInc() * speed_ : tap_.getPhaseInc(); }
  double getVoiceIndex() const { return unit_ ? heard_ : tap_.getVoiceIndex(); }
  void setVoiceIndex(double position);

  void render(float* left, float* right, unsigned frames, unsigned passFrames);

 private:
  void pull(float* left, float* right, unsigned frames) override { tap_.render(left, right, frames, passFrames_); }

  TapNode tap_;
  std::unique_ptr<platform::TimePitch> unit_;
  double speed_ = 1, heard_ = 0;
  unsigned passFrames_ = 1;
};

}  // namespace quarlo_node
