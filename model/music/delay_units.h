#pragma once
#include <algorithm>
#include <iterator>

#include "model/music/units.h"

// The length of a delay as a count of units: note values at the tempo, or times.
namespace music {

// In the order of the menu "DelayLengthUnit", from a 256th to a whole note.
inline constexpr double kBeatsPerDelayUnit[] = {1. / 64, 1. / 48,    1. / 32, 1. / 16, 1. / 8, 1. / 7, 1. / 6,
                                                1. / 5,  1. / 4,     1. / 3,  3. / 8,  1. / 2, 2. / 3, 3. / 4,
                                                1,       1.3333333f, 3. / 2,  2,       4};
enum DelayUnit : int { kDelaySixteenths = 8, kDelayTenthMillis = 19, kDelayMillis = 20 };
static_assert(std::size(kBeatsPerDelayUnit) == kDelayTenthMillis);

// An unknown unit counts as the nearest one, a tempo that stands still as a very slow one.
inline double framesPerDelayUnit(int unit, double framesPerSecond, float tempo) {
  if (unit >= kDelayMillis) return framesPerSecond * 0.001;
  if (unit == kDelayTenthMillis) return framesPerSecond * 0.0001;
  return framesPerSecond * 60 / limitValue(tempo, 1, 10000) * kBeatsPerDelayUnit[std::max(unit, 0)];
}

struct DelayFit {
  int maxUnits;     // that the line has room for; 1 at least
  unsigned frames;  // that sound
};

// A length that the line has no room for sounds as the most whole units that fit, so that it stays in rhythm.
inline DelayFit fitDelay(int length, double framesPerUnit, unsigned lineFrames) {
  const int maxUnits = std::max(toWhole(float(lineFrames / framesPerUnit)), 1);
  const int frames = toWhole(float(framesPerUnit * limitIntValue(length, 1, maxUnits)));
  return {maxUnits, std::min(unsigned(std::max(frames, 1)), lineFrames)};
}

}  // namespace music
