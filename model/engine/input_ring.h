#pragma once
#include <atomic>
#include <span>
#include <vector>

#include "platform/audio.h"

namespace quarlo_model {

// Audio on its way from an input device to the passes of another device, which has its own block size and a clock of
// its own. Neither side waits.
class InputRing final : public platform::AudioClient {
 public:
  explicit InputRing(unsigned channels)
      : samples_(channels, std::vector<float>(kFrames)), out_(channels, std::vector<float>(kLongestPass)) {
    for (auto& channel : out_) pointers_.push_back(channel.data());
  }

  // The input device's thread.
  void render(const platform::AudioBlock& block) noexcept override {
    const unsigned at = written_.load(std::memory_order_relaxed);
    if (at - read_.load(std::memory_order_acquire) + block.frames > kFrames) return;  // nobody reads: keep the older
    for (size_t c = 0; c < samples_.size(); ++c)
      for (unsigned i = 0; i < block.frames; ++i)
        samples_[c][(at + i) % kFrames] = c < block.in.size() ? block.in[c][i] : 0;
    longestBlock_.store(std::max(longestBlock_.load(std::memory_order_relaxed), block.frames),
                        std::memory_order_relaxed);
    written_.store(at + block.frames, std::memory_order_release);
  }

  // The other device's: the next frames of all channels. Silence until a block is in reserve; what has piled up beyond
  // three is skipped.
  std::span<const float* const> read(unsigned frames) noexcept {
    frames = std::min(frames, kLongestPass);
    const unsigned reserve = std::max(frames, longestBlock_.load(std::memory_order_relaxed));
    unsigned at = read_.load(std::memory_order_relaxed);
    unsigned waiting = written_.load(std::memory_order_acquire) - at;
    if (waiting > 3 * reserve) {
      at += waiting - 2 * reserve;
      waiting = 2 * reserve;
    }
    flowing_ = waiting >= (flowing_ ? frames : frames + reserve);
    for (size_t c = 0; c < samples_.size(); ++c)
      for (unsigned i = 0; i < frames; ++i) out_[c][i] = flowing_ ? samples_[c][(at + i) % kFrames] : 0;
    read_.store(flowing_ ? at + frames : at, std::memory_order_release);
    return pointers_;
  }

 private:
  static constexpr unsigned kFrames = 16384, kLongestPass = platform::kMaxBlockFrames;
  std::vector<std::vector<float>> samples_, out_;
  std::vector<const float*> pointers_;
  std::atomic<unsigned> written_{0}, read_{0}, longestBlock_{0};
  bool flowing_ = false;
};

}  // namespace quarlo_model
