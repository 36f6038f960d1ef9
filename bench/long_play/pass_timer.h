#pragma once
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <ctime>
#include <vector>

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

// Times all that the program does in a cycle of the server, MIDI included. On a busy machine the clock on the wall also
// counts what others took from us; the thread's processor time does not, and its own waits are counted apart.
class PassTimer {
 public:
  void begin() { begin_ = now(); }
  void end() {
    const Reading end = now();
    if (!counts) return;
    const uint64_t us = end.processorUs - begin_.processorUs;
    processor.add(us);
    if (us > longestOfLate) longestOfLate = us;
    wall.add(end.wallUs - begin_.wallUs);
    pageFaults += end.pageFaults - begin_.pageFaults;
    waits += end.waits - begin_.waits;
  }

  std::atomic<bool> counts{false};
  Durations wall, processor;
  std::atomic<uint64_t> pageFaults{0}, waits{0};
  std::atomic<uint64_t> longestOfLate{0};  // in processor time, since its reader has cleared it

 private:
  struct Reading {
    uint64_t wallUs, processorUs, pageFaults, waits;
  };
  static uint64_t microseconds(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return uint64_t(time.tv_sec) * 1'000'000 + uint64_t(time.tv_nsec) / 1000;
  }
  static Reading now() {
    rusage usage;
    getrusage(RUSAGE_THREAD, &usage);
    return {microseconds(CLOCK_MONOTONIC), microseconds(CLOCK_THREAD_CPUTIME_ID),
            uint64_t(usage.ru_minflt + usage.ru_majflt), uint64_t(usage.ru_nvcsw)};
  }
  Reading begin_{};
};

}  // namespace long_play
