#pragma once
#include <link.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <ctime>
#include <span>

namespace long_play {

inline uint64_t microseconds(clockid_t clock = CLOCK_MONOTONIC) {
  timespec time;
  clock_gettime(clock, &time);
  return uint64_t(time.tv_sec) * 1'000'000 + uint64_t(time.tv_nsec) / 1000;
}

// Finds out for how long a thread stood still. Its processor time doesn't tell: a virtual machine counts on while its
// host runs something else. So a timer interrupts the thread again and again. Code that runs, however slowly, takes
// each tick at once; where ticks come late, it did not run. The first comes after most passes have ended, and what is
// lost before it, or between two, goes unnoticed: the answer is never too high. One thread of the process may have one.
class StallWatch {
 public:
  StallWatch() {  // on that thread
    struct sigaction action {};
    action.sa_handler = [](int) { tick(); };
    action.sa_flags = SA_RESTART;
    sigaction(SIGRTMIN, &action, nullptr);
    sigaddset(&action.sa_mask, SIGRTMIN);
    pthread_sigmask(SIG_UNBLOCK, &action.sa_mask, nullptr);
    sigevent event{};
    event.sigev_notify = SIGEV_THREAD_ID;
    event.sigev_signo = SIGRTMIN;
    event._sigev_un._tid = gettid();
    works_ = timer_create(CLOCK_MONOTONIC, &event, &timer_) == 0;
  }
  ~StallWatch() {
    if (works_) timer_delete(timer_);
  }
  StallWatch(const StallWatch&) = delete;

  void begin() {
    stalledUs_ = 0;
    if (works_) set({{0, kTickUs * 1000}, {0, kFirstTickUs * 1000}});
    beginUs_ = microseconds();
    dueUs_ = beginUs_ + kFirstTickUs;
  }
  struct Span {
    uint64_t wallUs, stalledUs;
  };
  Span end() {
    const uint64_t dueUs = dueUs_.exchange(kNever), endUs = microseconds();
    if (works_) set({});
    return {endUs - beginUs_, works_ ? stalledUs_ + lateness(endUs, dueUs) : 0};
  }

 private:
  static constexpr long kFirstTickUs = 600, kTickUs = 200;  // a tick itself may cost 25
  static constexpr uint64_t kNever = UINT64_MAX;

  static uint64_t lateness(uint64_t nowUs, uint64_t dueUs) {
    constexpr uint64_t kDeliveryUs = 50;
    return nowUs - kDeliveryUs - std::min(nowUs - kDeliveryUs, dueUs);
  }
  static void tick() {
    if (dueUs_ == kNever) return;
    const uint64_t nowUs = microseconds();
    stalledUs_ += lateness(nowUs, dueUs_.exchange(nowUs + kTickUs));
  }
  void set(const itimerspec& times) { timer_settime(timer_, 0, &times, nullptr); }

  static inline std::atomic<uint64_t> dueUs_{kNever}, stalledUs_{0};
  uint64_t beginUs_ = 0;
  timer_t timer_{};
  bool works_ = false;
};

// Constant work for the end of each pass: reads a few bytes, spread over the program's code. A virtual machine's host
// may forget where those pages are, and then finds each anew when it is touched. The guest counts no page fault and
// takes its ticks: all its code is merely many times slower for a moment, and so is this.
class Control {
 public:
  Control() {
    const auto ofProgram = [](dl_phdr_info* file, size_t, void* self) {
      for (const auto& part : std::span(file->dlpi_phdr, file->dlpi_phnum))
        if (part.p_type == PT_LOAD && part.p_flags & PF_X)
          static_cast<Control*>(self)->code_ = {reinterpret_cast<char*>(file->dlpi_addr + part.p_vaddr), part.p_memsz};
      return 1;  // it comes before its libraries
    };
    dl_iterate_phdr(ofProgram, this);
  }
  uint64_t run() const {  // answers microseconds
    constexpr size_t kPlaces = 64;
    const uint64_t beginUs = microseconds();
    for (size_t place = 0; place < kPlaces; ++place) {
      [[maybe_unused]] const char byte = code_[place * code_.size() / kPlaces];
    }
    return microseconds() - beginUs;
  }

 private:
  std::span<const volatile char> code_;
};

}  // namespace long_play
