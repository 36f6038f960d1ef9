#pragma once
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_model {

// The changes of one parameter, recorded while the transport ran, played back in a loop. Lives on the render thread.
class RtaEventTrack : public Class<RtaEventTrack, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("rtat"), "RtaEventTrack", "RtaTrack"};
  enum State : int32_t { kSilent = 0, kRecording = 1, kPlaying = 2 };

  static RtaEventTrack* newRtaTrack(MemoryManager* mm, unsigned paramId, int paramIndex);
  void fields(Fields&) override;
  Object* clone() override { return copy(); }

  unsigned getParamId() const { return paramId_; }
  int getParamIndex() const { return paramIndex_; }
  double getRecStartTime() const { return recStartTime_; }
  void setRecStartTime(double beat) { recStartTime_ = beat; }
  double getRecEndTime() const { return recEndTime_; }
  void setRecEndTime(double beat) { recEndTime_ = beat; }
  int getRecNumber() const { return recNumber_; }
  void setRecNumber(int number) { recNumber_ = number; }
  int getState() const { return state_; }
  void setState(int state);
  bool isRecording() const { return state_ == kRecording; }
  float getTrackLength() const { return recEndTime_ > recStartTime_ ? float(recEndTime_ - recStartTime_) : 0; }
  unsigned getNumberOfEvents() const { return events_ ? unsigned(events_->size() / 2) : 0; }

  void clearAllEvents();
  void reset();

  void rtaRecordParamEvent(double beat, ParamValue value);
  void rtaRecordingEnded(float endBeat);  // the track plays at once

  // Playback up to a beat of the clock: whether the parameter changes since the last call, and to what.
  bool rtaValueAt(double beat, ParamValue& value);

 private:
  uint32_t paramId_ = 0;
  int32_t paramIndex_ = 0;
  double recStartTime_ = 0, recEndTime_ = 0;
  float lastLocalTime_ = 0;
  unsigned eventIndex_ = 0;  // recording: the next free entry; playback: the next to play
  int recNumber_ = 0;        // of the engine's recording that made the track
  int32_t state_ = kSilent;
  Ref<ParamValueArray> events_;  // by turns: beats since the start, the value
};

}  // namespace quarlo_model
