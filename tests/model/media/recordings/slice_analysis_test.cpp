/*
 * Checks how a recording is cut into slices, evenly or at its hits, and the peak search on a plain
 * row of levels. The fixture makes one second of synthetic drum hits at chosen times. Slices are
 * given in percent of the length, so a hit at 250 ms is expected near 25.
 */
#include "model/media/recordings/slice_analysis.h"

#include <gmock/gmock.h>

#include <cmath>

#include "model/media/media_buffer.h"
#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

using testing::ElementsAre;
using testing::FloatNear;

class SliceAnalysisTest : public DomainFixture {
 protected:
  // One second with a drum hit at each of these milliseconds.
  MediaBufferAudio* hits(std::initializer_list<int> milliseconds) {
    constexpr unsigned kRate = 48000;
    auto* audio = MediaBufferAudio::newBuffer(mm(), kRate, 1);
    for (const int start : milliseconds)
      for (unsigned i = unsigned(start) * 48; i < kRate; ++i) {
        // 48 frames make a millisecond, so t is the time in seconds since this hit began.
        const float t = float(i - unsigned(start) * 48) / kRate;
        // Added rather than set, so that a hit sounds over the tail of the one before. After 100
        // ms a hit is down to about 5 percent.
        audio->channel(0)[i] += std::sin(1000 * t) * std::exp(-30 * t);
      }
    return audio;
  }
};

TEST_F(SliceAnalysisTest, AGridIsEven) {
  // 100 / 8 = 12.5 percent apart; the end itself is no slice. Zero or a negative count gives none.
  EXPECT_THAT(runSliceAnalysisGrid(8), ElementsAre(0, 12.5, 25, 37.5, 50, 62.5, 75, 87.5));
  EXPECT_THAT(runSliceAnalysisGrid(0), ElementsAre());
  EXPECT_THAT(runSliceAnalysisGrid(-1), ElementsAre());
}

TEST_F(SliceAnalysisTest, EachHitBeginsASlice) {
  const auto slices = [](const MediaBufferAudio* audio, unsigned max, unsigned minMs) {
    return runSliceAnalysisAuto(audio, 48000, 0.7f, max, minMs * 48);
  };
  EXPECT_THAT(slices(hits({0, 250, 600}), 64, 50), ElementsAre(0, FloatNear(25, 0.1f), FloatNear(60, 0.1f)));
  // With room for two slices the earliest two are kept.
  EXPECT_THAT(slices(hits({0, 250, 600}), 2, 50), ElementsAre(0, FloatNear(25, 0.1f)));
  // 300 ms comes 200 after the first hit, less than the 250 asked for, while 500 comes 400 after
  // it. The first slice lies at 0 although its hit is at 100 ms.
  EXPECT_THAT(slices(hits({100, 300, 500}), 64, 250), ElementsAre(0, FloatNear(50, 0.1f)));  // the second is too close
  EXPECT_THAT(slices(hits({}), 64, 50), ElementsAre());
  EXPECT_THAT(slices(nullptr, 64, 50), ElementsAre());

  // A steady rise has no hit in it, so not even a slice at 0 is made.
  MediaBufferAudio* rising = MediaBufferAudio::newBuffer(mm(), 5000, 1);  // no whole number of blocks
  for (int i = 0; i < 5000; ++i) rising->channel(0)[i] = float(i) / 5000;
  EXPECT_THAT(slices(rising, 64, 50), ElementsAre());
}

// Levels: valleys and peaks by the rule, wherever the pieces are cut.
TEST_F(SliceAnalysisTest, PeaksAreRelativeToTheirNeighbours) {
  // The 0.4 counts as a peak though it is far below the 1 and the 2, because it stands out from
  // the 0.1 on either side. The 0 at the end is not reported as a valley.
  const std::vector<float> levels{0, 0.5f, 1, 0.6f, 0.2f, 0.1f, 0.15f, 0.4f, 0.3f, 0.1f, 2, 0};
  // Every cut, with an empty piece at either end too, must give the same result. So the search
  // carries its state from call to call and counts locations from the first piece: cut at 6, the
  // peak at 7 is entry 1 of the second piece.
  for (size_t cut = 0; cut <= levels.size(); ++cut) {
    PeakSearch search(0.5f, 0);
    search.analyzeForPeaks(std::span(levels).first(cut));
    search.analyzeForPeaks(std::span(levels).subspan(cut));
    std::vector<std::pair<unsigned, bool>> found;
    for (const auto& [location, peak] : search.getExtremes()) found.emplace_back(location, peak);
    EXPECT_THAT(found, ElementsAre(std::pair(0u, false), std::pair(2u, true), std::pair(5u, false), std::pair(7u, true),
                                   std::pair(9u, false), std::pair(10u, true)))
        << cut;
  }
}

}  // namespace
}  // namespace quarlo_model
