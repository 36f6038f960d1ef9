#pragma once
#include <atomic>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <vector>

#include "platform/midi.h"

namespace platform {

// Messages on their way from the threads that post them to the one that sends them, in the order of their due
// times. Neither side sleeps or allocates.
class MidiQueue {
 public:
  static constexpr uint64_t kNever = ~uint64_t{0};
  explicit MidiQueue(size_t bytes = 64 *
                                    1024);  // a power of two; a message takes 24 bytes and its own, rounded up to 8

  // Posting threads.
  bool post(uint64_t dueNs, std::span<const uint8_t> message) noexcept;
  void close() noexcept { closed_.store(true, std::memory_order_release); }  // nothing more will be posted

  // Any thread. A message that was refused is a mishap, too.
  void countMishap() noexcept { mishaps_.fetch_add(1, std::memory_order_relaxed); }
  unsigned mishaps() const noexcept { return mishaps_.load(std::memory_order_relaxed); }

  void abandon() noexcept { abandoned_ = true; }  // nobody will send: take and drop
  bool closed() const noexcept { return closed_.load(std::memory_order_acquire); }

  // Sending thread.
  uint64_t nextDue() noexcept;
  // Hands every message due before `end` to `send(dueNs, message)`. Where that answers false, the message stays.
  template <class Send>
  void sendUntil(uint64_t end, Send&& send) noexcept;
  bool finished() noexcept { return closed() && nextDue() == kNever; }

 private:
  // A record: its length in words, the due time, the byte count, then the bytes. Length 0: the rest of the ring is
  // empty, go on at its beginning.
  struct Waiting {
    uint64_t due;
    size_t record;
  };
  static constexpr uint64_t kSent = uint64_t{1} << 63;
  bool write(uint64_t dueNs, std::span<const uint8_t> message) noexcept;
  void gather() noexcept;
  void release() noexcept;

  std::vector<uint64_t> ring_;
  std::atomic<size_t> head_{0}, tail_{0};  // in words, counting on for ever
  std::atomic<bool> closed_{false}, abandoned_{false};
  std::atomic<unsigned> mishaps_{0};
  std::atomic_flag posting_;
  size_t gathered_ = 0;
  std::vector<Waiting> waiting_;  // the next one due is the last
};

template <class Send>
void MidiQueue::sendUntil(uint64_t end, Send&& send) noexcept {
  gather();
  while (!waiting_.empty() && waiting_.back().due < end) {
    const size_t at = waiting_.back().record;
    const auto* bytes = reinterpret_cast<const uint8_t*>(&ring_[at + 3]);
    if (!send(waiting_.back().due, std::span(bytes, ring_[at + 2]))) break;
    ring_[at] |= kSent;
    waiting_.pop_back();
  }
  release();
}

// The posting end of a queue that somebody else empties.
class QueuedMidiOut final : public MidiOut {
 public:
  explicit QueuedMidiOut(std::shared_ptr<MidiQueue> queue) : queue_(std::move(queue)) {}
  ~QueuedMidiOut() override { queue_->close(); }
  bool post(uint64_t dueNs, std::span<const uint8_t> message) noexcept override { return queue_->post(dueNs, message); }
  unsigned mishaps() const noexcept override { return queue_->mishaps(); }

 private:
  std::shared_ptr<MidiQueue> queue_;
};

}  // namespace platform
