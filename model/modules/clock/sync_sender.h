#pragma once
#include <array>
#include <cstdint>
#include <span>

#include "model/modules/clock/smpte.h"
#include "model/modules/clock/sync_follower.h"
#include "platform/audio.h"
#include "platform/midi.h"

namespace music {

// Tells other programs where the clock is, as MIDI clock or time code. Render thread only.
class SyncSender {
 public:
  static constexpr size_t kMaxOutputs = 2;

  void start(SyncKind kind, int smpteFormat, std::span<platform::MidiOut* const> outputs, double beat, double tempo);
  void stop(uint64_t hostNs);  // also forgets the outputs

  // The straight beat position of each control frame of a block that runs. Jumps within it are sent on.
  void block(const platform::BlockTime& time, std::span<const double> beats, double msPerFrame, double tempo);

 private:
  void post(uint64_t dueNs, std::span<const uint8_t> message);
  void locate(double beat, double tempo);
  void sendClock(double dueNs, double frameNs, double beat);
  void sendTimeCode(double dueNs, double frameNs);
  void sendFullTimeCode(uint64_t dueNs);

  SyncKind kind_ = SyncKind::none;
  int smpteFormat_ = kDefaultSmpteFormat;
  std::array<platform::MidiOut*, kMaxOutputs> outputs_{};
  size_t numOutputs_ = 0;

  double beat_ = 0;                        // of the last frame sent
  int64_t nextTick_ = 0, startTick_ = -1;  // the tick before which start or continue is said, -1 once said
  double seconds_ = 0;                     // time code runs with the real time, whatever the tempo does
  int64_t nextQuarter_ = 0;
  bool saysPosition_ = false;
};

}  // namespace music
