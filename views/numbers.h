#pragma once
#include <cmath>
#include <limits>

// Towards zero; what doesn't fit becomes the nearest end, not a number becomes 0.
inline int toInt(double value) {
  using Limits = std::numeric_limits<int>;
  if (std::isnan(value)) return 0;
  if (value >= Limits::max()) return Limits::max();
  return value <= Limits::min() ? Limits::min() : int(value);
}
