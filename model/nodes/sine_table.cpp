#include "model/nodes/sine_table.h"

#include <cmath>

namespace music {

const std::array<float, kSineTableSize> kSineTable = [] {
  std::array<float, kSineTableSize> table;
  // 4096 steps of this size add up to 6.28318, one turn in radians, so the last entry lies a step
  // before the turn.
  for (size_t i = 0; i < table.size(); ++i) table[i] = std::sin(static_cast<float>(i) * 0.0015339795f);
  return table;
}();

}  // namespace music
