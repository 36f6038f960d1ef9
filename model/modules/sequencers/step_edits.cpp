/*
 * Random draws and table lookups for pattern edits, without state: the caller passes in each
 * random value, so equal arguments give equal results. Most draws of whole numbers go through
 * randomInRange, whose rounding gives its two outer values half the chance of the others.
 */
#include "model/modules/sequencers/step_edits.h"

#include <cmath>
#include <iterator>

namespace music {

ValueRange rangeForScaleMode(int mode) {
  // The mode is the index, so kBipolarRange (4) has to stay at -1 to 1 and kUnipolarRange (5) at 0
  // to 1. Other modes outside the table, kCustomRange among them, get the first entry.
  constexpr ValueRange kRanges[] = {{-12, 12}, {-24, 24}, {-48, 48}, {1, 16}, {-1, 1}, {0, 1},
                                    {1, 4},    {1, 8},    {1, 32},   {1, 64}, {0, 127}};
  return kRanges[mode >= 0 && mode < int(std::size(kRanges)) ? mode : 0];
}

int sizeForSteps(int steps) { return steps < 32 ? 32 : steps < 64 ? 64 : steps < 96 ? 96 : kMostSteps; }

int roundedStep(const StepZone& zone, float r) {
  const int index = randomInRange(r, 0, zone.count() - 1);
  if (!zone.wraps()) return zone.start + index;
  // Counts in lane order: with 16 steps, start 14 and end 1, the indexes 0 to 3 give the steps 0,
  // 1, 14 and 15.
  return index <= zone.end ? index : zone.start + index - zone.end - 1;
}

int randomInRange(float r, int min, int max) {
  return min + static_cast<int>(std::round(r * static_cast<float>(max - min)));
}

int weightedOctave(float r) {
  constexpr float kBounds[] = {3, 6, 13, 28, 58, 98, 128, 143, 150};
  // The bounds are running sums of weights out of 153. An r of 0.5 gives 76.5, which lies below 98
  // and so answers 5; from 150 on the answer is 9.
  return static_cast<int>(std::upper_bound(std::begin(kBounds), std::end(kBounds), r * 153) - kBounds);
}

float movedValue(float value, float offset, float min, float max, float r) {
  if (r >= 0.5f) return value + offset > max ? value - offset : value + offset;
  return value - offset < min ? value + offset : value - offset;
}

int movedByRange(int value, int range, int min, int max, float r1, float r2) {
  const int move = randomInRange(r2, 1, range);
  // Limited after the move, so a value already at a limit can stay where it is.
  return limitIntValue(r1 > 0.5f ? value + move : value - move, min, max);
}

int cellLength(int low, int high, int activeLength, CellParity parity, float r) {
  int length = std::min(randomInRange(r, low, high), activeLength);
  if (parity == CellParity::any) return length;
  if ((length % 2 != 0) != (parity == CellParity::odd)) ++length;
  return length > high ? low : length;
}

}  // namespace music
