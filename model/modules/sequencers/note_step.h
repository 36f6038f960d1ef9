#pragma once
#include <cstdlib>

#include "model/music/units.h"

// What a note step sends, and what a recorded note leaves in it.
namespace music {

inline constexpr float kHumanizedVelocity = 0.07f, kHumanizedTiming = 0.05f;  // depth of a full "Humanize"

// `humanize` is the modulation already scaled by its depth; it never silences a note.
inline float humanizedVelocity(float velocity, float humanize) {
  if (humanize != 0 && velocity > 0) {
    velocity += humanize;
    if (velocity <= 0) velocity = 0.02f;
  }
  return limitValue(velocity, 0, 1);
}
inline float stepVelocity(float lane, float adjust, float input, float humanize = 0) {
  return humanizedVelocity((lane - 0.5f) * adjust + 0.5f + input, humanize);
}

// A note played in the second half of a step belongs to the next one.
inline bool belongsToNextStep(double timeRemaining, double stepTime) { return timeRemaining / stepTime < 0.5; }

inline float recordedGate(double timeRemaining, double stepTime) {
  return limitValue(static_cast<float>(1 - timeRemaining / stepTime), 0.1f, 1);
}
inline int recordedInterval(float note, int baseNote, float min, float max) {
  return limitIntValue(toWhole(note) - baseNote, toWhole(min), toWhole(max));
}
enum PitchRange : int { kOneOctave, kTwoOctaves, kFourOctaves };  // up and down
inline PitchRange rangeForInterval(int interval) {                // the narrowest that shows it
  return std::abs(interval) > 24 ? kFourOctaves : std::abs(interval) > 12 ? kTwoOctaves : kOneOctave;
}

}  // namespace music
