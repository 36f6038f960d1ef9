/*
 * Checks the conversions between decibels, fader travel, ratios and notes, and the gains that move
 * smoothly to their target. The conversions are compared with fixed values and at their limits.
 * The smoothed gains work on a buffer of ones, so that the output is the gain itself.
 */
#include "model/music/gain.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <vector>

#include "model/music/smoothed_gain.h"
#include "model/music/units.h"

namespace music {
namespace {

TEST(Gain, FaderTravel) {
  struct {
    float dB, mm;
  } cases[] = {{0, 100}, {10, 131.5789f}, {-6, 81.0526f}, {-10, 68.421f}, {-40, 21.0526f}, {-60, 5.26316f}, {-300, 0}};
  for (const auto& c : cases) EXPECT_NEAR(dBToFaderMM(c.dB), c.mm, 0.001) << c.dB;
  EXPECT_EQ(faderMMtoDB(0), -200);
  // Just past the top of the travel at 131.5789 mm, so the result stays at 10 dB.
  EXPECT_EQ(faderMMtoDB(131.6f), 10);
  EXPECT_NEAR(faderMMToRatio(100), 1, 1e-6);
  for (float dB = -60; dB <= 10; dB += 0.5f) EXPECT_NEAR(faderMMtoDB(dBToFaderMM(dB)), dB, 0.001);
}

TEST(Gain, Ratios) {
  EXPECT_EQ(logParamToRatio(0), 1);
  EXPECT_NEAR(logParamToRatio(20), 10, 1e-5);
  EXPECT_NEAR(logPowerParamToRatio(20), 100, 1e-3);
  EXPECT_NEAR(ratioToLog(0.5f), -6.0206f, 1e-4);
  EXPECT_NEAR(ratioToPowerLog(0.5f), -3.0103f, 1e-4);
}

TEST(Units, NotesAndBounds) {
  EXPECT_FLOAT_EQ(noteNumToFreq(57), 440);
  EXPECT_EQ(noteNumToFreqHQ(57), 440);
  EXPECT_EQ(noteNumToFreqHQ(69), 880);
  EXPECT_NEAR(freqToNoteNum(440), 57, 1e-4);
  EXPECT_EQ(limitValue(NAN, 2, 5), 2);
  // When the bounds are crossed the upper one wins for a value above it: 4 gives 3. A 2 is below
  // both and gives the lower bound, 5.
  EXPECT_EQ(limitValue(4, 5, 3), 3);
  EXPECT_EQ(limitIntValue(4, 5, 3), 3);
  EXPECT_EQ(limitIntValue(2, 5, 3), 5);
  EXPECT_EQ(limitIntValue(5, 10, 0), 0);
  EXPECT_EQ(roundToFloat(-2.5f), -3);
}

TEST(SmoothedGain, StepsTowardsTheTargetAndStopsWithinReach) {
  std::vector<float> ones(4, 1.f), out(4);
  const float reached = applyGain(ones.data(), out.data(), 4, 1, 0.5f);
  // Each frame covers a hundredth of what is left: 1 - 0.01 * 0.5 is 0.995, then 0.01 * 0.495 less
  // is 0.99005.
  const std::array<float, 4> expected{0.9950000f, 0.9900500f, 0.9851495f, 0.9802980f};
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(out[i], expected[i], 1e-7);
  EXPECT_EQ(reached, out[3]);

  // Already near enough to the target, so the gain stays as it is and is not set to 1.
  EXPECT_EQ(applyGain(ones.data(), out.data(), 4, 0.99995f, 1), 0.99995f);
  EXPECT_EQ(out[0], 0.99995f);
  EXPECT_EQ(applyGain(ones.data(), out.data(), 0, 1, 0), 1);

  // 0.99 to the power of 917 is the first to fall below 0.0001, which is where the smooth ramp
  // counts as settled.
  for (auto [ramp, frames] : {std::pair{kSmoothRamp, 917}, {kQuickRamp, 88}}) {
    float gain = 1;
    int taken = 0;
    for (; !gainIsSettled(gain, 0); ++taken) gain = ramp.step(gain, 0);
    EXPECT_EQ(taken, frames);
  }
}

TEST(SmoothedGain, BalanceTurnsDownTheFarSideOnly) {
  EXPECT_EQ(balanceForPan(0.5f).left, 0.5f);
  EXPECT_EQ(balanceForPan(0.5f).right, 1);
  EXPECT_EQ(balanceForPan(-1).ofChannel(1), 0);
  std::vector<float> ones(2000, 1.f), out(2000);
  float pan = 1;
  // For the left channel, pan 1 is silence and 0.5 is half. The pan is moved in place, and 2000
  // frames are enough for it to settle.
  EXPECT_NEAR(applyVolumeAndPan(ones.data(), out.data(), out.size(), 0, 1, pan, 0.5f), 1, 1e-4);
  EXPECT_NEAR(pan, 0.5f, 1e-4);
  EXPECT_NEAR(out.back(), 0.5f, 1e-4);
}

}  // namespace
}  // namespace music
