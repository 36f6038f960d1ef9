#pragma once
#include <atomic>
#include <cstdint>
#include <vector>

#include "platform/audio.h"

// What all device streams need around a call of the client.
namespace platform {

// Numbers too small to matter cost a hundred times as much: they count as 0 on audio threads.
class FlushDenormals {
 public:
  FlushDenormals() noexcept;
  ~FlushDenormals();

 private:
  uint64_t before_;
};

// When the cycles of a device begin: a straight line through the late and uneven times of its calls.
class CycleClock {
 public:
  uint64_t begin(uint64_t calledNs, unsigned frames, double rate) noexcept;  // the smoothed start of this cycle

 private:
  double expected_ = 0, frameNs_ = 0, rate_ = 0;
};

// Notices a device that stopped calling or calls without end. One thread asks, again and again.
class StreamWatch {
 public:
  void rendered(unsigned frames) noexcept { frames_.fetch_add(frames, std::memory_order_relaxed); }
  void restart() noexcept { restart_ = true; }  // the stream starts now
  bool lost(uint64_t nowNs, double rate) noexcept;

 private:
  std::atomic<uint64_t> frames_{0};
  std::atomic<bool> restart_{true};
  uint64_t asked_ = 0, silentNs_ = 0, seen_ = 0, started_ = 0;
  uint64_t spanBegin_ = 0, spanFrames_ = 0;
  bool lost_ = false;
};

// Hands a device's buffers to the client in blocks of at most kMaxBlockFrames.
class BlockCutter {
 public:
  BlockCutter(unsigned inputs, unsigned outputs) : in(inputs), out(outputs) {}
  std::vector<const float*> in;  // set before each render
  std::vector<float*> out;
  void render(AudioClient& client, unsigned frames, uint64_t soundsNs, double rate) noexcept;

 private:
  uint64_t sample_ = 0;
};

}  // namespace platform
