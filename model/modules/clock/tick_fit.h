#pragma once
#include <array>
#include <cstddef>
#include <cstdint>

namespace music {

// Finds the steady pulse behind ticks that arrive with jitter: a straight line through about a beat of them. One or two
// stray ticks don't bend it, the third in a row is a new tempo.
class TickFit {
 public:
  void clear() { count_ = strays_ = 0; }
  void add(uint64_t hostNs);
  bool isReady() const { return count_ > 1; }
  uint64_t newest() const { return origin_; }

  double ticksAt(uint64_t hostNs) const;  // since the newest tick; 0 until two are known
  double ticksPerSecond() const { return isReady() ? 1e9 / interval_ : 0; }

 private:
  static constexpr size_t kWindow = 25;
  static constexpr double kLongestInterval = 5e8;  // 5 beats a minute at 24 ticks: anything slower is a pause

  void push(uint64_t hostNs);

  std::array<uint64_t, kWindow> times_{};  // the newest first
  std::array<uint64_t, 2> strayTimes_{};
  size_t count_ = 0, strays_ = 0;
  uint64_t origin_ = 0;               // arrival of the newest tick, as it came
  double offset_ = 0, interval_ = 0;  // ns: the line's newest tick against times_[0], and its slope
};

}  // namespace music
