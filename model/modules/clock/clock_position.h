#pragma once
#include <algorithm>
#include <cmath>

#include "model/music/units.h"

// What a running clock works out for each control frame.
namespace music {

inline float effectiveTempo(float tempo, float adjustInPercent) { return tempo * (1 + adjustInPercent * 0.01f); }

inline double beatsPerFrame(double tempo, double msPerFrame) { return tempo / 60000 * msPerFrame; }

// Frames add up to a whole beat but for their rounding. All who count beats must see it come in the same frame.
inline double onTheBeat(double beat) {
  constexpr double kRounding = 1e-7;
  return std::max(beat, std::floor(beat + kRounding));
}

// The beat that a hand means which switches something on within one: often it is a little early.
inline double meantBeat(double beat) {
  constexpr double kEarly = 0.25;
  return std::floor(beat + kEarly);
}

// The first frame after beat 0 always starts a beat.
inline bool isForcedBeat(double previous, double beat) { return previous == 0 && beat > 0; }
inline bool startsBeat(double previous, double beat) {
  return isForcedBeat(previous, beat) || toWhole(beat) > toWhole(previous);
}

struct BarPosition {
  int bar, beatInBar;  // both from 0
};
inline BarPosition barPosition(double beat, int beatsPerBar) {
  const int whole = toWhole(beat), length = beatsPerBar > 1 ? beatsPerBar : 1;
  return {whole / length, whole % length};
}

// Every so many beats, but not at the very start.
inline bool isHardSyncBeat(long long beat, int hardSync) {
  return hardSync > 0 && beat >= hardSync && beat % hardSync == 0;
}

// A jump that nobody announced, between the ends of two blocks.
inline bool isSurpriseLocate(double previous, double beat) {
  constexpr double kMostBeatsBack = 0.125, kMostBeatsAhead = 1;
  return beat < previous - kMostBeatsBack || beat > previous + kMostBeatsAhead;
}

struct BlockBeats {
  double start, perFrame;
};
// Follows a clock that is corrected all the time without ever stepping back: small differences are made up by
// running a little faster or slower over the next blocks, large ones are a jump.
inline BlockBeats chaseClock(double own, double reference, double perFrame, int frames) {
  if (isSurpriseLocate(own, reference) || frames <= 0) return {reference, perFrame};
  const double correction = (reference - own) / (8.0 * frames);
  const double limit = perFrame / 2;
  return {own, perFrame + (correction > limit ? limit : correction < -limit ? -limit : correction)};
}

}  // namespace music
