/*
 * Records the changes of one parameter as pairs of offset and value, then plays them back as a
 * loop. The start time must be set before recording, since offsets count from it. eventIndex_
 * serves both phases, so rtaRecordingEnded sets it back to 0 before playback.
 */
#include "model/rack/document/rta_event_track.h"

#include <cmath>

namespace quarlo_model {

RtaEventTrack* RtaEventTrack::newRtaTrack(MemoryManager* mm, unsigned paramId, int paramIndex) {
  RtaEventTrack* track = make(mm);
  track->paramId_ = paramId;
  track->paramIndex_ = paramIndex;
  track->events_ = ParamValueArray::newArray(mm, 128);
  return track;
}

void RtaEventTrack::fields(Fields& f) {
  f.segment();
  f.u32(paramId_);
  f.s32(paramIndex_);
  f.f64(recStartTime_);
  f.f64(recEndTime_);
  f.requiredSoFar();
  f.ref(events_);
  f.s32(state_, kSilent);
  if (f.reading() && state_ != kPlaying) state_ = kSilent;  // a project saved during the recording
}

void RtaEventTrack::setState(int state) {
  debug("RtaEventTrack.setState: %d\n", state);
  state_ = state;
}

void RtaEventTrack::clearAllEvents() {
  if (events_) events_->clear();
}

void RtaEventTrack::reset() {
  eventIndex_ = 0;
  recStartTime_ = recEndTime_ = 0;
}

void RtaEventTrack::rtaRecordParamEvent(double beat, ParamValue value) {
  if (!events_) events_ = ParamValueArray::newArray(mm(), 128);
  const double offset = beat - recStartTime_;
  // A pair needs two free entries; testing for both at once keeps an offset from being stored
  // without its value.
  if (eventIndex_ + 2 > ParamValueArray::kMaxSize) return;
  events_->set(eventIndex_++, ParamValue(float(offset)));
  events_->set(eventIndex_++, value);
  debug("RtaTrack rec param event, paramId: %d atOffsetTime: %f, new idx: %d\n", int(paramId_), offset,
        int(eventIndex_));
}

void RtaEventTrack::rtaRecordingEnded(float endBeat) {
  recEndTime_ = endBeat;
  eventIndex_ = 0;
  setState(kPlaying);
  debug("RtaEventTrack.rtaRecEnded, start: %f end: %f\n", recStartTime_, recEndTime_);
}

bool RtaEventTrack::rtaValueAt(double beat, ParamValue& value) {
  const float length = getTrackLength();
  if (!(length > 0) || !events_) return false;
  // With a start of 8 and an end of 12, beat 17 gives (9 + 4) mod 4 = 1. Beat 2 gives (-6 + 4) mod
  // 4 = -2, which the next line lifts to 2.
  float local = std::fmod(float(beat - recStartTime_) + length, length);
  if (local < 0) local += length;
  // A smaller position than in the last call means that the loop has begun again.
  if (local < lastLocalTime_) {
    debug("RtaEventTrack, render, REWIND at localT: %f globalT: %f\n", double(local), beat);
    eventIndex_ = 0;
  }
  bool passed = false;
  // If several changes were passed since the last call, the latest value wins. A change exactly at
  // this position waits for a later call.
  for (; eventIndex_ + 1 < events_->size() && local > events_->get(eventIndex_).asFloat(); eventIndex_ += 2) {
    value = events_->get(eventIndex_ + 1);
    passed = true;
  }
  lastLocalTime_ = local;
  return passed;
}

}  // namespace quarlo_model
