#pragma once
#include <array>
#include <cstdint>
#include <utility>

namespace quarlo_model {

// Counts beats and bars for automatic evolution, and says when a dimension is due.
// An amount: 0 off; 1 to 99 every so many beats; from 100 on every (amount - 99) bars.
class AutoEvolve {
 public:
  static constexpr int kDimensions = 3;
  static constexpr int kEveryBar = 100;
  static constexpr int kDefaultProbability = 100;  // of a transformation, in percent

  void count(bool beatBegins, bool barBegins) {  // once a pass
    for (int d = 0; d < kDimensions; ++d) {
      if (beatBegins && amounts[d] > 0 && amounts[d] < kEveryBar) advance(d, amounts[d]);
      if (barBegins && amounts[d] >= kEveryBar) advance(d, amounts[d] - kEveryBar + 1);
    }
  }
  bool take(int d) { return std::exchange(due_[d], false); }
  void reset() {
    counters_ = {};
    due_ = {};
  }
  void setAmount(int d, int amount) {
    amounts[d] = amount;
    counters_[d] = 0;
  }

  std::array<int32_t, kDimensions> amounts{};

 private:
  void advance(int d, int limit) {
    if (++counters_[d] < limit) return;
    counters_[d] = 0;
    due_[d] = true;
  }
  std::array<int, kDimensions> counters_{};
  std::array<bool, kDimensions> due_{};
};

}  // namespace quarlo_model
