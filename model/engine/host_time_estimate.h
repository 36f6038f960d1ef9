#pragma once
#include <cstdint>

namespace quarlo_model {

// When the passes that a host asks for will sound. Its calls come unevenly, so the time moves on by whole passes and
// follows their average.
class HostTimeEstimate {
 public:
  explicit HostTimeEstimate(double passesAhead = 2) : passesAhead_(passesAhead) {}

  // playing: the host has just begun to play.
  uint64_t next(uint64_t now, double passTicks, bool playing) {
    const uint64_t ahead = now + uint64_t(passTicks * passesAhead_);
    if (last_ < now || playing) return last_ = ahead;
    const uint64_t predicted = last_ + uint64_t(passTicks);
    const double error = double(int64_t(ahead - predicted));
    drift_ = double(int64_t(drift_ * 0.99 + error * 0.01));
    return last_ = predicted + uint64_t(int64_t(drift_ * 0.25));
  }

 private:
  double passesAhead_;
  uint64_t last_ = 0;
  double drift_ = 0;
};

}  // namespace quarlo_model
