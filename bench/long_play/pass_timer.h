#pragma once
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "stall_watch.h"
#include "support/realtime_guard.h"

namespace long_play {

// How often each number of microseconds came. One thread adds, any reads.
class Durations {
 public:
  void add(uint64_t us) {
    ++counts_[std::min<size_t>(us, counts_.size() - 1)];
    if (us > longest_) longest_ = us;
  }
  uint64_t longest() const { return longest_; }
  uint64_t longerThan(size_t us) const {
    uint64_t sum = 0;
    while (++us < counts_.size()) sum += counts_[us];
    return sum;
  }
  uint64_t count() const { return counts_[0] + longerThan(0); }
  uint64_t quantile(double share) const {
    size_t us = 0;
    for (double left = share * double(count()); us + 1 < counts_.size() && (left -= counts_[us]) > 0;) ++us;
    return us;
  }

 private:
  std::vector<std::atomic<uint32_t>> counts_ = std::vector<std::atomic<uint32_t>>(100'000);
  std::atomic<uint64_t> longest_{0};
};

struct Pass {
  // A wait or a page fault looks like a stall, but is our own doing.
  uint64_t ownUs() const { return waits || pageFaults ? wallUs : wallUs - std::min(wallUs, stalledUs); }
  uint64_t wallUs, stalledUs, pageFaults, waits, preemptions, controlUs;
};

// Times all that the program does in a cycle of the server, MIDI included: by the clock on the wall, and without the
// time in which the thread was kept from running.
class PassTimer {
 public:
  explicit PassTimer(double blockUs) : blockUs_(blockUs) {}

  void begin() {
    if (!watch_) watch_.emplace();
    if (!counts) return;
    getrusage(RUSAGE_THREAD, &before_);
    guard_.emplace(calls);
    watch_->begin();
  }
  void end() {
    if (!guard_) return;
    const auto [wallUs, stalledUs] = watch_->end();
    guard_.reset();
    rusage after;
    getrusage(RUSAGE_THREAD, &after);
    const auto more = [&](long rusage::*count) { return uint64_t(after.*count - before_.*count); };
    add({wallUs, stalledUs, more(&rusage::ru_minflt) + more(&rusage::ru_majflt), more(&rusage::ru_nvcsw),
         more(&rusage::ru_nivcsw), control_.run()});
  }

  // Those longer than their block, since the last call. Another thread.
  std::span<const Pass> takeLongPasses() {
    const size_t from = std::exchange(numTaken_, numLong_);
    return std::span(long_).subspan(from, numTaken_ - from);
  }

  std::atomic<bool> counts{false};
  Durations wall, own, control;
  RealtimeFaults calls;  // for memory and locks
  std::atomic<uint64_t> pageFaults{0}, waits{0};
  std::atomic<uint64_t> longestOfLate{0};  // of our own time, since its reader has cleared it

 private:
  void add(const Pass& pass) {
    wall.add(pass.wallUs);
    own.add(pass.ownUs());
    control.add(pass.controlUs);
    if (pass.ownUs() > longestOfLate) longestOfLate = pass.ownUs();
    pageFaults += pass.pageFaults;
    waits += pass.waits;
    if (double(pass.wallUs) <= blockUs_ || numLong_ == long_.size()) return;
    long_[numLong_] = pass;
    ++numLong_;
  }

  const double blockUs_;
  std::optional<StallWatch> watch_;
  std::optional<RealtimeScope> guard_;
  const Control control_;
  rusage before_{};
  std::vector<Pass> long_ = std::vector<Pass>(10'000);
  std::atomic<size_t> numLong_{0};
  size_t numTaken_ = 0;
};

}  // namespace long_play
