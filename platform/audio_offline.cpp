/*
 * Stands in for a sound card: a thread of its own calls the client at the pace of real time and
 * drops what it plays. start() makes the thread and stop() ends it, while the thread alone touches
 * the buffers. Input, where wished for, is silence.
 */
#include <time.h>

#include <algorithm>
#include <thread>

#include "platform/audio_backends.h"
#include "platform/audio_cycle.h"
#include "platform/host_time.h"

namespace platform {
namespace {

constexpr unsigned kChannels = 2, kMinFrames = 16;
constexpr double kRate = 44100;
constexpr double kMostCaughtUpNs = 2e8;  // what is later than this begins anew

class OfflineStream final : public AudioStream {
 public:
  OfflineStream(const StreamWish& wish, AudioClient& client)
      : client_(client),
        facts_{kOfflineDevice, wish.input ? kChannels : 0, wish.output ? kChannels : 0,
               std::clamp(wish.frames, kMinFrames, kMaxBlockFrames), kRate},
        silence_(facts_.frames),
        out_(facts_.outputs, std::vector<float>(facts_.frames)) {}
  ~OfflineStream() override { stop(); }

  StreamFacts facts() const override { return facts_; }
  void start() override {
    // A second start() while the thread is there changes nothing.
    if (!thread_.joinable()) thread_ = std::jthread([this](std::stop_token stopping) { run(stopping); });
  }
  // Assigning an empty jthread asks the old one to stop and joins it, so no render runs after this
  // returns. Called from render(), it would have the thread wait for itself.
  void stop() override { thread_ = {}; }
  bool lost() override { return false; }

 private:
  void run(std::stop_token stopping) {
    const double blockNs = facts_.frames * 1e9 / kRate;
    double begin = double(hostTime());
    while (!stopping.stop_requested()) {
      // Set anew for each block, because the cutter moves these pointers on.
      std::fill(cutter_.in.begin(), cutter_.in.end(), silence_.data());
      for (size_t i = 0; i < out_.size(); ++i) cutter_.out[i] = out_[i].data();
      cutter_.render(client_, facts_.frames, uint64_t(begin + blockNs), kRate);
      // Advancing by the exact length, not from the time of waking, keeps delays from adding up.
      // At 512 frames a step is about 11.6 ms; after a delay of 100 ms the sleeps end at once
      // until the blocks have caught up.
      begin += blockNs;
      // After a standstill (a sleeping computer, a stopped program) nobody waits for the missed blocks.
      if (const double now = double(hostTime()); now > begin + kMostCaughtUpNs) begin = now;
      const timespec until{time_t(begin / 1e9), long(uint64_t(begin) % 1'000'000'000)};
      clock_nanosleep(CLOCK_MONOTONIC, TIMER_ABSTIME, &until, nullptr);
    }
  }

  AudioClient& client_;
  // Must stay ahead of silence_, out_ and cutter_, which take their sizes from it.
  StreamFacts facts_;
  std::vector<float> silence_;
  std::vector<std::vector<float>> out_;
  BlockCutter cutter_{facts_.inputs, facts_.outputs};
  std::jthread thread_;
};

}  // namespace

AudioDeviceDesc offlineDevice() {
  return {kOfflineDevice, "Offline", kChannels, kChannels, {unsigned(kRate)}, kMinFrames, kMaxBlockFrames};
}

std::unique_ptr<AudioStream> openOfflineStream(const StreamWish& wish, AudioClient& client) {
  return std::make_unique<OfflineStream>(wish, client);
}

}  // namespace platform
