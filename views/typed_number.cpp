/*
 * Edits a number digit by digit: digits_ holds it without its point, and decimals_ says how many
 * of the digits follow the point, so 2.5 is 25 and 1.
 */
#include "views/typed_number.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int64_t kMaxDigits = 1'000'000'000'000;

double scale(int decimals) { return std::pow(10.0, decimals); }

}  // namespace

TypedNumber TypedNumber::of(double value, int decimals) {
  TypedNumber number;
  number.digits_ = std::llround(std::min(std::abs(value) * scale(decimals), double(kMaxDigits)));
  number.decimals_ = decimals;
  number.point_ = decimals > 0;
  number.negative_ = value < 0;
  return number;
}

double TypedNumber::value() const {
  const double size = double(digits_) / scale(decimals_);
  // Zero gets no sign, so "-0" is worth plain 0.
  return negative_ && digits_ ? -size : size;
}

void TypedNumber::addDigit(int digit, int maxDecimals) {
  if ((point_ && decimals_ >= maxDecimals) || digits_ >= kMaxDigits) return;
  digits_ = digits_ * 10 + digit;
  decimals_ += point_;
}

void TypedNumber::addPoint() { point_ = true; }

void TypedNumber::removeLast() {
  digits_ /= 10;
  // From 2.5 the first call leaves "2.", the next one 0 without a point.
  if (decimals_ == 0)
    point_ = false;
  else
    --decimals_;
}
