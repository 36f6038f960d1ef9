/*
 * Packs the colours of all pads and function lights into one 50-byte MIDI system exclusive
 * message. Two three-bit colours share a byte: 5 and 3 give 5 | 3 << 3 = 29, and even 7 with 7
 * gives 63, below the 128 that data bytes must not reach.
 */
#pragma once
#include <array>
#include <cstdint>

#include "model/music/grid_pads.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

// All lights of a device that takes them in one message, three bits each.
struct RgbLedMap {
  std::array<uint8_t, music::kGridPads> pads{};  // row by row
  std::array<uint8_t, 7> functions{};

  constexpr std::array<uint8_t, 50> message() const {
    constexpr unsigned kRowPairs[][2] = {{0, 2}, {4, 6}, {1, 3}, {5, 7}};
    const auto pair = [](uint8_t low, uint8_t high) { return uint8_t(low | high << 3); };
    std::array<uint8_t, 50> bytes{midi::kSysEx, 0x00, 0x01, 0x61, 0x07, 0x04};
    size_t at = 6;
    for (unsigned column = music::kGridSize; column-- > 0;)
      for (const auto& [low, high] : kRowPairs)
        bytes[at++] = pair(pads[music::GridPad{low, column}.index()], pads[music::GridPad{high, column}.index()]);
    // With eight columns the pads end at byte 37, so these pairs land on 38, 40 and 42, and the
    // bytes between stay 0.
    for (size_t i = 0; i < 3; ++i) bytes[at + 2 * i] = pair(functions[i], functions[i + 3]);
    bytes[at + 8] = functions[6];
    bytes.back() = midi::kSysExEnd;
    return bytes;
  }
};

}  // namespace quarlo_model
