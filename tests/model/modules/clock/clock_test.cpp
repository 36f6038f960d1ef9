/*
 * Tests the arithmetic of musical time without an audio engine. The groove map bends beats for
 * swing, free functions work out bars, beats and the chase of another clock, BeatClock turns
 * sample counts into beats, and ClockWatcher finds new beats and runs a timer from the readings it
 * is given. Most cases call these with hand-picked beats and compare the result with a worked
 * value.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "model/media/clock_watcher.h"
#include "model/media/groove_map.h"
#include "model/modules/clock/beat_clock.h"
#include "model/modules/clock/clock_position.h"

namespace music {
namespace {

// The twelve values not listed are zero.
constexpr std::array<float, 16> kSwing{0, 50, 0, 50};

TEST(GrooveMap, SwingsSixteenths) {
  GrooveMap map;
  map.build(1, kSwing);
  // A delay of 50 moves the second sixteenth from 0.25 to 0.375. The slope is straight length over
  // played length: 0.25 / 0.375 = 2/3, then 0.25 / 0.125 = 2.
  const double starts[] = {0, 0.375, 0.5, 0.875, 1}, slopes[] = {2.0 / 3, 2, 2.0 / 3, 2};
  for (int i = 0; i < 5; ++i) EXPECT_DOUBLE_EQ(map.stepStart(i), starts[i]);
  for (int i = 0; i < 4; ++i) EXPECT_DOUBLE_EQ(map.stepSlope(i), slopes[i]);

  // The played beat is mapped back to the straight one. At 50 percent 0.375 goes half of the way
  // to 0.25, which is 0.3125, and 5.375 shows that the pattern repeats.
  struct {
    double beat, amount, grooved;
  } cases[] = {{0.375, 100, 0.25},  {0.875, 100, 0.75}, {7, 100, 7},       {7.5, 100, 7.5},
               {0.375, 50, 0.3125}, {0.875, 0, 0.875},  {5.375, 100, 5.25}};
  for (const auto& c : cases) EXPECT_NEAR(map.grooveBeat(c.beat, c.amount), c.grooved, 1e-12) << c.beat;
  EXPECT_EQ(map.stepAt(5.4), 1);
}

TEST(GrooveMap, IsStraightAtFirstAndNeverLeavesItsTable) {
  GrooveMap map;
  EXPECT_EQ(map.grooveBeat(2.3, 100), 2.3);
  std::array<float, 16> wild;
  // Unusable delays and lengths may give any groove, but a result that is not finite would spread
  // through all later beats.
  wild.fill(NAN);
  wild[3] = 1e9f;
  wild[4] = -1e9f;
  for (int length : {0, 9, -1}) {
    map.build(length, wild);
    for (double beat = -2; beat < 10; beat += 0.0625) EXPECT_TRUE(std::isfinite(map.grooveBeat(beat, 100)));
  }
}

TEST(ClockPosition, BeatsAndBars) {
  EXPECT_FLOAT_EQ(effectiveTempo(120, 5), 126);
  // 120 a minute is 2 beats a second, times a frame of 0.1814 ms.
  EXPECT_NEAR(beatsPerFrame(120, 8000.0 / 44100), 0.00036281, 1e-8);
  EXPECT_TRUE(startsBeat(0, 0.001));
  EXPECT_TRUE(startsBeat(7.9, 8.1));
  EXPECT_FALSE(startsBeat(8.1, 8.9));
  EXPECT_EQ(barPosition(8.1, 4).bar, 2);
  EXPECT_EQ(barPosition(9.1, 4).beatInBar, 1);
  // With no beats in a bar, each beat counts as a bar instead of dividing by zero.
  EXPECT_EQ(barPosition(9.1, 0).bar, 9);
  for (int beat = 0; beat < 13; ++beat) EXPECT_EQ(isHardSyncBeat(beat, 4), beat == 4 || beat == 8 || beat == 12);
  EXPECT_TRUE(isSurpriseLocate(10, 9.8));
  EXPECT_FALSE(isSurpriseLocate(10, 10.9));
}

TEST(ClockPosition, ChasesAnotherClockWithoutSteppingBack) {
  constexpr int kFrames = 64;
  constexpr double kPerFrame = 0.0004;
  double own = 4.01, reference = 4;  // 10 ms ahead at 60 beats a minute
  for (int block = 0; block < 60; ++block) {
    const BlockBeats beats = chaseClock(own, reference, kPerFrame, kFrames);
    EXPECT_EQ(beats.start, own);
    // The chase may slow down but not stand still, so beats already played do not come again.
    EXPECT_GT(beats.perFrame, 0);
    own = beats.start + beats.perFrame * kFrames;
    reference += kPerFrame * kFrames;
  }
  EXPECT_NEAR(own, reference, 1e-4);
  // A reference that is far away is jumped to at once.
  EXPECT_EQ(chaseClock(own, 0, kPerFrame, kFrames).start, 0);
}

TEST(BeatClock, CountsSamplesWhateverTheBlockSize) {
  BeatClock clock;
  platform::BlockTime time{1000, 0, 44100};
  clock.setBeat(2, time);
  clock.start(time);
  // 441 samples are 10 ms or 0.02 beats at 120, so 1000 blocks add 20 to the 2 set above.
  for (int i = 0; i < 1000; ++i, time.sample += 441) clock.beatAt(time);
  EXPECT_NEAR(clock.beatAt(time), 22, 1e-9);
  clock.setTempo(60, time);
  time.sample += 44100;
  EXPECT_NEAR(clock.beatAt(time), 23, 1e-9);

  time = {0, 0, 48000};  // another stream
  // The sample count starts at 0 again and the rate differs, yet the beat must go on from 23.
  EXPECT_NEAR(clock.beatAt(time), 23, 1e-9);
  time.sample = 48000;
  EXPECT_NEAR(clock.beatAt(time), 24, 1e-9);
  clock.stop(time);
  time.sample += 48000;
  EXPECT_NEAR(clock.beatAt(time), 24, 1e-9);
}

TEST(ClockWatcher, TellsNewBeats) {
  quarlo_model::ClockWatcher watcher;
  struct {
    double beat;
    bool isNew;
  } readings[] = {{3.9, false}, {4.0, true}, {4.5, false}, {2.5, true}};
  // The first reading has nothing to compare with; 2.5 is new although the clock went back.
  for (const auto& r : readings) {
    watcher.readClock(r.beat);
    EXPECT_EQ(watcher.isNewBeat(), r.isNew) << r.beat;
  }
}

TEST(ClockWatcher, TimerCarriesItsOvershoot) {
  quarlo_model::ClockWatcher watcher;
  watcher.setTimer(1);
  watcher.setAutoReset(true);
  for (double beat : {0.0, 0.6, 1.2}) watcher.readClock(beat);
  EXPECT_TRUE(watcher.getTimerFired());
  // 1.2 beats have passed on a timer of 1, so the next round begins with 0.2.
  EXPECT_NEAR(watcher.getTimerValue(), 0.2, 1e-6);

  watcher.locate(3, 1, 1.5f, false);
  watcher.resetTimerNewTime(2);
  EXPECT_EQ(watcher.getTimerValue(), 0.5);
  watcher.resetTimerNewTime(1);
  // 1 - 1.5 would be negative, so the value stops at 0.
  EXPECT_EQ(watcher.getTimerValue(), 0);
}

TEST(ClockWatcher, TheTimerRunsOnWhenTheClockBeginsAnew) {
  quarlo_model::ClockWatcher watcher;
  watcher.setTimer(1);
  // The jump from 99.5 to 0 adds nothing: 0.5 before it and 0.4 after make 0.9. The reading of 0.6
  // brings 1.1.
  for (double beat : {99.0, 99.5, 0.0, 0.4}) watcher.readClock(beat);
  EXPECT_FALSE(watcher.getTimerFired());
  watcher.readClock(0.6);
  EXPECT_TRUE(watcher.getTimerFired());
}

TEST(ClockWatcher, FiresWhenTheCountInEnds) {
  quarlo_model::ClockWatcher watcher;
  watcher.setTimerFired(1);
  watcher.readClock(-0.5);
  EXPECT_TRUE(watcher.isInPreroll());
  EXPECT_FALSE(watcher.getTimerFired());
  // Cleared, so what is seen at beat 0 can only come from the end of the count-in.
  watcher.setTimerFiredFlag(false);
  watcher.readClock(0);
  EXPECT_TRUE(watcher.getTimerFired());
}

}  // namespace
}  // namespace music
