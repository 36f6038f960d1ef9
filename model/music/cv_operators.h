#pragma once
#include <cstddef>
#include <span>

// The arithmetic of control signals. Outside its domain a function gives infinity or NaN, as it does anywhere.
namespace music {

struct Operand {  // a block of values, or with a stride of 0 a constant
  const float* values;
  size_t stride;
  float operator[](size_t frame) const { return values[frame * stride]; }
};

struct CvOperator {
  int code;  // as projects store it
  const char* name;
  void (*run)(Operand a, Operand b, float* out, size_t frames);  // unary ones leave b alone
};

// In the order of their menus.
std::span<const CvOperator> unaryOperators();
std::span<const CvOperator> binaryOperators();
const CvOperator& operatorFor(std::span<const CvOperator>, int code);  // an unknown one passes a on

}  // namespace music
