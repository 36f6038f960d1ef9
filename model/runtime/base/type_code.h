#pragma once
#include <cstdint>

namespace quarlo_base {

// Four characters as one number, the first in the most significant byte.
constexpr uint32_t typeCode(const char (&c)[5]) {
  return uint32_t(uint8_t(c[0])) << 24 | uint32_t(uint8_t(c[1])) << 16 | uint32_t(uint8_t(c[2])) << 8 | uint8_t(c[3]);
}

struct TypeCodeText {
  char text[5];
  explicit TypeCodeText(uint32_t code) : text{char(code >> 24), char(code >> 16), char(code >> 8), char(code), 0} {}
};

}  // namespace quarlo_base
