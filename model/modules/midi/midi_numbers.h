/*
 * Turns settings into the numbers that MIDI bytes carry, limiting each one first so that nothing
 * out of range reaches a message.
 */
#pragma once
#include <cmath>

#include "model/music/units.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

inline constexpr float kReleaseVelocity = 0.5f;

inline unsigned channelField(int fromOne) { return unsigned(music::limitIntValue(fromOne, 1, midi::kChannels) - 1); }
inline unsigned dataByteOf(int number) { return unsigned(music::limitIntValue(number, 0, midi::kHighestDataByte)); }
// With 127 as the highest data byte, a share of 0.5 gives 63.5 and rounds to 64.
inline int wireValueOf(float share) { return int(std::round(music::limitValue(share, 0, 1) * midi::kHighestDataByte)); }

}  // namespace quarlo_module
