#pragma once
#include <cstddef>

// Arithmetic on blocks of samples, for the render thread. `out` may be one of the inputs; otherwise blocks don't
// overlap.
namespace platform {

void fill(float* out, float value, size_t count) noexcept;
void add(float* out, const float* in, size_t count) noexcept;                      // out += in
void addScaled(float* out, const float* in, float gain, size_t count) noexcept;    // out += in * gain
void scale(float* out, const float* in, float gain, size_t count) noexcept;        // out = in * gain
void multiply(float* out, const float* a, const float* b, size_t count) noexcept;  // out = a * b

}  // namespace platform
