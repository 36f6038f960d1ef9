/*
 * Holds the unary and binary functions for control signals as two tables of code, name and block
 * loop. operatorFor picks an entry by its code, and the entry's run then handles a whole block, so
 * the choice isn't repeated for each frame. The loops come from two templates: cheap computes
 * every frame, costly reuses the last result while both operands stand still.
 */
#include "model/music/cv_operators.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <type_traits>

#include "model/music/gain.h"
#include "model/music/units.h"

namespace music {

namespace {

template <class Function>
float applyOperator(float a, float b) {
  // Decided at compile time by whether the function can be called with one float, so both tables
  // share the same loop templates. Comparisons return bool, which becomes 1 or 0 here.
  if constexpr (std::is_invocable_v<Function, float>)
    return Function{}(a);
  else
    return Function{}(a, b);
}

// Each function gets a loop of its own, with the function inlined.
template <class Function>
constexpr auto cheap(Function) {
  // The plus turns the lambda, which captures nothing, into the plain function pointer that
  // CvOperator::run needs. The loop indexes b for unary functions too, so b needs a readable
  // value, if only one constant with a stride of 0.
  return +[](Operand a, Operand b, float* out, size_t frames) {
    for (size_t i = 0; i < frames; ++i) out[i] = applyOperator<Function>(a[i], b[i]);
  };
}

// Control signals mostly stand still.
template <class Function>
constexpr auto costly(Function) {
  return +[](Operand a, Operand b, float* out, size_t frames) {
    // NaN is unequal to everything, itself included, so the first frame is always computed and the
    // initial result of 0 never gets out. For the same reason a NaN input is computed again on
    // every frame.
    float lastA = NAN, lastB = NAN, result = 0;
    for (size_t i = 0; i < frames; ++i) {
      if (a[i] != lastA || b[i] != lastB) result = applyOperator<Function>(lastA = a[i], lastB = b[i]);
      out[i] = result;
    }
  };
}

// In doubles, since whole numbers would trap on the lowest one by -1. Adding 0 makes a negative zero a plain one.
float intDivide(float a, float b) {
  // Both sides lose their fraction first: 7.9 by 2.9 is 7 / 2, which gives 3. A divisor that
  // truncates to 0 falls back to plain division of the untouched values, so 7 by 0.5 gives 14 and
  // 7 by 0 gives infinity.
  return std::trunc(b) == 0 ? a / b : float(std::trunc(double(std::trunc(a)) / std::trunc(b))) + 0.f;
}
// The sign follows a: -7 by 3 gives -1. A divisor between -1 and 1 gives 0, where fmod by zero
// would give NaN.
float intModulo(float a, float b) { return std::trunc(b) == 0 ? 0 : std::fmod(std::trunc(a), std::trunc(b)) + 0.f; }

// Listed in menu order, not by code, so an entry must be looked up by its code and never by its
// index. "None" has to stay first, because operatorFor falls back to the first entry. Square Root
// gives 0 below zero instead of NaN. Logical Negation gives 1 for anything strictly between -1 and
// 1, so 0.5 gives 1.
constexpr CvOperator kUnaryOperators[] = {
    {0, "None", cheap([](float x) { return x; })},
    {1, "Absolute Value", cheap([](float x) { return std::abs(x); })},
    {2, "Negate", cheap([](float x) { return -x; })},
    {3, "Reciprocal", cheap([](float x) { return 1 / x; })},
    {4, "Round", costly([](float x) { return std::round(x); })},
    {5, "Ceil", cheap([](float x) { return std::ceil(x); })},
    {6, "Floor", cheap([](float x) { return std::floor(x); })},
    {7, "Trunc", cheap([](float x) { return std::trunc(x); })},
    {8, "Note Number to Frequency", costly([](float x) { return noteNumToFreq(x); })},
    {9, "Frequency to Note Number", costly([](float x) { return freqToNoteNum(x); })},
    {10, "BPM to Seconds per Beat", cheap([](float x) { return bpmToSecPerBeat(x); })},
    {11, "Power Ratio to Decibel", costly([](float x) { return 10 * std::log10(x); })},
    {12, "Amplitude Ratio to Decibel", costly([](float x) { return 20 * std::log10(x); })},
    {13, "Decibel To Power Ratio", costly([](float x) { return logPowerParamToRatio(x); })},
    {14, "Decibel To Amplitude Ratio", costly([](float x) { return logParamToRatio(x); })},
    {21, "Square Root", cheap([](float x) { return x < 0 ? 0 : std::sqrt(x); })},
    {22, "Square Root of Abs Value", cheap([](float x) { return std::sqrt(std::abs(x)); })},
    {35, "Degrees To Radians", cheap([](float x) { return degreesToRadians(x); })},
    {36, "Radians To Degrees", cheap([](float x) { return radiansToDegrees(x); })},
    {37, "Pi (constant)", cheap([](float x) { return std::numbers::pi_v<float>; })},
    {38, "e (Euler's number)", cheap([](float x) { return std::numbers::e_v<float>; })},
    {15, "Exponential (base e)", costly([](float x) { return std::exp(x); })},
    {16, "Exponential (base 2)", costly([](float x) { return std::exp2(x); })},
    {17, "Exponential (base 10)", costly([](float x) { return std::pow(10.f, x); })},
    {18, "Natural Log", costly([](float x) { return std::log(x); })},
    {19, "Base-2 Log", costly([](float x) { return std::log2(x); })},
    {20, "Base-10 Log", costly([](float x) { return std::log10(x); })},
    {23, "Sine", costly([](float x) { return std::sin(x); })},
    {24, "Cosine", costly([](float x) { return std::cos(x); })},
    {25, "Tangent", costly([](float x) { return std::tan(x); })},
    {26, "Arc Sine", costly([](float x) { return std::asin(x); })},
    {27, "Arc Cosine", costly([](float x) { return std::acos(x); })},
    {28, "Arc Tangent", costly([](float x) { return std::atan(x); })},
    {29, "Hyperbolic Sine", costly([](float x) { return std::sinh(x); })},
    {30, "Hyperbolic Cosine", costly([](float x) { return std::cosh(x); })},
    {31, "Hyperbolic Tangent", costly([](float x) { return std::tanh(x); })},
    {32, "Hyperbolic Arc Sine", costly([](float x) { return std::asinh(x); })},
    {33, "Hyperbolic Arc Cosine", costly([](float x) { return std::acosh(x); })},
    {34, "Hyperbolic Arc Tangent", costly([](float x) { return std::atanh(x); })},
    {39, "Logical Negation", cheap([](float x) { return -1 < x && x < 1; })},
};

// "None" must stay first here too. Float Remainder rounds the quotient to the nearest whole
// number, so 5 by 3 gives -1, where Int Modulo gives 2. Power uses the rounded size of b: 2 to the
// -3 gives 8, and a negative base never meets a fractional exponent. The logical functions take
// any value but 0 as true.
constexpr CvOperator kBinaryOperators[] = {
    {0, "None", cheap([](float a, float b) { return a; })},
    {1, "Add", cheap([](float a, float b) { return a + b; })},
    {2, "Subtract", cheap([](float a, float b) { return a - b; })},
    {3, "Multiply", cheap([](float a, float b) { return a * b; })},
    {4, "Float Divide", cheap([](float a, float b) { return a / b; })},
    {5, "Int Divide", costly([](float a, float b) { return intDivide(a, b); })},
    {6, "Float Remainder", costly([](float a, float b) { return std::remainder(a, b); })},
    {7, "Int Modulo", costly([](float a, float b) { return intModulo(a, b); })},
    {8, "Copy Sign", cheap([](float a, float b) { return std::copysign(a, b); })},
    {9, "Min", cheap([](float a, float b) { return a < b ? a : b; })},
    {10, "Max", cheap([](float a, float b) { return a > b ? a : b; })},
    {11, "Difference", cheap([](float a, float b) { return std::abs(a - b); })},
    {12, "Power", costly([](float a, float b) { return std::pow(a, std::round(std::abs(b))); })},
    {13, "Less Than", cheap([](float a, float b) { return a < b; })},
    {14, "Less Than or Equal", cheap([](float a, float b) { return a <= b; })},
    {15, "Equal", cheap([](float a, float b) { return a == b; })},
    {16, "Not Equal", cheap([](float a, float b) { return a != b; })},
    {17, "Greater Than", cheap([](float a, float b) { return a > b; })},
    {18, "Greater Than or Equal", cheap([](float a, float b) { return a >= b; })},
    {19, "Logical And", cheap([](float a, float b) { return a != 0 && b != 0; })},
    {20, "Logical Or", cheap([](float a, float b) { return a != 0 || b != 0; })},
    {21, "Logical Xor", cheap([](float a, float b) { return (a != 0) != (b != 0); })},
    {22, "Arc Tangent of 2", costly([](float a, float b) { return std::atan2(a, b); })},
};

}  // namespace

// The tables are constants with static storage, so the spans and the references that operatorFor
// takes from them stay valid for the whole run.
std::span<const CvOperator> unaryOperators() { return kUnaryOperators; }
std::span<const CvOperator> binaryOperators() { return kBinaryOperators; }

const CvOperator& operatorFor(std::span<const CvOperator> operators, int code) {
  // The list must not be empty, since an unknown code returns its first entry.
  const auto found = std::ranges::find(operators, code, &CvOperator::code);
  return found == operators.end() ? operators.front() : *found;
}

}  // namespace music
