#pragma once
#include <algorithm>

#include "platform/midi_bytes.h"

// The keys and velocities that a zone answers to, and what a drag in the key map makes of them.
struct KeyRange {
  static constexpr int kHighestNote = midi::kHighestNote, kVelocitySteps = midi::kHighestDataByte;
  static constexpr float kLeastVelocityRange = 0.05f;
  enum Grip { NoGrip, Move, LeftEdge, RightEdge, TopEdge, BottomEdge };

  int minNoteNum = 0, maxNoteNum = 0;
  float minVel = 0, maxVel = 0;
  bool operator==(const KeyRange&) const = default;

  // A zone that is moved stops at the edge as a whole: it keeps its size.
  KeyRange dragged(Grip grip, int notes, int velocitySteps) const {
    const auto held = [](auto value, auto low, auto high) { return std::max(std::min(value, high), low); };
    const float up = float(velocitySteps) / kVelocitySteps;
    KeyRange to = *this;
    if (grip == Move) {
      const int right = held(notes, -minNoteNum, kHighestNote - maxNoteNum);
      const float rise = held(up, -minVel, 1 - maxVel);
      to = {minNoteNum + right, maxNoteNum + right, minVel + rise, std::min(maxVel + rise, 1.f)};
    }
    if (grip == LeftEdge) to.minNoteNum = held(minNoteNum + notes, 0, maxNoteNum);
    if (grip == RightEdge) to.maxNoteNum = held(maxNoteNum + notes, minNoteNum, kHighestNote);
    if (grip == TopEdge) to.maxVel = std::min(std::max(maxVel + up, minVel + kLeastVelocityRange), 1.f);
    if (grip == BottomEdge) to.minVel = held(minVel + up, 0.f, maxVel - kLeastVelocityRange);
    return to;
  }
};
