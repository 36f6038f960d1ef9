#pragma once
#include <array>

namespace quarlo_model {

// The share of a module's values that chance may touch: a little, some, much, all.
inline constexpr std::array kRandomizeAmounts = {0.15f, 0.3f, 0.6f, 1.0f};

}  // namespace quarlo_model
