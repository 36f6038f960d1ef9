/*
 * Checks a waveform picture built from segments that the cache asks for and receives later.
 * PlayedWave keeps the samples and queues the requests, so a test decides when, and in which
 * order, answers arrive. columnsNow gives the picture as it stands, columns the one after the
 * answers are in.
 */
#include <gmock/gmock.h>

#include <random>

#include "support/played_wave.h"

namespace {

using Extremes = WaveCache::Extremes;

// Counts columns that reach above zero, which shows how far a single click is spread.
int numLoud(const std::vector<Extremes>& columns) {
  return int(std::ranges::count_if(columns, [](Extremes column) { return column.high > 0; }));
}

TEST(WaveCache, WritesEveryColumnAtAnyZoom) {
  PlayedWave wave(std::vector<float>(300'000, 0.5f));
  std::mt19937 lots(1);
  std::uniform_real_distribution<float> percent(-10, 110);
  for (int i = 0; i < 300; ++i) {
    // Every third range is empty, and others may be reversed or reach past the ends.
    const float a = percent(lots), b = i % 3 ? percent(lots) : a;
    ASSERT_THAT(wave.columns({a, b}), testing::Each(Extremes{0, 0.5f})) << a << " to " << b;
  }
  PlayedWave empty({});
  EXPECT_THAT(empty.columns({80, 20}), testing::Each(Extremes{}));
  EXPECT_TRUE(empty.requests.empty());
}

TEST(WaveCache, ShowsACoarserLevelWhileItWaitsAndAsksOnce) {
  std::vector<float> samples(176'400);
  // One loud sample at exactly 50 percent. The coarse level smears it over more than ten columns;
  // the fine one leaves one, or two at a column border.
  samples[88'200] = 1;
  PlayedWave wave(samples);
  ASSERT_EQ(wave.requests.size(), 1u);
  EXPECT_EQ(wave.requests[0].zoom, 6);
  wave.answer();
  const int blurred = numLoud(wave.columnsNow({49, 51}));
  const size_t asked = wave.requests.size();
  wave.columnsNow({49, 51});
  EXPECT_EQ(wave.requests.size(), asked);
  EXPECT_GT(blurred, 10);
  EXPECT_THAT(numLoud(wave.columns({49, 51})), testing::AnyOf(1, 2));
}

TEST(WaveCache, FollowsARecordingOverASegmentsBorder) {
  constexpr uint32_t kLength = 600'000, kStep = 1'470, kClickEvery = 4'800;
  constexpr wave::ZoomRange kOverBorder{15, 30};
  PlayedWave wave{std::vector<float>(kLength)};
  wave.columns({60, 61});  // out of sight when it changes
  wave.columns(kOverBorder);
  for (uint32_t start = 0; start < kLength; start += kStep) {
    // The last block is shorter, as 600,000 isn't a multiple of 1,470.
    const uint32_t end = std::min(start + kStep, kLength);
    for (uint32_t frame = start; frame < end; ++frame) wave.samples[frame] = frame % kClickEvery == 7;
    wave.cache->updateWaveCacheFromStart(start, end - start, kLength);
    wave.answer();
  }
  PlayedWave fresh(wave.samples);
  EXPECT_EQ(wave.columnsNow(kOverBorder), fresh.columns(kOverBorder));
  EXPECT_EQ(wave.columns({60, 61}), fresh.columns({60, 61}));
  EXPECT_EQ(wave.columns({}), fresh.columns({}));
  // There are 125 clicks, and none may be lost in the full view.
  EXPECT_GE(numLoud(wave.columns({})), int(kLength / kClickEvery));
}

TEST(WaveCache, MendsASegmentThatWasDrawnBeforeAChange) {
  PlayedWave wave{std::vector<float>(600'000)};
  wave.answer();
  wave.columnsNow({60, 61});
  const WaveCache::Request early = wave.requests.front();
  // Answered from the silent samples but delivered after the change below, so the cache must not
  // take it as current.
  const std::vector<float> stale = wave.answerTo(early);
  wave.requests.pop_front();
  wave.columnsNow({10, 11});
  wave.samples[360'010] = 1;
  wave.cache->updateWaveCacheFromStart(360'000, 200, 600'000);
  wave.cache->take(early, stale);
  wave.answer();
  EXPECT_GT(numLoud(wave.columns({60, 61})), 0);
}

TEST(WaveCache, KeepsTheOldPictureUntilTheNewOneArrives) {
  PlayedWave wave(std::vector<float>(20'000, 0.5f));
  const WaveCache::Request old = wave.requests.front();
  const std::vector<float> oldAnswer = wave.answerTo(old);
  wave.answer();
  wave.samples.assign(30'000, -0.25f);
  wave.cache->updateWaveCacheFromStart(100, 200, 30'000);  // another length: another waveform
  EXPECT_THAT(wave.columnsNow({}), testing::Each(Extremes{0, 0.5f}));
  wave.answer();
  // A late answer for the previous waveform must not replace the new picture.
  wave.cache->take(old, oldAnswer);
  EXPECT_THAT(wave.columnsNow({}), testing::Each(Extremes{-0.25f, 0}));
}

}  // namespace
