// Automation: what a controller does to a parameter while a take is recorded, and its playback.
#include "model/rack/document/rta_event_track.h"
#include "model/rack/module/standard_module.h"

namespace quarlo_model {

void StandardModule::rtaCheckParam(unsigned id, unsigned index, ParamValue value) {
  auto* context = as<RenderContext>(engineContext_);  // on the render thread it is the engine's own
  if (!context || context->rtaRecState != kRtaRecording || !context->clockBuffer ||
      !context->clockBuffer->getNumActiveElements())
    return;
  rtaMoves_.push_back({context->clockBuffer->beats()[0], context->rtaStartTime, context->rtaRecNumber, id, index,
                       getParamById(id, index), value});
  rtaRecordMoves();
}

// Into the tracks, unless somebody reads them: then the moves wait.
void StandardModule::rtaRecordMoves() {
  if (rtaMoves_.empty() || mm()->isHeld()) return;
  for (const RtaMove& move : rtaMoves_) {
    const RtaEventTrack* track = currPreset_->getRtaTrack(move.id, move.index);
    if (!track || track->getRecNumber() != int(move.recNumber)) {  // a take begins with the value that there was
      currPreset_->rtaRecordParamChange(move.start, move.start, move.recNumber, move.id, move.index, move.before);
      engineContext_->rtaReportUpdateNeeded = true;
    }
    currPreset_->rtaRecordParamChange(move.beat, move.start, move.recNumber, move.id, move.index, move.value);
  }
  rtaMoves_.clear();
}

void StandardModule::rtaRender(RenderContext* context) {
  rtaRecordMoves();
  if (context->rtaRecState == kRtaEnded) currPreset_->rtaEndRecordings(context->rtaEndTime);  // a host's stop ends one
  if (!context->transportRunning) return;
  if (!context->clockBuffer || !context->controlFrames) return;
  const double beat = context->clockBuffer->beats()[context->controlFrames - 1];
  currPreset_->forEachRtaTrack([&](RtaEventTrack* track) {
    if (track->getState() != RtaEventTrack::kPlaying) return;
    if (context->rtaPlayCounter++ >= context->maxRtaTracksAllowed) return;
    ParamValue value;
    if (track->rtaValueAt(beat, value))
      setParamById(track->getParamId(), unsigned(std::max(0, track->getParamIndex())), value,
                   {.origin = Origin::kPlayed});
  });
}

void StandardModule::deleteRtaParamTrack(unsigned id, unsigned index) { currPreset_->deleteRtaParamTrack(id, index); }

void StandardModule::toggleRtaPlaybackForTrack(unsigned id, unsigned index) {
  if (RtaEventTrack* track = currPreset_->getRtaTrack(id, index); track && !track->isRecording())
    track->setState(track->getState() == RtaEventTrack::kPlaying ? RtaEventTrack::kSilent : RtaEventTrack::kPlaying);
}

void StandardModule::toggleRtaPlaybackForAllTracks() {
  currPreset_->toggleRtaPlaybackForAllTracks();
  if (engineContext_) engineContext_->rtaReportUpdateNeeded = true;
}

}  // namespace quarlo_model
