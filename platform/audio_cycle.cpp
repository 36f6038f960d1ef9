/*
 * Turns the uneven calls of a device into a steady time line, cuts its buffers into blocks for the
 * client and judges whether the device still behaves. The audio thread only adds to a frame count;
 * the thread that asks StreamWatch compares that count with the time passed, so the count and the
 * restart flag are all that the watch shares between threads.
 */
#include "platform/audio_cycle.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#if defined(__SSE2__)
#include <immintrin.h>
#endif

namespace platform {

#if defined(__SSE2__)
// Bit 0x8000 turns denormal results into 0 and bit 0x40 denormal operands; the destructor gives
// the thread its former state back.
FlushDenormals::FlushDenormals() noexcept : before_(_mm_getcsr()) { _mm_setcsr(unsigned(before_) | 0x8040); }
FlushDenormals::~FlushDenormals() { _mm_setcsr(unsigned(before_)); }
#elif defined(__aarch64__)
FlushDenormals::FlushDenormals() noexcept {
  asm volatile("mrs %0, fpcr" : "=r"(before_));
  asm volatile("msr fpcr, %0" : : "r"(before_ | uint64_t{1} << 24));
}
FlushDenormals::~FlushDenormals() { asm volatile("msr fpcr, %0" : : "r"(before_)); }
#else
FlushDenormals::FlushDenormals() noexcept : before_(0) {}
FlushDenormals::~FlushDenormals() = default;
#endif

uint64_t CycleClock::begin(uint64_t calledNs, unsigned frames, double rate) noexcept {
  constexpr double kBandwidth = 0.5, kJumpNs = 1e8;  // in Hz; and what no device's jitter reaches
  const double called = double(calledNs), error = called - expected_;
  // The first call lands here too, since rate_ begins at 0.
  if (rate != rate_ || std::abs(error) > kJumpNs) {
    rate_ = rate;
    frameNs_ = 1e9 / rate;
    expected_ = called + frames * frameNs_;
    return calledNs;
  }
  // A delay-locked loop of second order, critically damped.
  const double begin = expected_;
  // With 512 frames at 48000 Hz omega is about 0.034, so a call that comes 1 ms late moves the
  // next expected start by only about 0.047 ms.
  const double omega = std::min(0.5, 2 * std::numbers::pi * kBandwidth * frames / rate);
  expected_ += std::numbers::sqrt2 * omega * error + frames * frameNs_;
  frameNs_ += omega * omega * error / frames;
  return uint64_t(begin);
}

bool StreamWatch::lost(uint64_t nowNs, double rate) noexcept {
  constexpr uint64_t kSilent = 500'000'000, kStarting = 3'000'000'000, kSpan = 250'000'000, kLongestGap = 100'000'000;
  const uint64_t frames = frames_.load(std::memory_order_relaxed);
  // A restart begins new measurements but leaves lost_ as it is: a lost stream stays lost.
  if (restart_.exchange(false)) {
    silentNs_ = 0;
    asked_ = spanBegin_ = nowNs;
    seen_ = spanFrames_ = started_ = frames;
  }
  // A long gap between two questions means that the whole program stood still, the device with it.
  silentNs_ = frames == seen_ ? silentNs_ + std::min(nowNs - asked_, kLongestGap) : 0;
  asked_ = nowNs;
  seen_ = frames;
  // Some sound servers take two seconds from their first calls to steady ones.
  const bool steady = double(frames - started_) > rate / 2;
  if (silentNs_ >= (steady ? kSilent : kStarting)) lost_ = true;

  if (const uint64_t span = nowNs - spanBegin_; span >= kSpan) {
    const double renderedNs = double(frames - spanFrames_) * 1e9 / rate;
    constexpr double kMostAheadNs = 2e8;
    // Over a span of 250 ms this takes more than 700 ms of rendered audio, so a short burst
    // passes.
    if (renderedNs > 2.0 * double(span) + kMostAheadNs) lost_ = true;
    spanBegin_ = nowNs;
    spanFrames_ = frames;
  }
  return lost_;
}

void BlockCutter::render(AudioClient& client, unsigned frames, uint64_t soundsNs, double rate) noexcept {
  const FlushDenormals flush;
  for (unsigned done = 0; done < frames;) {
    const unsigned part = std::min(frames - done, kMaxBlockFrames);
    // 5000 frames go out as 2048, 2048 and 904, each with its own time and sample number.
    client.render({in, out, part, {sample_, soundsNs + uint64_t(done * 1e9 / rate), rate}});
    for (auto& channel : in) channel += part;
    for (auto& channel : out) channel += part;
    done += part;
    sample_ += part;
  }
}

}  // namespace platform
