/*
 * Folds the monotonic clock's seconds and nanoseconds into one number: 2 s and 5 ns give
 * 2'000'000'005.
 */
#include "platform/host_time.h"

#include <time.h>

namespace platform {

uint64_t hostTime() noexcept {
  timespec now{};
  clock_gettime(CLOCK_MONOTONIC, &now);
  return uint64_t(now.tv_sec) * 1'000'000'000u + uint64_t(now.tv_nsec);
}

}  // namespace platform
