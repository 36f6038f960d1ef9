#pragma once
#include <compare>

namespace quarlo_primitive {

// A position in beats. Compared exactly, with no tolerance.
struct beatstamp {
  double beats = 0;

  auto operator<=>(const beatstamp&) const = default;
  friend beatstamp operator+(beatstamp a, beatstamp b) { return {a.beats + b.beats}; }
  friend beatstamp operator-(beatstamp a, beatstamp b) { return {a.beats - b.beats}; }
};

}  // namespace quarlo_primitive
