/*
 * Turns incoming MIDI clock or time code into a beat position, a tempo and notices to start, stop
 * or locate. The MIDI thread only queues messages; poll() takes them out on the render thread, and
 * the handler for the chosen kind moves tick_ on and gives arrival times to fit_. beatAt() and
 * tempo() then combine the two. For time code, setTempo() has to come before poll(), since beats
 * are derived from it.
 */
#include "model/modules/clock/sync_follower.h"

#include <algorithm>
#include <cstdlib>

#include "model/modules/clock/smpte.h"
#include "platform/midi_bytes.h"

namespace music {
namespace {

constexpr uint64_t kFreewheelNs = 250'000'000;

bool isSync(uint8_t status) {
  return status == midi::kQuarterFrame || status == midi::kSongPosition || status == midi::kTick ||
         status == midi::kStart || status == midi::kContinue || status == midi::kStop;
}
bool isFullTimeCode(std::span<const uint8_t> m) {
  return m.size() == 10 && m[0] == midi::kSysEx && m[1] == midi::kRealTimeSysEx && m[3] == midi::kTimeCode &&
         m[4] == midi::kFullTimeCode;
}

}  // namespace

void SyncFollower::bytesArrived(uint64_t hostNs, std::span<const uint8_t> message) noexcept {
  if (message.empty() || !(isSync(message[0]) || isFullTimeCode(message))) return;
  messages_.write([&](Message& slot) {
    slot = {hostNs, {}};
    // A full time code just fits into the ten bytes. Shorter messages leave zeros behind them.
    std::copy_n(message.begin(), std::min(message.size(), slot.bytes.size()), slot.bytes.begin());
  });
}

void SyncFollower::follow(SyncKind kind, int smpteFormat) {
  kind_ = kind;
  smpteFormat_ = receivedFormat_ = smpteFormat;
  fit_.clear();
  tick_ = -1;
  running_ = startsWithNextTick_ = false;
  nextPiece_ = 0;
  // Messages still waiting belong to the former source or kind and would move the new position.
  messages_.dropAll();
}

SyncNotice SyncFollower::poll(const platform::BlockTime& time) {
  SyncNotice notice;
  messages_.read([&](const Message& message) {
    if (kind_ == SyncKind::midiClock) handleClock(message, notice);
    if (kind_ == SyncKind::timeCode) handleTimeCode(message, notice);
  });
  // Time code has no stop message, so silence has to serve as one. At 30 frames a second, 250 ms
  // are 30 quarter frames missed.
  if (kind_ == SyncKind::timeCode && running_ && time.hostNs > fit_.newest() + kFreewheelNs) {
    running_ = false;
    nextPiece_ = 0;
    notice.stopped = true;
  }
  return notice;
}

void SyncFollower::start(SyncNotice& notice) {
  running_ = true;
  notice.started = true;
  notice.stopped = false;
}

void SyncFollower::locate(int64_t nextTick, SyncNotice& notice) {
  notice.located = true;
  notice.beat = static_cast<double>(nextTick) / ticksPerBeat();
}

void SyncFollower::handleClock(const Message& message, SyncNotice& notice) {
  switch (message.bytes[0]) {
    case midi::kTick:
      // Ticks are timed while stopped too, so the tempo can be known before the start.
      fit_.add(message.hostNs);
      if (startsWithNextTick_) start(notice);
      startsWithNextTick_ = false;
      if (running_) ++tick_;
      break;
    case midi::kStart:
      tick_ = -1;
      startsWithNextTick_ = true;
      locate(0, notice);
      break;
    case midi::kContinue:
      startsWithNextTick_ = true;
      break;
    case midi::kStop:
      notice.stopped = running_ || notice.stopped;
      running_ = startsWithNextTick_ = false;
      break;
    case midi::kSongPosition:  // in sixteenths
      // One less than the position, because the next tick adds one: 8 sixteenths give 47, and the
      // tick that follows is 48, beat 2.
      tick_ = midi::kTicksPerSixteenth * (message.bytes[1] + midi::kDataValues * message.bytes[2]) - 1;
      locate(tick_ + 1, notice);
      break;
  }
}

void SyncFollower::handleTimeCode(const Message& message, SyncNotice& notice) {
  const auto& bytes = message.bytes;
  if (bytes[0] == midi::kSysEx) {  // the sender has moved; it is not playing
    placeTimeCode(bytes[5], bytes[6], bytes[7], bytes[8], -1, notice);
    nextPiece_ = 0;
    return;
  }
  if (bytes[0] != midi::kQuarterFrame) return;
  fit_.add(message.hostNs);
  ++tick_;
  const int piece = bytes[1] >> 4;
  // A gap spoils the group, which then waits for a new piece 0. If this is piece 0 itself, the new
  // group starts right here.
  if (piece != nextPiece_) {
    nextPiece_ = 0;
    if (piece != 0) return;
  }
  pieces_[piece] = bytes[1] & 15;
  nextPiece_ = (piece + 1) % midi::kTimeCodePieces;
  constexpr int kLastPiece = midi::kTimeCodePieces - 1;
  if (piece != kLastPiece) return;

  const auto value = [&](int low) { return pieces_[low] + 16 * pieces_[low + 1]; };
  // Piece 7 comes seven quarter frames after piece 0, so the newest tick is 4 * frame + 7.
  placeTimeCode(value(6), value(4), value(2), value(0), kLastPiece, notice);  // the frame in which piece 0 was sent
  if (!running_) start(notice);
}

void SyncFollower::placeTimeCode(int hoursAndRate, int minutes, int seconds, int frames, int quarterFrames,
                                 SyncNotice& notice) {
  const int rateBits = hoursAndRate >> 5 & 3;
  // 30 and 29.97 share their rate bits, so the chosen format is kept when it matches and the
  // message decides only otherwise.
  receivedFormat_ = smpteRateBits(smpteFormat_) == rateBits ? smpteFormat_ : smpteFormatOfRateBits(rateBits);
  const int64_t frame = frameOfTimeCode({hoursAndRate & 31, minutes, seconds, frames}, receivedFormat_);
  const int64_t tick = 4 * frame + quarterFrames;
  // While running, being off by one tick is corrected silently in tick_; a greater difference is a
  // jump.
  if (!running_ || std::abs(tick - tick_) > 1) locate(std::max<int64_t>(tick, 0), notice);
  tick_ = tick;
}

double SyncFollower::ticksPerBeat() const {
  // At 30 frames a second and tempo 120, this is 4 * 30 * 60 / 120 = 60 ticks a beat.
  return kind_ == SyncKind::timeCode ? 4 * smpteFramesPerSecond(receivedFormat_) * 60 / tempo_ : midi::kTicksPerBeat;
}

double SyncFollower::tempo() const { return fit_.isReady() ? fit_.ticksPerSecond() * 60 / ticksPerBeat() : tempo_; }

double SyncFollower::beatAt(const platform::BlockTime& time) const {
  if (!running_) return static_cast<double>(tick_ + 1) / ticksPerBeat();
  constexpr double kMostTicksGuessed = 24;
  // The limit makes the position hold once ticks stay away, instead of running on with the old
  // tempo.
  const double sinceTick = std::clamp(fit_.ticksAt(time.hostNs), -kMostTicksGuessed, kMostTicksGuessed);
  return std::max(static_cast<double>(tick_) + sinceTick, 0.0) / ticksPerBeat();
}

}  // namespace music
