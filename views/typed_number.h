#pragma once
#include <cstdint>

// A number as it is being typed: whole digits, so that taking one back gives exactly the number before it.
class TypedNumber {
 public:
  static TypedNumber of(double value, int decimals);

  double value() const;
  int decimals() const { return decimals_; }
  bool negative() const { return negative_; }  // also "-" and "-0", whose value says nothing
  void addDigit(int digit, int maxDecimals);
  void addPoint();
  void removeLast();  // a point goes together with the digit before it
  void setNegative(bool negative) { negative_ = negative; }

 private:
  int64_t digits_ = 0;
  int decimals_ = 0;
  bool point_ = false, negative_ = false;
};
