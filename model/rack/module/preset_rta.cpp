/*
 * Keeps the recorded automation of one preset, a track for each parameter item, in a map that is
 * made when the first one is recorded. A parameter change finds or makes its track, goes on with
 * the take or begins another, and stores the event. Takes are later ended or cancelled, and
 * deleting and toggling work on the same map.
 */
#include "model/rack/document/rta_event_track.h"
#include "model/rack/module/preset.h"
#include "model/runtime/base/values.h"

namespace quarlo_model {

namespace {
constexpr unsigned kKeysForParam = 1000;  // files hold the tracks under these keys
// Parameter 109 with index 2 gets the key 109002. Keys stay distinct only while the index is below
// 1000.
constexpr int hashForRtaTrack(unsigned paramId, unsigned index) { return int(paramId * kKeysForParam + index); }
}  // namespace

RtaEventTrack* Preset::getRtaTrack(unsigned paramId, unsigned index) const {
  return rtaTracks_ ? rtaTracks_->get<RtaEventTrack>(hashForRtaTrack(paramId, index)) : nullptr;
}

void Preset::rtaRecordParamChange(double beat, double startBeat, unsigned recNumber, unsigned paramId, unsigned index,
                                  ParamValue value) {
  RtaEventTrack* track = getRtaTrack(paramId, index);
  if (!track) {
    if (!rtaTracks_) rtaTracks_ = HashMap::newHashMap(mm());
    track = RtaEventTrack::newRtaTrack(mm(), paramId, int(index));
    rtaTracks_->put(Integer::newInteger(mm(), hashForRtaTrack(paramId, index)), track);
  } else if (track->getRecNumber() == int(recNumber)) {
    // The same take goes on: its start beat and state stay as the first event set them.
    return track->rtaRecordParamEvent(beat, value);
  } else {  // a new take takes the place of the old one
    track->clearAllEvents();
    track->reset();
  }
  track->setRecStartTime(startBeat);
  track->setRecEndTime(-1);
  track->setRecNumber(int(recNumber));
  track->setState(RtaEventTrack::kRecording);
  track->rtaRecordParamEvent(beat, value);
}

void Preset::rtaEndRecordings(double beat) {
  forEachRtaTrack([beat](RtaEventTrack* track) {
    if (track->isRecording()) track->rtaRecordingEnded(float(beat));
  });
}

bool Preset::cancelAnyRtaRecordings() {
  std::vector<std::pair<unsigned, unsigned>, PoolAllocator<std::pair<unsigned, unsigned>>> recording;
  // Gathers ids only, because deleting a track changes the map that this loop walks.
  forEachRtaTrack([&](RtaEventTrack* track) {
    if (track->isRecording()) recording.emplace_back(track->getParamId(), unsigned(track->getParamIndex()));
  });
  for (const auto& [paramId, index] : recording) {
    if (mm()->isHeld()) {  // somebody reads the tracks: they stay, silent
      getRtaTrack(paramId, index)->setState(RtaEventTrack::kSilent);
    } else {
      deleteRtaParamTrack(paramId, index);
    }
  }
  // True also when the tracks were silenced and not deleted.
  return !recording.empty();
}

void Preset::deleteRtaParamTrack(unsigned paramId, unsigned index) {
  // The lookup answers null when there is no map, so remove() is reached only with one.
  if (getRtaTrack(paramId, index)) rtaTracks_->remove(Integer::newInteger(mm(), hashForRtaTrack(paramId, index)));
}

// One that plays silences them all; otherwise all play. Recordings go on.
void Preset::toggleRtaPlaybackForAllTracks() {
  // Looks at all tracks before changing one. With one playing and two silent, all three fall
  // silent; the next call makes all three play.
  bool anyPlays = false;
  forEachRtaTrack([&](RtaEventTrack* track) { anyPlays = anyPlays || track->getState() == RtaEventTrack::kPlaying; });
  forEachRtaTrack([&](RtaEventTrack* track) {
    if (!track->isRecording()) track->setState(anyPlays ? RtaEventTrack::kSilent : RtaEventTrack::kPlaying);
  });
}

}  // namespace quarlo_model
