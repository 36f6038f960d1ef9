#pragma once
#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cstddef>

namespace quarlo_base {

// Plain structs on their way from one thread to one other. Neither locks, waits or allocates.
template <class Slot, size_t kRoom>
class SlotRing {
  static_assert(std::has_single_bit(kRoom), "the counters wrap around");

 public:
  // The writing thread: `fill` gets a slot as it was left. False: no more than `keptFree` of them are free.
  template <class Fill>
  bool write(Fill fill, size_t keptFree = 0) {
    const size_t at = written_.load(std::memory_order_relaxed);
    if (at - read_.load(std::memory_order_acquire) >= kRoom - keptFree) return false;
    fill(slots_[at % kRoom]);
    written_.store(at + 1, std::memory_order_release);
    return true;
  }

  // The reading thread.
  size_t numWaiting() const { return written_.load(std::memory_order_acquire) - read_.load(std::memory_order_relaxed); }
  template <class Visit>
  void read(Visit visit, size_t most = kRoom) {  // what has come so far
    size_t at = read_.load(std::memory_order_relaxed);
    for (const size_t end = at + std::min(numWaiting(), most); at != end; ++at) {
      visit(static_cast<const Slot&>(slots_[at % kRoom]));
      read_.store(at + 1, std::memory_order_release);
    }
  }
  void dropAll() { read_.store(written_.load(std::memory_order_acquire), std::memory_order_release); }

 private:
  std::array<Slot, kRoom> slots_;
  std::atomic<size_t> written_{0}, read_{0};
};

}  // namespace quarlo_base
