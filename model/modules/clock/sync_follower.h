#pragma once
#include <array>
#include <cstdint>
#include <span>

#include "model/modules/clock/smpte.h"
#include "model/modules/clock/tick_fit.h"
#include "model/music/units.h"
#include "model/runtime/base/slot_ring.h"
#include "platform/audio.h"
#include "platform/midi_bytes.h"

namespace music {

enum class SyncKind { none, midiClock, timeCode };

struct SyncNotice {
  bool started = false, stopped = false, located = false;  // a start clears a stop that came before it
  double beat = 0;                                         // where it located to, which may be a moment ago
};

// Follows another program's MIDI clock or time code.
class SyncFollower {
 public:
  // MIDI thread: keeps the message for the next poll, nothing else.
  void bytesArrived(uint64_t hostNs, std::span<const uint8_t> message) noexcept;

  // All others: render thread.
  void follow(SyncKind kind, int smpteFormat);
  void setSmpteFormat(int format) { smpteFormat_ = format; }  // from the next whole time code on
  void setTempo(double tempo) { tempo_ = tempo; }             // time code carries none
  SyncNotice poll(const platform::BlockTime& time);

  double tempo() const;
  double beatAt(const platform::BlockTime& time) const;  // holds while stopped, and soon after the ticks end

 private:
  struct Message {
    uint64_t hostNs;
    std::array<uint8_t, 10> bytes;
  };
  static constexpr uint32_t kRoom = 1024;  // a long block of the fastest clock and time code

  void handleClock(const Message& message, SyncNotice& notice);
  void handleTimeCode(const Message& message, SyncNotice& notice);
  void placeTimeCode(int hoursAndRate, int minutes, int seconds, int frames, int quarterFrames, SyncNotice& notice);
  void start(SyncNotice& notice);
  void locate(int64_t nextTick, SyncNotice& notice);
  double ticksPerBeat() const;

  quarlo_base::SlotRing<Message, kRoom> messages_;

  SyncKind kind_ = SyncKind::none;
  int smpteFormat_ = kDefaultSmpteFormat, receivedFormat_ = kDefaultSmpteFormat;
  double tempo_ = kDefaultTempo;
  TickFit fit_;
  int64_t tick_ = -1;  // number of the newest tick since position 0; stopped, the next one plays
  bool running_ = false, startsWithNextTick_ = false;
  std::array<uint8_t, midi::kTimeCodePieces> pieces_{};
  int nextPiece_ = 0;
};

}  // namespace music
