/*
 * Sends the clock's position to up to two MIDI outputs, each message stamped with the time it is
 * due. start() and any jump go through locate(), which picks the next tick and quarter frame that
 * receivers can join at. block() then walks the control frames and sends what falls due in each,
 * interpolating between frames. MIDI clock follows the beats, while time code adds up real time in
 * seconds_.
 */
#include "model/modules/clock/sync_sender.h"

#include <algorithm>
#include <cmath>

#include "model/modules/clock/clock_position.h"
#include "model/modules/clock/smpte.h"
#include "platform/midi_bytes.h"

namespace music {
namespace {

constexpr uint64_t kLeadNs = 1'000'000;  // receivers need a moment between "start" and the first tick

uint64_t before(double dueNs, uint64_t lead) {
  // Both steps stop at 0, as an unsigned time would otherwise wrap round to a far later one.
  const auto due = static_cast<uint64_t>(std::max(dueNs, 0.0));
  return due > lead ? due - lead : 0;
}

}  // namespace

void SyncSender::start(SyncKind kind, int smpteFormat, std::span<platform::MidiOut* const> outputs, double beat,
                       double tempo) {
  kind_ = kind;
  smpteFormat_ = smpteFormat;
  numOutputs_ = std::min(outputs.size(), kMaxOutputs);
  // The pointers are kept and used by block() and stop(), so the outputs must live until stop() or
  // the next start().
  std::copy_n(outputs.begin(), numOutputs_, outputs_.begin());
  locate(beat, tempo);
}

void SyncSender::stop(uint64_t hostNs) {
  constexpr uint8_t kStop[] = {midi::kStop};
  // Has to precede the reset below, since post() goes by numOutputs_. Time code just falls silent.
  if (kind_ == SyncKind::midiClock) post(hostNs, kStop);
  numOutputs_ = 0;
}

void SyncSender::post(uint64_t dueNs, std::span<const uint8_t> message) {
  for (size_t i = 0; i < numOutputs_; ++i) outputs_[i]->post(dueNs, message);
}

void SyncSender::locate(double beat, double tempo) {
  // Beat 1.1 is 4.4 sixteenths, so the start moves up to the fifth, tick 30.
  beat_ = std::clamp(beat, 0.0, 1e9);
  // Others can only start on a sixteenth: the next one.
  startTick_ = nextTick_ = midi::kTicksPerSixteenth * static_cast<int64_t>(std::ceil(beat_ * 4 - 1e-6));
  // At tempo 120, beat 1.1 is 0.55 s. With 30 frames a second that is 8.25 pairs of frames, so the
  // ninth group begins at quarter frame 72, which is frame 18.
  seconds_ = beat_ * 60 / tempo;
  // A group of eight quarter frames starts on an even frame.
  nextQuarter_ =
      midi::kTimeCodePieces * static_cast<int64_t>(std::ceil(seconds_ * smpteFramesPerSecond(smpteFormat_) / 2 - 1e-6));
  saysPosition_ = true;
}

void SyncSender::block(const platform::BlockTime& time, std::span<const double> beats, double msPerFrame,
                       double tempo) {
  if (numOutputs_ == 0) return;
  const double frameNs = msPerFrame * 1e6;
  for (size_t i = 0; i < beats.size(); ++i) {
    const double dueNs = static_cast<double>(time.hostNs) + static_cast<double>(i) * frameNs;
    if (isSurpriseLocate(beat_, beats[i])) {
      constexpr uint8_t kStop[] = {midi::kStop};
      // Twice the lead, so that the stop arrives before the song position and the start that may
      // follow for this same frame.
      if (kind_ == SyncKind::midiClock) post(before(dueNs, 2 * kLeadNs), kStop);
      locate(beats[i], tempo);
    }
    if (kind_ == SyncKind::midiClock) sendClock(dueNs, frameNs, beats[i]);
    if (kind_ == SyncKind::timeCode) sendTimeCode(dueNs, frameNs);
    // Set last: until here beat_ is the previous frame's position, which the jump test and
    // sendClock() need.
    beat_ = beats[i];
  }
}

void SyncSender::sendClock(double dueNs, double frameNs, double beat) {
  constexpr uint8_t kTick[] = {midi::kTick}, kStart[] = {midi::kStart}, kContinue[] = {midi::kContinue};
  for (; static_cast<double>(nextTick_) <= beat * midi::kTicksPerBeat; ++nextTick_) {
    const double late = beat - static_cast<double>(nextTick_) / midi::kTicksPerBeat, step = beat - beat_;
    // Places the tick between the two frames. From beat 0.99 to 1.01, tick 24 lies 0.01 of 0.02
    // back, so half a frame before dueNs. Right after a jump step is 0 and nothing is divided.
    const double tickNs = dueNs - (step > 0 ? std::min(late / step, 1.0) * frameNs : 0);
    if (nextTick_ == startTick_) {
      const int64_t sixteenths = std::min<int64_t>(startTick_ / midi::kTicksPerSixteenth, midi::kHighestWideValue);
      const uint8_t position[] = {midi::kSongPosition, static_cast<uint8_t>(sixteenths % midi::kDataValues),
                                  static_cast<uint8_t>(sixteenths / midi::kDataValues)};
      // One nanosecond ahead of "continue", which resumes from this position. At 0 a plain start
      // says it all.
      if (sixteenths > 0) post(before(tickNs, kLeadNs + 1), position);
      post(before(tickNs, kLeadNs), sixteenths > 0 ? kContinue : kStart);
      startTick_ = -1;
    }
    post(before(tickNs, 0), kTick);
  }
}

void SyncSender::sendTimeCode(double dueNs, double frameNs) {
  // Tells receivers the place at once, ahead of the eight quarter frames that spell it out.
  if (saysPosition_) sendFullTimeCode(before(dueNs, kLeadNs));
  saysPosition_ = false;
  const double quartersPerSecond = 4 * smpteFramesPerSecond(smpteFormat_);
  const double end = seconds_ + frameNs * 1e-9;
  for (; static_cast<double>(nextQuarter_) < end * quartersPerSecond; ++nextQuarter_) {
    const int piece = static_cast<int>(nextQuarter_ % midi::kTimeCodePieces);
    // All eight pieces describe the frame in which piece 0 is sent: quarter frames 72 to 79 all
    // name frame 18.
    const TimeCode code = timeCodeOfFrame(nextQuarter_ / midi::kTimeCodePieces * 2, smpteFormat_);
    const int hours = code.hours | smpteRateBits(smpteFormat_) << 5;
    const int values[] = {code.frames, code.seconds, code.minutes, hours};
    // Even pieces carry the low four bits, odd ones the rest: 45 seconds go out as 13 in piece 2
    // and 2 in piece 3.
    const int nibble = values[piece / 2] >> (piece % 2 * 4) & 15;
    const uint8_t message[] = {midi::kQuarterFrame, static_cast<uint8_t>(piece << 4 | nibble)};
    const double wait = static_cast<double>(nextQuarter_) / quartersPerSecond - seconds_;
    post(before(dueNs + std::max(wait, 0.0) * 1e9, 0), message);
  }
  seconds_ = end;
}

void SyncSender::sendFullTimeCode(uint64_t dueNs) {
  const TimeCode code = timeCodeOfFrame(nextQuarter_ / 4, smpteFormat_);
  const uint8_t message[] = {midi::kSysEx,
                             midi::kRealTimeSysEx,
                             midi::kAllDevices,
                             midi::kTimeCode,
                             midi::kFullTimeCode,
                             static_cast<uint8_t>(code.hours | smpteRateBits(smpteFormat_) << 5),
                             static_cast<uint8_t>(code.minutes),
                             static_cast<uint8_t>(code.seconds),
                             static_cast<uint8_t>(code.frames),
                             midi::kSysExEnd};
  post(dueNs, message);
}

}  // namespace music
