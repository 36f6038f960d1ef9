#pragma once
#include <algorithm>

#include "model/modules/sequencers/step_zone.h"

// Edits of whole patterns and random draws. `r` is a random value from 0 up to but not including 1.
namespace music {

struct ValueRange {
  float min, max;
};
inline constexpr int kBipolarRange = 4, kUnipolarRange = 5, kCustomRange = 999;
ValueRange rangeForScaleMode(int mode);

inline constexpr int kMostSteps = 128;  // that a sequence grows to by itself
int sizeForSteps(int steps);  // the next of 32, 64, 96 and 128

int roundedStep(const StepZone& zone, float r);  // the start and end steps come up half as often as the others
int randomInRange(float r, int min, int max);
int weightedOctave(float r);                                                   // 0 to 9, mostly in the middle
float movedValue(float value, float offset, float min, float max, float r);    // up or down, away from a near limit
int movedByRange(int value, int range, int min, int max, float r1, float r2);  // by 1 to `range`

// Cells of a generated pattern: their length between two limits, odd or even when asked for.
enum class CellParity { any, odd, even };
int cellLength(int low, int high, int activeLength, CellParity parity, float r);

// Repeats the first steps of a zone over the rest of it, in playing order. `copy(from, to)`.
template <class Copy>
void repeatCell(const StepZone& zone, int cellLength, Copy&& copy) {
  if (cellLength < 1) return;
  for (int i = cellLength; i < zone.count(); ++i) copy(zone.at(i % cellLength), zone.at(i));
}

// The same with pieces of random length, each from the start of the cell. A single last step stays as it was.
template <class Random, class Copy>
void repeatCellPieces(const StepZone& zone, int cellLength, Random&& random, Copy&& copy) {
  if (cellLength < 1) return;
  for (int position = cellLength; position < zone.count() - 1;) {
    const int length = std::min(randomInRange(random(), 1, cellLength), zone.count() - position);
    for (int i = 0; i < length; ++i) copy(zone.at(i), zone.at(position + i));
    position += length;
  }
}

}  // namespace music
