/*
 * Fits a straight line to recent tick times and reads tempo and phase from it. add() sorts out
 * pauses and strays, and push() stores a time and fits the line anew.
 */
#include "model/modules/clock/tick_fit.h"

#include <algorithm>
#include <cmath>

namespace music {
namespace {

// The signed cast keeps a time that lies before the other one negative.
double between(uint64_t from, uint64_t to) { return static_cast<double>(static_cast<int64_t>(to - from)); }

}  // namespace

void TickFit::add(uint64_t hostNs) {
  if (count_ > 0 && between(origin_, hostNs) > kLongestInterval) clear();
  origin_ = hostNs;
  if (!isReady()) return push(hostNs);

  const double expected = offset_ + interval_;
  if (std::fabs(between(times_[0], hostNs) - expected) <= interval_ / 2) {
    strays_ = 0;
    return push(hostNs);
  }
  if (strays_ < strayTimes_.size()) {
    strayTimes_[strays_++] = hostNs;
    // The expected time stands in for the stray, so the count of ticks stays right.
    return push(times_[0] + static_cast<int64_t>(expected));
  }
  const auto strays = strayTimes_;
  clear();
  for (uint64_t stray : strays) push(stray);
  push(hostNs);
}

void TickFit::push(uint64_t hostNs) {
  std::move_backward(times_.begin(), times_.end() - 1, times_.end());
  times_[0] = hostNs;
  count_ = std::min(count_ + 1, kWindow);
  if (count_ < 2) return;

  const double n = static_cast<double>(count_), middle = (n - 1) / 2;
  double sum = 0, slope = 0;
  for (size_t i = 0; i < count_; ++i) {
    const double age = between(times_[i], hostNs);
    sum += age;
    slope += (static_cast<double>(i) - middle) * age;
  }
  // Least squares: for three ticks of ages 0, 10 and 26 the slope is 26 / 2 = 13. The mean is 12,
  // so offset_ is 1.
  interval_ = std::max(slope / (n * (n * n - 1) / 12), 1.0);
  offset_ = middle * interval_ - sum / n;
}

double TickFit::ticksAt(uint64_t hostNs) const {
  return isReady() ? (between(times_[0], hostNs) - offset_) / interval_ : 0;
}

}  // namespace music
