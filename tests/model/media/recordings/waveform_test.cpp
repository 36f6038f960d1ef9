/*
 * Tests the drawing of audio as pairs of lowest and highest values, for a whole segment or for a
 * changed stretch. The audio alternates in sign and grows, so each expected pair shows which
 * frames it was made from. Requests beyond the end of the audio succeed and leave zeros, while
 * those that do not fit the picture or make no sense are refused.
 */
#include "model/media/recordings/waveform.h"

#include <gmock/gmock.h>

#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

using testing::ElementsAreArray;

class WaveformTest : public DomainFixture {
 protected:
  WaveformTest() {
    // Gives 0, -1, 2, -3 and so on to -9. Just these 10 of the 16 frames are active.
    for (int i = 0; i < 10; ++i) audio->channel(0)[i] = i % 2 ? float(-i) : float(i);
    audio->setNumActiveElements(10);
  }
  std::vector<float> picture() const { return {waveform->cv(), waveform->cv() + 8}; }

  const Ref<MediaBufferAudio> audio = MediaBufferAudio::newBuffer(mm(), 16, 2);
  const Ref<MediaBuffer> waveform = MediaBuffer::newBuffer(mm(), kAudioPort, 4, 8);
};

// A pair covers 2^zoom frames, and a segment as many pairs as asked for: segment 1 at zoom 1
// begins at frame 1 * 4 * 2 = 8. Zero always counts, so frame 1 alone gives -1 and 0. The active
// count is the place of the last pair reached: 6 for the fourth, 4 at zoom 2, where the third runs
// past frame 10. The largest numbers must not wrap round into the audio.
TEST_F(WaveformTest, HasTheLowestAndTheHighestOfEachStretch) {
  const struct {
    int segment, zoom, pairs;
    std::vector<float> expected;
    unsigned active;
  } cases[] = {
      {0, 1, 4, {-1, 0, -3, 2, -5, 4, -7, 6}, 6},
      {1, 1, 4, {-9, 8, 0, 0, 0, 0, 0, 0}, 2},  // the second pair is past the end, and the last
      {0, 2, 4, {-3, 2, -7, 6, -9, 8, 0, 0}, 4},
      {0, 0, 2, {0, 0, -1, 0, 0, 0, 0, 0}, 2},
      {0, -1, 4, {0, 0, 0, 0, 0, 0, 0, 0}, 6},
      {7, 31, 4, {0, 0, 0, 0, 0, 0, 0, 0}, 0},
      {INT32_MAX, 31, 4, {0, 0, 0, 0, 0, 0, 0, 0}, 0},
  };
  for (const auto& [segment, zoom, pairs, expected, active] : cases) {
    // The case before has left its own count and picture, so both are reset.
    waveform->setNumActiveElements(8);
    waveform->zeroBufferData();
    EXPECT_TRUE(getWaveformSegment(audio, waveform, segment, zoom, pairs));
    EXPECT_THAT(picture(), ElementsAreArray(expected)) << segment << " " << zoom;
    EXPECT_EQ(waveform->getNumActiveElements(), active) << segment << " " << zoom;
  }
}

TEST_F(WaveformTest, AnUpdateHoldsWhatChanged) {
  // Four frames from frame 4 at zoom 1 make two pairs.
  EXPECT_TRUE(getWaveformUpdate(audio, waveform, 4, 4, 1, 8));
  EXPECT_THAT(picture(), ElementsAreArray({-5.f, 4.f, -7.f, 6.f, 0.f, 0.f, 0.f, 0.f}));
  // The 100 frames are cut off at the end of the audio, and the 4 values allowed are just the two
  // pairs for frames 6 to 9.
  EXPECT_TRUE(getWaveformUpdate(audio, waveform, 6, 100, 1, 4));
  EXPECT_THAT(picture(), ElementsAreArray({-7.f, 6.f, -9.f, 8.f, 0.f, 0.f, 0.f, 0.f}));  // the last frame too
}

TEST_F(WaveformTest, NothingIsDrawnWhereItDoesNotFit) {
  // Five pairs need 10 values and the picture has 8. Doubling the largest count below must not
  // overflow into something that seems to fit.
  EXPECT_FALSE(getWaveformSegment(audio, waveform, 0, 1, 5));
  EXPECT_FALSE(getWaveformSegment(audio, waveform, 0, 1, INT32_MAX));
  EXPECT_FALSE(getWaveformSegment(audio, waveform, -1, 1, 4));
  EXPECT_FALSE(getWaveformSegment(audio, audio, 0, 1, 4));
  EXPECT_FALSE(getWaveformSegment(nullptr, waveform, 0, 1, 4));
  // 9 values are one more than the picture holds.
  EXPECT_FALSE(getWaveformUpdate(audio, waveform, 0, 10, 1, 9));
  EXPECT_FALSE(getWaveformUpdate(audio, waveform, -1, 10, 1, 8));
}

}  // namespace
}  // namespace quarlo_model
