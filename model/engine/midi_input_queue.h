#pragma once
#include <array>
#include <atomic>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>

#include "model/runtime/base/slot_ring.h"

namespace quarlo_model {

// MIDI messages on their way from the thread that receives them to the one that plays them. Neither locks or allocates.
class MidiInputQueue {
 public:
  static constexpr unsigned kRoom = 1024, kLongestMessage = 384;
  struct Message {
    std::span<const uint8_t> bytes() const { return {data.data(), size}; }
    uint64_t hostNs;
    uint32_t tag;  // of its source, see platform::MidiInput::connect
    uint32_t size;
    std::array<uint8_t, kLongestMessage> data;
  };

  // The receiving thread. False, and counted as lost: no room, or longer than any that we read.
  bool write(uint32_t tag, uint64_t hostNs, std::span<const uint8_t> bytes) noexcept {
    const auto fill = [&](Message& message) {
      message.hostNs = hostNs;
      message.tag = tag;
      message.size = uint32_t(bytes.size());
      std::memcpy(message.data.data(), bytes.data(), bytes.size());
    };
    if (bytes.size() <= kLongestMessage && ring_->write(fill)) return true;
    lost_.fetch_add(1, std::memory_order_relaxed);
    return false;
  }

  // The playing thread: takes all that has come so far.
  template <class Visit>
  void readAll(Visit visit) {
    ring_->read(visit);
  }
  unsigned takeLost() noexcept { return lost_.load(std::memory_order_relaxed) ? lost_.exchange(0) : 0; }

 private:
  using Ring = quarlo_base::SlotRing<Message, kRoom>;
  std::unique_ptr<Ring> ring_ = std::make_unique<Ring>();
  std::atomic<unsigned> lost_{0};
};

}  // namespace quarlo_model
