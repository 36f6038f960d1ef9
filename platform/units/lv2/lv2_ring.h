/*
 * Passes messages of varying length through a circular buffer without locks. The writer puts down
 * a size and the data behind it, then moves written_ on with release; the reader loads that with
 * acquire, so it finds the bytes complete. read_ gives room back in the same way. Both counters
 * only grow, and their difference is the number of bytes in use.
 */
#pragma once
#include <algorithm>
#include <atomic>
#include <cstdint>
#include <vector>

namespace platform {

// Messages from one thread to one other, neither of which waits.
class Lv2Ring {
 public:
  bool write(uint32_t size, const void* data) {  // false: no room
    const size_t at = written_.load(std::memory_order_relaxed);
    if (sizeof size + size > kBytes - (at - read_.load(std::memory_order_acquire))) return false;
    copyIn(at, &size, sizeof size);
    copyIn(at + sizeof size, data, size);
    written_.store(at + sizeof size + size, std::memory_order_release);
    return true;
  }

  template <class Take>
  bool readAll(Take take) {  // false: there was none
    const size_t first = read_.load(std::memory_order_relaxed), end = written_.load(std::memory_order_acquire);
    for (size_t at = first; at != end;) {
      uint32_t size = 0;
      copyOut(at, &size, sizeof size);
      copyOut(at + sizeof size, message_.data(), size);
      at += sizeof size + size;
      // The message is copied out by now, so the writer may have its room while `take` still works
      // on it.
      read_.store(at, std::memory_order_release);
      take(size, message_.data());
    }
    return first != end;
  }

 private:
  static constexpr size_t kBytes = 1 << 16;

  void copyIn(size_t at, const void* data, size_t size) {
    // At place 65534, four bytes split into two at the end and two at the start.
    const size_t first = std::min(size, kBytes - at % kBytes);
    std::copy_n(static_cast<const char*>(data), first, &bytes_[at % kBytes]);
    std::copy_n(static_cast<const char*>(data) + first, size - first, bytes_.data());
  }
  void copyOut(size_t at, void* data, size_t size) const {
    const size_t first = std::min(size, kBytes - at % kBytes);
    std::copy_n(bytes_.data(), size - first, std::copy_n(&bytes_[at % kBytes], first, static_cast<char*>(data)));
  }

  std::vector<char> bytes_ = std::vector<char>(kBytes);
  std::vector<uint64_t> message_ = std::vector<uint64_t>(kBytes / 8);  // in one piece, and aligned
  std::atomic<size_t> written_ = 0, read_ = 0;
};

}  // namespace platform
