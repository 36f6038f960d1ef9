#pragma once
#include <array>
#include <cstddef>

namespace music {

inline constexpr size_t kSineTableSize = 4096;

// One cycle, filled before main starts; only read afterwards.
extern const std::array<float, kSineTableSize> kSineTable;

// Without interpolation, and within the table for any phase.
inline float sineOfCycle(float cycle) {
  const float index = cycle * (kSineTableSize - 1);
  return kSineTable[index > 0 ? static_cast<size_t>(index < kSineTableSize - 1 ? index : kSineTableSize - 1) : 0];
}

}  // namespace music
