/*
 * Holds the state of a render pass, runs the recording of takes and answers a hosted unit's
 * questions about the transport. Requests to start or stop a take are queued, and renderRta
 * carries them out once their beat or bar arrives. The transport answers all build on
 * KEGetBeatAndTempo, which moves the beat of the pass on to the part that renders.
 */
#include "model/media/render_context.h"

#include <cmath>

#include "model/media/engine_domain.h"

namespace quarlo_model {

Object* RenderContext::clone() {
  RenderContext* clone = newRenderContext(mm(), engine);
  clone->setRates(sampleRate, controlRate, audioBufferLength);
  clone->controlBufferLength = controlBufferLength;
  clone->passHostTime = passHostTime;
  clone->audioFrames = audioFrames;
  clone->controlFrames = controlFrames;
  clone->audioFrameOffset = audioFrameOffset;
  clone->transportRunning = transportRunning;
  clone->midiSampleOffset = midiSampleOffset;
  clone->reflectLearnedParams = reflectLearnedParams;
  return clone;
}

// A beat may begin inside a pass, so a time of 7.98 has to become 8.
double RenderContext::calcRtaTimeFor(double time, bool quantize) { return quantize ? std::round(time) : time; }

bool RenderContext::rtaRecordsOrWill() const {
  return rtaQueuedState == kRtaStartQueued || (rtaRecState == kRtaRecording && rtaQueuedState != kRtaStopQueued);
}

void RenderContext::setRtaRecording(bool on) {
  if (on) return setRtaQueuedState(kRtaStartQueued);
  // With no take running, endRta only drops a start that still waits.
  if (rtaRecState != kRtaRecording) return endRta();
  rtaQueuedState = kRtaStopQueued;  // until then its beats count on
}

void RenderContext::renderRta() {
  const bool newBeat = newBeatOffset >= 0;
  const bool onGrid = (rtaQuantizeMode == kRtaOnBeat && newBeat) || (rtaQuantizeMode == kRtaOnBar && newBar);
  const auto timeNow = [&] { return calcRtaTimeFor(passBeat, rtaQuantizeMode != kRtaImmediate); };

  if (rtaQueuedState == kRtaStartQueued) {
    // Counts down to the next bar: in a bar of 4, beats 4, 5, 6 and 7 give 3, 2, 1 and 0.
    if (newBeat && rtaQuantizeMode == kRtaOnBar && beatsPerBar)
      rtaBeatCounter = int(beatsPerBar) - int(std::fmod(std::floor(passBeat), beatsPerBar)) - 1;
    if (rtaQuantizeMode == kRtaImmediate || onGrid) {
      rtaRecState = kRtaRecording;
      rtaStartTime = timeNow();
      rtaEndTime = -1;
      ++rtaRecNumber;
      rtaQueuedState = kRtaNothingQueued;
      rtaStopOnBeat_ = false;
    }
  }
  // This comes before the stop below, so a take that ends there stays kRtaEnded until the next
  // call.
  if (rtaRecState == kRtaEnded) rtaRecState = kRtaIdle;
  if (rtaRecState == kRtaRecording) {
    if (newBeat) rtaBeatCounter = int(passBeat - rtaStartTime) + 1;
    // A take of 4 beats that began at 8 ends in the first pass that reaches 12. The flag lets the
    // stop go through in this same call, even when takes otherwise end on a bar.
    if (passBeat - rtaStartTime >= rtaAutoRecordLength && rtaQueuedState != kRtaStopQueued) {
      rtaQueuedState = kRtaStopQueued;
      rtaStopOnBeat_ = true;
    }
  }
  if (rtaQueuedState == kRtaStopQueued && (rtaQuantizeMode == kRtaImmediate || rtaStopOnBeat_ || onGrid)) {
    rtaRecState = kRtaEnded;
    rtaEndTime = timeNow();
    rtaQueuedState = kRtaNothingQueued;
    rtaBeatCounter = -1;
    rtaStopOnBeat_ = false;
  }
}

void RenderContext::endRta() {
  if (rtaRecState == kRtaRecording) {
    rtaRecState = kRtaEnded;
    rtaEndTime = calcRtaTimeFor(passBeat, rtaQuantizeMode != kRtaImmediate);
    if (rtaEndTime <= rtaStartTime) rtaEndTime = rtaStartTime + 1;  // without a length it would never play
  }
  setRtaQueuedState(kRtaNothingQueued);
}

bool RenderContext::getForwardMidi() const { return engine && rewireMode && engine->getForwardMidiToScheduler(); }

void RenderContext::forwardMidi(const MediaBuffer& midi, MidiOutputEndpoint* endpoint) {
  if (!engine) return error("RenderContext.forwardMidi, no engine!\n");
  engine->forwardMidi(midi, endpoint);
}

// Half a second into the pass at tempo 120 adds one beat. While the transport stands, the offset
// adds nothing.
BeatAndTempo KEGetBeatAndTempo(const RenderContext& c) {
  const double secondsIntoPass = c.transportRunning ? c.audioFrameOffset / c.sampleRate : 0;
  return {c.currentBeat + secondsIntoPass * c.tempo / 60, c.tempo};
}

// The position assumes the current tempo from beat 0 on: beat 4 at tempo 120 and 48000 frames a
// second is frame 96000.
TransportState KEGetTransportState(const RenderContext& c) {
  return {c.transportRunning, c.transportChanged, c.sampleRate * KEGetBeatAndTempo(c).beat / (c.tempo / 60.0)};
}

MusicalTimeLocation KEGetMusicalTimeLocation(const RenderContext& c) {
  const double beat = KEGetBeatAndTempo(c).beat, whole = std::floor(beat);
  // Right on a beat the next one is a whole beat away, not 0. Beat 2.25 leaves 0.75, which is
  // 18000 frames at tempo 120 and 48000 a second.
  const double toNext = beat == whole ? 1 : whole + 1 - beat;
  // Zero beats per bar count as 1, since the downbeat is found by dividing by them.
  const unsigned perBar = c.beatsPerBar ? c.beatsPerBar : 1;
  return {uint32_t(toNext * 60 * c.sampleRate / c.tempo), float(perBar), 4, perBar * std::floor(whole / perBar)};
}

}  // namespace quarlo_model
