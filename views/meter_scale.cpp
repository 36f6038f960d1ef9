/*
 * Turns decibels into a meter position through a table computed at the program's start, so that a
 * reading needs no exponential or root.
 */
#include "views/meter_scale.h"

#include <array>
#include <cmath>

namespace {

constexpr int kSize = 400;
constexpr float kMinDecibels = -80, kResolution = kMinDecibels / (kSize - 1), kScale = 1 / kResolution;

const std::array<float, kSize> kTable = [] {
  std::array<float, kSize> table;
  const double floor = dbToAmp(kMinDecibels), range = 1 / (1 - floor);
  for (int i = 0; i < kSize; ++i) {
    const double share = (dbToAmp(i * kResolution) - floor) * range;
    table[i] = float(std::sqrt(std::max(share, 0.0)));  // rounding takes the last entry a hair below the floor
  }
  return table;
}();

}  // namespace

// The factor is log2(10) / 20, so -20 dB gives 0.1.
double dbToAmp(double decibels) { return std::exp2(decibels * 0.16609640474436813); }

float meterValueAt(float decibels) {
  if (!(decibels >= kMinDecibels)) return 0;  // not a number, too
  if (decibels >= 0) return 1;
  // Both factors are negative, so the index isn't: -40 dB gives 199.5, cut to 199.
  return kTable[int(decibels * kScale)];
}
