/*
 * Holds the MIDI messages that a plug-in has sent, with their frames, and answers two questions
 * about such a record: when a status byte occurred and how many notes still sound at its end.
 */
#pragma once
#include <cstdint>
#include <map>
#include <ostream>
#include <vector>

// What a plug-in has sent, by the frames that its host has asked for since it began.
struct PlayedMidi {
  int64_t frame;
  std::vector<uint8_t> bytes;
  bool operator==(const PlayedMidi&) const = default;
  friend std::ostream& operator<<(std::ostream& out, const PlayedMidi& midi) {
    out << midi.frame << ":" << std::hex;
    for (const unsigned byte : midi.bytes) out << " " << byte;
    return out << std::dec;
  }
};

// Compares the whole status byte, channel included: 0x90 does not find 0x91.
inline std::vector<int64_t> framesOf(const std::vector<PlayedMidi>& played, uint8_t status) {
  std::vector<int64_t> frames;
  for (const PlayedMidi& midi : played)
    if (midi.bytes[0] == status) frames.push_back(midi.frame);
  return frames;
}

// The last message for a note decides, and a note-on with velocity 0 counts as off. Notes are kept
// apart by channel: 0x91 with note 60 has the key 1 * 128 + 60 = 188.
inline int notesLeftOn(const std::vector<PlayedMidi>& played) {
  std::map<int, bool> isOn;
  for (const auto& [frame, bytes] : played)
    if ((bytes[0] & 0xe0) == 0x80) isOn[(bytes[0] & 15) * 128 + bytes[1]] = bytes[0] >= 0x90 && bytes[2] > 0;
  int count = 0;
  for (const auto& [note, on] : isOn) count += on;
  return count;
}
