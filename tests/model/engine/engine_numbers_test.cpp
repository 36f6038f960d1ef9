/*
 * Checks the engine's small calculations with plain numbers, without a device or a running engine:
 * buffer sizes, load, host times and the ring between an input and an output with different
 * blocks.
 */
#include <gtest/gtest.h>

#include "model/engine/engine.h"
#include "model/engine/host_time_estimate.h"
#include "model/engine/input_ring.h"
#include "model/engine/render_load.h"

namespace quarlo_model {
namespace {

TEST(EngineNumbers, BufferSizesAndEventsPerPass) {
  // Sizes go up to the next power of two, with 64 as the least: 65 becomes 128. But 5000 stays
  // 5000 and is not raised to 8192.
  const unsigned sizes[][2] = {{1, 64}, {64, 64}, {65, 128}, {300, 512}, {4096, 4096}, {5000, 5000}};
  for (const auto [asked, size] : sizes) EXPECT_EQ(Engine::bufferSizeForRequestedSize(asked), size);
  // Up to 512 frames the numbers follow frames / 32 - 1, so 256 gives 7; at 1024 it is 10 and not
  // 31.
  const unsigned events[][2] = {{64, 1}, {128, 3}, {256, 7}, {512, 15}, {1024, 10}};
  for (const auto [frames, most] : events) EXPECT_EQ(Engine::eventsPerPass(frames), most);
}

TEST(EngineNumbers, TheLoadIsToldByWholePercents) {
  constexpr uint64_t kMs = 1'000'000;
  RenderLoad load(0);
  EXPECT_FALSE(load.add(0, 100 * kMs));
  EXPECT_FALSE(load.add(499 * kMs, 500 * kMs));
  // The passes took 100 + 1 + 33 = 134 ms of 808, or 16.58 %. The next takes 113 ms, and both 247
  // / 1500 and 113 / 692 are 16 whole percents, so there is nothing new to tell.
  EXPECT_FLOAT_EQ(load.add(775 * kMs, 808 * kMs).value(), 134.f / 808);
  EXPECT_FALSE(load.add(1387 * kMs, 1500 * kMs)) << "still 16 %";
}

TEST(EngineNumbers, AHostsUnevenCallsGiveEvenTimes) {
  constexpr double kPass = 512 * 1e9 / 48000;
  HostTimeEstimate estimate;
  const uint64_t start = 1'000'000'000'000;
  const uint64_t first = estimate.next(start, kPass, false);
  EXPECT_EQ(first, start + 21333333);  // two passes ahead
  const uint64_t late = estimate.next(start + uint64_t(kPass) + 100'000, kPass, false);
  // The call came 100000 ns late, but the estimate moves by only 250, a 400th of that.
  EXPECT_EQ(late, first + uint64_t(kPass) + 250);
  const uint64_t again = start + 5 * uint64_t(kPass);
  EXPECT_EQ(estimate.next(again, kPass, true), again + 21333333);
}

// An input device with another block size than the output's.
TEST(EngineNumbers, SeparateInputArrivesWithoutGaps) {
  for (const auto& [in, out] : {std::pair(256u, 512u), std::pair(512u, 256u), std::pair(441u, 300u)}) {
    InputRing ring(2);
    std::vector<float> block(in);
    const float* channels[] = {block.data()};
    // Samples count up from 1, so a 0 can only be silence and a lost or repeated sample breaks the
    // sequence.
    float next = 1, expected = 0;
    unsigned heard = 0, written = 0;
    for (unsigned pass = 0; pass < 200; ++pass) {
      // Delivers blocks until the input has caught up with the output. With 441 and 300 one block
      // comes in each of the first three passes and none in the fourth.
      for (; written < (pass + 1) * out; written += in) {
        for (float& sample : block) sample = next++;
        ring.render({channels, {}, in, {}});
      }
      const auto got = ring.read(out);
      ASSERT_EQ(got.size(), 2u);
      for (unsigned i = 0; i < out; ++i) {
        ASSERT_EQ(got[1][i], 0) << "a channel that the device lacks";
        // Silence is allowed only before the first sample; later a 0 fails the check below.
        if (got[0][i] == 0 && heard == 0) continue;
        ASSERT_TRUE(heard++ == 0 || got[0][i] == expected + 1) << in << " " << out << " pass " << pass;
        expected = got[0][i];
      }
    }
    // Of 200 blocks, fewer than ten may pass before the input is heard.
    EXPECT_GT(heard, 190 * out);
  }
}

}  // namespace
}  // namespace quarlo_model
