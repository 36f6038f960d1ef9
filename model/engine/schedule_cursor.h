#pragma once
#include <cmath>
#include <cstdint>

namespace quarlo_model {

// Which control frames a run of the scheduler plays. Runs end between control frames; what one has played too much, the
// next plays less, so that they never run ahead of the time.
class ScheduleCursor {
 public:
  struct Run {
    unsigned controlFrames;
    double offset;  // audio frames from the run's beginning to that of its first control frame
  };
  Run next(double frames, unsigned controlRate) {
    const Run run{0, double(played_) * controlRate - time_};
    time_ += frames;
    const auto end = uint64_t(std::ceil(time_ / controlRate - 1e-9));
    return {unsigned(end - std::exchange(played_, end)), run.offset};
  }

 private:
  double time_ = 0;  // in audio frames
  uint64_t played_ = 0;
};

}  // namespace quarlo_model
