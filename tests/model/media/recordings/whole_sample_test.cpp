/*
 * Checks the outline of a recording, which comes as pairs of lowest and highest value for a window
 * of columns. One test pins the pairs on a short ramp, the other compares the outline with and
 * without a table of peaks.
 */
#include "model/media/recordings/whole_sample.h"

#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

class Outlines : public DomainFixture {
 protected:
  std::vector<float> outline(const WholeSample& sample, WholeSample::Columns columns, WholeSample::Window window) {
    std::vector<float> values;
    // A null answer and an empty list both come back as an empty vector.
    if (const ParamValueArray* answer = sample.newOutline(mm(), columns, window))
      for (const ParamValue value : *answer) values.push_back(value.asFloat());
    return values;
  }
};

TEST_F(Outlines, FollowTheirWindowAndEndWithTheSample) {
  const WholeSample ramp{MediaBufferAudio::newBuffer(mm(), 10, 1)};
  for (unsigned i = 0; i < 10; ++i) ramp.audio->channel(0)[i] = float(i) - 2;
  using Values = std::vector<float>;
  // Ten frames over four columns make 2.5 each, so two are read, from frames 0, 2, 5 and 7. Zero
  // counts in every pair: frames 5 and 6 hold 3 and 4 and give 0, 4.
  EXPECT_EQ(outline(ramp, {0, 4, 4}, WholeSample::kShareRoundedDown), (Values{-2, 0, 0, 1, 0, 4, 0, 6}));
  // Three frames now: column 3 reads frames 7 to 9, and column 4 lies past the end.
  EXPECT_EQ(outline(ramp, {2, 3, 4}, WholeSample::kShareAndOneMore), (Values{0, 5, 0, 7, 0, 0}));
  EXPECT_EQ(outline(ramp, {~0u, 1, 1}, WholeSample::kShareAndOneMore), (Values{0, 0}));
  EXPECT_EQ(outline(ramp, {0, 4, 0}, WholeSample::kShareAndOneMore), Values());
  EXPECT_EQ(outline(ramp, {0, ~0u, 4}, WholeSample::kShareAndOneMore), Values());
}

TEST_F(Outlines, AreTheSameFromTheTableOfPeaks) {
  WholeSample noise{MediaBufferAudio::newBuffer(mm(), 30011, 1)};
  std::mt19937 chance(1);
  for (float& sample : noise.audio->frames(0)) sample = std::normal_distribution<float>()(chance);
  WholeSample quick = noise;
  quick.peaks = WholeSample::newPeakTable(mm(), *noise.audio);
  for (unsigned columns : {1, 7, 100, 600})
    EXPECT_EQ(outline(quick, {0, columns, columns}, WholeSample::kShareAndOneMore),
              outline(noise, {0, columns, columns}, WholeSample::kShareAndOneMore));
}

}  // namespace
}  // namespace quarlo_model
