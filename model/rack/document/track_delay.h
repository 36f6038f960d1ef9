#pragma once
#include <algorithm>

namespace quarlo_model {

// How late a stack must play so that all stacks of a project sound together. In milliseconds.
struct TrackDelay {
  float module = 0;      // what the stack's own modules add
  float userOffset = 0;  // set by the musician
  float base = 0;        // of the project: its slowest stack

  float total() const { return module - userOffset; }
  unsigned samples(double sampleRate) const {
    constexpr float kBeyondEveryLine = 60000;  // a damaged file may ask for anything
    const float delay = base - module + userOffset;
    return delay > 0 ? unsigned(float(std::min(delay, kBeyondEveryLine) * 0.001 * sampleRate)) : 0;
  }
};

}  // namespace quarlo_model
