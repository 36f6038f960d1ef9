#pragma once
#include <algorithm>
#include <cmath>

#include "model/music/units.h"

namespace music {

// A range of values on eight pads: four from the maximum down, four from the minimum up. The middle has no pad of its
// own. Each pad's eighth of the range can be shown on eight more.
struct ValueRows {
  static constexpr int kLast = 7, kAboveMiddle = 3, kBelowMiddle = 4;
  float min, max;

  float middle() const { return min + (max - min) / 2; }
  float perRow() const { return (max - min) / 8; }
  float perFineRow() const { return perRow() / 8; }
  bool isMiddle(float value) const { return value == middle() || min == max; }

  float valueOf(int row) const {
    return row <= kAboveMiddle ? max - float(row) * perRow() : min + float(kLast - row) * perRow();
  }
  float valueOf(int row, int fineRow) const {
    return valueOf(row) + float(row <= kAboveMiddle ? -fineRow : kLast - fineRow) * perFineRow();
  }

  int rowOf(float value) const {
    if (isMiddle(value)) return kAboveMiddle;
    const float below = (middle() - value) / perRow();
    return limited(below >= 0 ? kAboveMiddle + std::ceil(below - 0.5f) : std::round(kBelowMiddle + below));
  }
  int fineRowOf(float value, int row) const {
    constexpr float kRounding = 1e-3f;  // a value that a pad has set is on that pad
    if (min == max) return 0;
    const float above = (value - valueOf(row)) / perFineRow();
    return limited((value > middle() ? -above : kLast - above) + kRounding);
  }

 private:
  static int limited(float row) { return std::clamp(toWhole(row), 0, kLast); }
};

}  // namespace music
