#pragma once
#include <cmath>

namespace music {

struct LfoTime {
  float msPerFrame, tempo, beatsPerBar;
};

enum LfoUnit { kHertz, kSixteenths, kBeats, kBars, kWideRange };

inline constexpr float kShortestLfoCycle = 10;  // ms

// The cycle in milliseconds: `amount` is a frequency for kHertz, else a count of units.
inline float lfoCycle(int unit, float amount, const LfoTime& time) {
  float cycle = 1000 / amount;
  if (unit == kSixteenths) cycle = amount * 15000 / time.tempo;
  if (unit == kBeats) cycle = amount * 60000 / time.tempo;
  if (unit == kBars) cycle = time.beatsPerBar * (amount * 60000) / time.tempo;
  return cycle > kShortestLfoCycle ? cycle : kShortestLfoCycle;
}

}  // namespace music
