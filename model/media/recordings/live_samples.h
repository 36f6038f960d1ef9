#pragma once
#include <cstddef>

namespace quarlo_model {

// Copies samples that the engine may be recording over: each is the old one or the new one.
[[gnu::noinline, gnu::no_sanitize("thread")]] inline void copyLiveSamples(const float* from, size_t count, float* to) {
  const volatile float* live = from;
  for (size_t i = 0; i < count; ++i) to[i] = live[i];
}

}  // namespace quarlo_model
