/*
 * Holds the comparing of Float, the ordering of Long and the printing of Color; a null or foreign
 * object is unequal, yet compares as 0.
 */
#include "model/runtime/base/values.h"

namespace quarlo_base {

bool Float::equals(const Object* other) const {
  // The class is checked first because compareTo() also answers 0 for another class.
  return other && &other->classInfo() == &kClass && compareTo(other) == 0;
}

int Float::compareTo(const Object* other) const {
  if (!other || &other->classInfo() != &kClass) return 0;
  const float theirs = as<const Float>(other)->value_;
  return value_ < theirs ? -1 : value_ > theirs ? 1 : 0;
}

int Long::compareTo(const Object* other) const {
  if (!other || &other->classInfo() != &kClass) return 0;
  const int64_t theirs = as<const Long>(other)->value_;
  return value_ < theirs ? -1 : value_ > theirs ? 1 : 0;
}

void Color::print() const {
  quarlo_base::print("Color[red: %f green: %f blue: %f alpha: %f]\n", double(red), double(green), double(blue),
                     double(alpha));
}

}  // namespace quarlo_base
