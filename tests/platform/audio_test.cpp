/*
 * Drives an audio client block by block and checks the samples and times it is given. One small
 * client with an exchangeable render function serves the manual audio, the offline stream and the
 * cutter of large buffers alike. The clock and the stream watch are fed invented times instead, so
 * their results don't depend on the machine. Only the offline stream runs in real time and calls
 * its client while the test thread waits, hence the atomics and the waiting there.
 */
#include "platform/audio.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <functional>
#include <thread>

#include "platform/audio_cycle.h"
#include "platform/host_time.h"
#include "support/within.h"

using namespace platform;

namespace {

struct Client final : AudioClient {
  // Must be set before the first block: calling an empty function throws, and out of a noexcept
  // method that ends the program.
  std::function<void(const AudioBlock&)> onRender;
  void render(const AudioBlock& block) noexcept override { onRender(block); }
};

TEST(ManualAudio, CarriesBlocksOfAnySizeAndTellsTheirTime) {
  Client client;
  std::vector<BlockTime> times;
  client.onRender = [&](const AudioBlock& block) {
    times.push_back(block.time);
    // Only output 1 is written, so that the check of output 0 can show what an untouched channel
    // holds.
    for (unsigned i = 0; i < block.frames; ++i) block.out[1][i] = block.in[0][i] * 2;
  };
  ManualAudio audio(client, 1, 2, 48000);
  // The last frame of the first run; it is lost if the block comes out one frame short.
  audio.input(0)[299] = 0.25f;
  const uint64_t begin = audio.next().hostNs;
  audio.run(300);
  ASSERT_EQ(audio.output(1).size(), 300u);
  EXPECT_EQ(audio.output(1)[299], 0.5f);
  EXPECT_TRUE(std::isnan(audio.output(0)[0]));  // nobody wrote there
  audio.run(5000);
  EXPECT_EQ(audio.output(1).size(), 5000u);
  EXPECT_EQ(times[1].sample, 300u);
  // 300 frames at 48000 Hz last 6.25 ms, which is where the second run has to begin.
  EXPECT_EQ(times[1].hostNs, begin + 6250000);
}

TEST(OfflineAudio, RendersAtItsRateUntilItIsStopped) {
  Client client;
  std::atomic<unsigned> blocks{0}, wrong{0};
  uint64_t nextSample = 0, lastNs = 0;
  client.onRender = [&](const AudioBlock& block) {
    // Each block must start at the sample where the last one ended, at a later time, and bring two
    // inputs. Frame 440 is the last of a block of 441.
    if (block.time.sample != nextSample || block.time.hostNs <= lastNs || block.in.size() != 2 || block.in[1][440])
      ++wrong;
    nextSample += block.frames;
    lastNs = block.time.hostNs;
    std::fill_n(block.out[1], block.frames, 1.f);
    ++blocks;
  };
  const auto stream = AudioStream::open({kOfflineDevice, true, true, 441}, client);
  EXPECT_EQ(stream->facts().device, kOfflineDevice);
  const uint64_t begin = hostTime();
  stream->start();
  ASSERT_TRUE(within(10, [&] { return blocks >= 21; }));
  // From the first block to the 21st there are 20 gaps of 10 ms, so 200 ms; the limit leaves 10 ms
  // of slack.
  EXPECT_GE(hostTime() - begin, 190'000'000u);  // 10 ms a block
  stream->stop();
  const unsigned atStop = blocks;
  // Three more blocks would fall into this time if the stream were still running.
  std::this_thread::sleep_for(std::chrono::milliseconds(30));
  EXPECT_EQ(blocks, atStop);
  EXPECT_EQ(wrong, 0u);
  EXPECT_FALSE(stream->lost());
}

TEST(AudioDevices, OfflineIsAlwaysLast) {
  const auto devices = listAudioDevices();
  EXPECT_EQ(devices.back().id, kOfflineDevice);
  for (const auto& device : devices) EXPECT_NE(device.id, 0u);
}

TEST(CycleClock, SmoothsLateCallsAndFollowsTheDevicesTrueRate) {
  CycleClock clock;
  const unsigned sizes[] = {256, 64, 1024, 300};
  double trueTime = 5e9, worst = 0;
  for (unsigned i = 0; i < 20000; ++i) {
    // The block size changes after each 5000 calls, and the clock must carry on smoothly through
    // the change.
    const unsigned frames = sizes[i / 5000];
    // The product spreads the delays over 0 to 1.98 ms: call 0 is on time, call 1 is 0.38 ms late.
    const double late = (i * 7919 % 100) * 20'000.;  // up to 2 ms
    const double begin = double(clock.begin(uint64_t(trueTime + late), frames, 48000));
    // The delays average about 1 ms, so a smoothed clock runs that far behind the true time. The
    // first 3000 calls are left out while it finds the rate.
    if (i > 3000) worst = std::max(worst, std::abs(begin - trueTime - 1e6));
    trueTime += frames * 1e9 / 48010;  // the crystal is 0.02 % fast
  }
  EXPECT_LT(worst, 300'000);
  trueTime += 1e9;  // a dropout: the line begins anew
  EXPECT_EQ(clock.begin(uint64_t(trueTime), 300, 48000), uint64_t(trueTime));
}

TEST(StreamWatch, TellsSilenceAndRunawayFromNormalCalls) {
  struct Case {
    const char* name;
    unsigned framesPerMs, stepMs, silentFromMs, silentToMs;
    bool lost;
  };
  const Case cases[] = {{"normal", 48, 2, 0, 0, false},
                        {"never calls", 48, 2, 0, 5000, true},
                        {"starts slowly", 48, 2, 100, 2100, false},
                        {"falls silent", 48, 2, 2000, 2600, true},
                        {"calls without end", 4800, 2, 0, 0, true},
                        {"asked once a second", 48, 1000, 0, 0, false}};
  for (const Case& c : cases) {
    StreamWatch watch;
    uint64_t now = 1'000'000'000;
    bool lost = false;
    for (unsigned ms = 0; ms < 5000; ms += c.stepMs) {
      // With both limits at 0 nothing is left out, as each ms is at least 0.
      if (ms < c.silentFromMs || ms >= c.silentToMs) watch.rendered(c.framesPerMs * c.stepMs);
      // The verdict is kept once given, and the watch is still asked at each step.
      lost |= watch.lost(now += c.stepMs * 1'000'000, 48000);
    }
    EXPECT_EQ(lost, c.lost) << c.name;
  }
}

TEST(BlockCutter, HandsLargeDeviceBuffersOverInParts) {
  Client client;
  std::vector<std::pair<uint64_t, unsigned>> parts;
  client.onRender = [&](const AudioBlock& block) {
    parts.emplace_back(block.time.hostNs, block.frames);
    // Each part is filled with its own number, which shows later where the cuts were made.
    std::fill_n(block.out[0], block.frames, float(parts.size()));
  };
  std::vector<float> out(5000);
  BlockCutter cutter(0, 1);
  cutter.out[0] = out.data();
  cutter.render(client, 5000, 1000, 48000);
  // 2048 frames at 48000 Hz last 42666666 ns, added to the start of 1000. After two full parts,
  // 5000 - 4096 = 904 frames remain.
  EXPECT_EQ(parts, (std::vector<std::pair<uint64_t, unsigned>>{{1000, 2048}, {42667666, 2048}, {85334333, 904}}));
  EXPECT_EQ(out[2047], 1);
  EXPECT_EQ(out[2048], 2);
  EXPECT_EQ(out[4999], 3);
}

}  // namespace
