#pragma once
#include <cstdint>

namespace platform {

// Monotonic nanoseconds. Any thread, the render thread too; never fails.
uint64_t hostTime() noexcept;
inline constexpr double kHostTicksPerSecond = 1e9;

}  // namespace platform
