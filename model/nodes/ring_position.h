#pragma once
#include <cstdint>

// Positions in a ring buffer of a given length.
namespace music {

inline uint32_t bi_addi(uint32_t a, uint32_t b, uint32_t length) {
  const uint32_t sum = a + b;
  return sum >= length ? sum - length : sum;
}
inline float bi_addf(float a, float b, uint32_t length) {
  const float sum = a + b, end = static_cast<float>(length);
  return sum >= end ? sum - end : sum;
}
inline uint32_t bi_subi(uint32_t a, uint32_t b, uint32_t length) {
  const uint32_t difference = a - b;
  return static_cast<int32_t>(difference) < 0 ? difference + length : difference;
}
inline float bi_subf(float a, float b, float length) {
  const float difference = a - b;
  return difference < 0 ? difference + length : difference;
}

// Which of two positions comes first in a buffer of n frames when they may lie up to p frames on both sides of its end.
inline bool bi_lessThanf(float a, float b, uint32_t n, uint32_t p) {
  return (static_cast<float>(p) < a || b < static_cast<float>(n - p)) && a < b;
}
inline bool bi_lessThanEqf(float a, float b, uint32_t n, uint32_t p) {
  return (static_cast<float>(p) < a || b < static_cast<float>(n - p)) && a <= b;
}
inline bool bi_greaterThanf(float a, float b, uint32_t n, uint32_t p) {
  return (static_cast<float>(p) >= a && b >= static_cast<float>(n - p)) || a > b;
}

}  // namespace music
