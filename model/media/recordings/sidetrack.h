#pragma once
#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <span>

namespace music {

// What a record head has overwritten lately, frame by frame. Voices that cross the head read from it, and so does
// whoever needs a recording as it was a moment ago, on any thread, while the head goes on. A view: it owns no memory.
class Sidetrack {
 public:
  static constexpr unsigned kChannels = 2;
  using Frame = std::array<float, kChannels>;
  struct Entry {
    uint32_t index;
    Frame samples;
  };

  Sidetrack() = default;                 // keeps nothing
  Sidetrack(void* memory, size_t bytes)  // zeroed at first
      : count_(static_cast<uint64_t*>(memory)),
        ring_(reinterpret_cast<Entry*>(count_ + 1), (bytes - sizeof *count_) / sizeof(Entry)) {}

  // The head's thread -------------------------------------------------------------------------------------------------
  uint64_t mark() const { return count_ ? std::atomic_ref(*count_).load(std::memory_order_relaxed) : 0; }  // of now

  // Before the frame is overwritten. The exchange keeps that order for a reader.
  void keep(uint32_t index, const Frame& samples) {
    if (!count_) return;
    const uint64_t now = mark();
    ring_[now % ring_.size()] = {index, samples};
    std::atomic_ref(*count_).exchange(now + 1, std::memory_order_acq_rel);
  }
  // What was at `index`, if that is the frame which the head overwrote `back` frames before its last.
  const Frame* find(uint32_t index, uint64_t back) const {
    const uint64_t now = mark();
    if (back >= std::min<uint64_t>(now, ring_.size())) return nullptr;
    const Entry& entry = ring_[(now - 1 - back) % ring_.size()];
    return entry.index == index ? &entry.samples : nullptr;
  }

  // Any thread --------------------------------------------------------------------------------------------------------
  // Takes a copy of the samples, made before this call, back to the mark. False: the ring has forgotten some of it.
  [[gnu::no_sanitize("thread")]] bool restore(uint64_t mark, std::span<float* const> channels, size_t frames) const {
    if (!count_) return false;
    const auto countNow = [&] { return std::atomic_ref(*count_).fetch_add(0, std::memory_order_acq_rel); };
    const uint64_t now = countNow();
    if (now - mark >= ring_.size()) return false;
    for (uint64_t n = now; n-- > mark;) {
      const volatile Entry& entry = ring_[n % ring_.size()];
      const volatile float* samples = reinterpret_cast<const volatile float*>(&entry.samples);
      if (const uint32_t index = entry.index; index < frames)
        for (size_t c = 0; c < std::min<size_t>(channels.size(), kChannels); ++c) channels[c][index] = samples[c];
    }
    return countNow() - mark < ring_.size();
  }

 private:
  uint64_t* count_ = nullptr;  // of all entries ever
  std::span<Entry> ring_;
};

}  // namespace music
