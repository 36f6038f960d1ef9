#pragma once
#include <algorithm>
#include <optional>

#include "platform/midi_bytes.h"

// Which keys play a slice. Its zone and its note in the MIDI clip both follow from here, so the clip plays the slices.
namespace music {

enum class SliceAssignMode { Chromatic, WhiteKeys, Channels };

struct SliceAssignment {
  SliceAssignMode mode;
  int startNote, channel;  // channel -1: any
};

struct SliceKeys {
  int lowNote, highNote, channel;
  bool tracksPitch;
  std::optional<int> clipNote;  // none: the slice lies above the last key

  int clipChannel() const { return std::max(channel, 0); }
};

inline SliceKeys keysOfSlice(int slice, const SliceAssignment& assignment) {
  constexpr int kOctave = 12, kDegrees = 7;
  constexpr int kMajor[kDegrees] = {0, 2, 4, 5, 7, 9, 11};
  const auto playable = [](int note) {
    return note >= 0 && note <= midi::kHighestNote ? std::optional(note) : std::nullopt;
  };
  const auto oneKey = [&](int note) { return SliceKeys{note, note, assignment.channel, false, playable(note)}; };
  const int start = assignment.startNote;
  switch (assignment.mode) {
    case SliceAssignMode::Chromatic:
      return oneKey(start + slice);
    case SliceAssignMode::WhiteKeys:
      return oneKey(start + kOctave * (slice / kDegrees) + kMajor[slice % kDegrees]);
    case SliceAssignMode::Channels:
      return {0, midi::kHighestNote, slice % midi::kChannels, true, playable(start)};
  }
  return {0, midi::kHighestNote, assignment.channel, false, playable(start)};
}

}  // namespace music
