/*
 * Remembers which notes are sounding, one bit per channel and note, so that they can be ended
 * together. Outgoing messages pass through track; endAll then sends a note-off for each bit still
 * set and clears it.
 */
#pragma once
#include <array>
#include <bitset>
#include <cstdint>
#include <span>

#include "platform/midi_bytes.h"

namespace music {

// The notes that have gone out one way and have not ended.
class SentNotes {
 public:
  void track(std::span<const uint8_t> message) {
    const unsigned kind = message.size() == 3 ? midi::kindOf(message[0]) : 0;
    // A note-on with velocity 0 clears the bit, since MIDI treats it as a note-off.
    if (kind == midi::kNoteOn || kind == midi::kNoteOff)
      sounding_[midi::channelOf(message[0]) * midi::kNotes + (message[1] & midi::kDataBits)] =
          kind == midi::kNoteOn && message[2] > 0;
  }

  template <class Send>
  void endAll(Send send) {
    // Stops after the last set bit. `send` must not track new notes, or a bit set behind `i` would
    // keep the loop going past the end.
    for (unsigned i = 0; sounding_.any(); ++i) {
      if (!sounding_[i]) continue;
      sounding_[i] = false;
      send(std::array{uint8_t(midi::kNoteOff | i / midi::kNotes), uint8_t(i % midi::kNotes),
                      uint8_t(midi::kPlainVelocity)});
    }
  }

 private:
  std::bitset<midi::kChannels * midi::kNotes> sounding_;
};

}  // namespace music
