#include "platform/vector.h"

// The release build turns these loops into vector instructions. "ivdep" holds because blocks are either the same or apart.
namespace platform {

void fill(float* out, float value, size_t count) noexcept {
  for (size_t i = 0; i < count; ++i) out[i] = value;
}

void add(float* out, const float* in, size_t count) noexcept {
#pragma GCC ivdep
  for (size_t i = 0; i < count; ++i) out[i] += in[i];
}

void addScaled(float* out, const float* in, float gain, size_t count) noexcept {
#pragma GCC ivdep
  for (size_t i = 0; i < count; ++i) out[i] += in[i] * gain;
}

void scale(float* out, const float* in, float gain, size_t count) noexcept {
#pragma GCC ivdep
  for (size_t i = 0; i < count; ++i) out[i] = in[i] * gain;
}

void multiply(float* out, const float* a, const float* b, size_t count) noexcept {
#pragma GCC ivdep
  for (size_t i = 0; i < count; ++i) out[i] = a[i] * b[i];
}

}  // namespace platform
