#pragma once
#include <cstddef>

// Plain loops that the compiler vectorises. `in` may be `out`.
namespace music {

inline void scale(const float* in, float gain, float* out, size_t n) {
  for (size_t i = 0; i < n; ++i) out[i] = in[i] * gain;
}
inline void add(const float* in, float* inOut, size_t n) {
  for (size_t i = 0; i < n; ++i) inOut[i] += in[i];
}
inline void addScaled(const float* in, float gain, float* inOut, size_t n) {
  for (size_t i = 0; i < n; ++i) inOut[i] += in[i] * gain;
}

}  // namespace music
