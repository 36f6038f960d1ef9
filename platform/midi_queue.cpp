#include "platform/midi_queue.h"

#include <algorithm>

namespace platform {

MidiQueue::MidiQueue(size_t bytes) : ring_(bytes / 8), waiting_(ring_.size() / 4 + 1) {
  waiting_.clear();  // its room stays, and has its pages
}

bool MidiQueue::post(uint64_t dueNs, std::span<const uint8_t> message) noexcept {
  if (message.empty() || abandoned_.load(std::memory_order_relaxed)) return true;
  // Two threads meet here only for the few instructions of `write`. Should the other be put to sleep in them, a message
  // is lost rather than a block of audio.
  constexpr unsigned kMostTries = 10000;
  for (unsigned tries = 0; posting_.test_and_set(std::memory_order_acquire);)
    if (++tries == kMostTries) return countMishap(), false;
  const bool written = write(dueNs, message);
  posting_.clear(std::memory_order_release);
  if (!written) countMishap();
  return written;
}

bool MidiQueue::write(uint64_t dueNs, std::span<const uint8_t> message) noexcept {
  const size_t words = 3 + (message.size() + 7) / 8, size = ring_.size();
  const size_t head = head_.load(std::memory_order_relaxed);
  size_t at = head % size;
  const size_t skipped = at + words > size ? size - at : 0;
  if (head + skipped + words - tail_.load(std::memory_order_acquire) > size) return false;
  if (skipped) {
    ring_[at] = 0;
    at = 0;
  }
  ring_[at] = words;
  ring_[at + 1] = dueNs;
  ring_[at + 2] = message.size();
  std::memcpy(&ring_[at + 3], message.data(), message.size());
  head_.store(head + skipped + words, std::memory_order_release);
  return true;
}

void MidiQueue::gather() noexcept {
  const size_t head = head_.load(std::memory_order_acquire);
  while (gathered_ != head) {
    const size_t at = gathered_ % ring_.size();
    if (ring_[at] == 0) {
      gathered_ += ring_.size() - at;
      continue;
    }
    const Waiting fresh{ring_[at + 1], at};
    const auto place = std::find_if(waiting_.begin(), waiting_.end(), [&](auto& w) { return w.due <= fresh.due; });
    waiting_.insert(place, fresh);
    gathered_ += ring_[at];
  }
}

// Gives the room of sent messages back, up to the first one that still waits.
void MidiQueue::release() noexcept {
  size_t tail = tail_.load(std::memory_order_relaxed);
  while (tail != gathered_) {
    const size_t at = tail % ring_.size();
    if (ring_[at] == 0) {
      tail += ring_.size() - at;
    } else if (ring_[at] & kSent) {
      tail += ring_[at] & ~kSent;
    } else {
      break;
    }
  }
  tail_.store(tail, std::memory_order_release);
}

uint64_t MidiQueue::nextDue() noexcept {
  gather();
  return waiting_.empty() ? kNever : waiting_.back().due;
}

}  // namespace platform
