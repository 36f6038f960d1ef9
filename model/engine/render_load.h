#pragma once
#include <cstdint>
#include <optional>

namespace quarlo_model {

// How much of the time rendering takes.
class RenderLoad {
 public:
  explicit RenderLoad(uint64_t nowNs) : periodStart_(nowNs) {}

  // Once a pass. Answers the load, from 0 to 1, every half second if it has changed by a whole percent.
  std::optional<float> add(uint64_t beginNs, uint64_t endNs) {
    constexpr uint64_t kPeriodNs = 500'000'000;
    busy_ += endNs - beginNs;
    const uint64_t period = endNs - periodStart_;
    if (period <= kPeriodNs) return {};
    const float load = float(double(busy_) / double(period));
    periodStart_ = endNs;
    busy_ = 0;
    if (int(load * 100) == int(reported_ * 100)) return {};
    return reported_ = load;
  }

 private:
  uint64_t periodStart_, busy_ = 0;
  float reported_ = 0;
};

}  // namespace quarlo_model
