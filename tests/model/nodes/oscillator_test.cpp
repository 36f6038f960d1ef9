/*
 * Checks three oscillators: a low-frequency one with several waveforms, a sine for audio, and a
 * voice that can run freely or follow the beat. Time reaches the low-frequency ones as
 * milliseconds per control frame, tempo and beats per bar, from which cycle lengths are worked
 * out. Random numbers come from callbacks, so the tests can fix or count them. The voice is moved
 * by advance, which may ask for its increments to be worked out again before its value is read.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "model/modules/clock/clock_position.h"
#include "model/music/units.h"
#include "model/nodes/lfo_oscillator.h"
#include "model/nodes/lfo_voice.h"
#include "model/nodes/sine_oscillator.h"

namespace music {
namespace {

constexpr LfoTime kTime{0.18140590f, 120, 4};  // control frames of 8 at 44100
// A fixed answer wherever a random number is asked for, so results repeat.
constexpr auto kHalf = [] { return 0.5f; };

std::vector<float> render(LfoOscillator& lfo, size_t frames) {
  std::vector<float> out(frames);
  lfo.render(out.data(), frames, kTime, kHalf, kHalf);
  return out;
}

TEST(LfoOscillator, CycleLengths) {
  // At 120 beats a minute, 16 sixteenths, 4 beats and 1 bar of 4 beats all last 2000 ms. No cycle
  // is shorter than 10 ms: 200 Hz would be 5, and 0 beats would be 0.
  struct {
    int unit;
    float frequency, ms;
  } cases[] = {{kHertz, 1, 1000}, {kHertz, 200, 10}, {kSixteenths, 16, 2000},
               {kBeats, 4, 2000}, {kBars, 1, 2000},  {kBeats, 0, 10}};
  for (const auto& c : cases) {
    LfoOscillator lfo;
    lfo.setBaseUnit(c.unit);
    lfo.setFrequency(c.frequency);
    render(lfo, 1);
    // The increment is in degrees per control frame.
    EXPECT_NEAR(lfo.phaseIncrement(), kTime.msPerFrame * 360 / c.ms, 1e-5) << c.unit << " " << c.frequency;
  }
  LfoOscillator lfo;
  lfo.setWaveform(LfoOscillator::kSquare);
  // A second is 5512.5 control frames, so the next cycle begins at index 5512, and 3 * 5513 frames
  // just include the start of the fourth cycle.
  const auto out = render(lfo, 3 * 5513);
  int rises = 0;
  for (size_t i = 1; i < out.size(); ++i) rises += out[i] > out[i - 1];
  EXPECT_EQ(rises, 3);
  EXPECT_EQ(out[5512], 1);  // the 5513th frame starts the next cycle
  EXPECT_EQ(out[5511], -1);
}

TEST(LfoOscillator, WaveformsAtAPhase) {
  // Phases are in degrees and may exceed a turn: 900 is two and a half turns, where the sine is 0.
  struct {
    int waveform;
    float phase, value;
  } cases[] = {{LfoOscillator::kSine, 90, 1},          {LfoOscillator::kSine, 900, 0},
               {LfoOscillator::kSquare, 179, 1},       {LfoOscillator::kSquare, 181, -1},
               {LfoOscillator::kFallingSaw, 90, 0.5f}, {LfoOscillator::kTriangle, 270, -1},
               {LfoOscillator::kTriangle, 45, 0.5f}};
  for (const auto& c : cases) {
    LfoOscillator lfo;
    lfo.setWaveform(c.waveform);
    lfo.setInitialPhase(c.phase);
    EXPECT_NEAR(render(lfo, 1)[0], c.value, 0.002) << c.waveform << " " << c.phase;
  }
}

TEST(LfoOscillator, RandomStepsChangeTwiceACycle) {
  LfoOscillator lfo;
  lfo.setWaveform(LfoOscillator::kRandomSteps);
  std::vector<float> out(5513 * 2);
  int draws = 0;
  // Every draw returns a new value, 1/8, 2/8 and so on, so both the number and the order of draws
  // can be seen.
  lfo.render(out.data(), out.size(), kTime, kHalf, [&] { return static_cast<float>(++draws) / 8; });
  EXPECT_EQ(draws, 4);
  EXPECT_EQ(out[100], 0);
  // By frame 3000 half a cycle, about 2756 frames, has passed. The first draw, 1/8, is stretched
  // from 0..1 to -1..1: 2 / 8 - 1 = -0.75.
  EXPECT_EQ(out[3000], -0.75f);
}

int cyclesInASecond(double sampleRate) {
  SineOscillator oscillator;
  oscillator.setSampleRate(sampleRate);
  oscillator.setFrequency(440);
  std::vector<float> out(static_cast<size_t>(sampleRate) + 1);
  oscillator.render(out.data(), out.size());
  int cycles = 0;
  // Counts the steps from below zero to zero or above, one in each cycle.
  for (size_t i = 1; i < out.size(); ++i) cycles += out[i - 1] < 0 && out[i] >= 0;
  EXPECT_NEAR(*std::max_element(out.begin(), out.end()), 1, 0.01);
  return cycles;
}

TEST(SineOscillator, IsInTuneAtAnyRate) {
  for (double rate : {44100., 48000., 96000.}) EXPECT_NEAR(cyclesInASecond(rate), 440, 1) << rate;
}

TEST(SineOscillator, KeepsItsLevelAndPitchAtTheLowEnd) {
  for (float hertz : {1.f, 2.f}) {
    SineOscillator oscillator;
    oscillator.setFrequency(hertz);
    std::vector<float> second(44100);
    // Ten whole seconds at a whole number of hertz should end where they began, so drift in level
    // or phase shows in the last second.
    for (int i = 0; i < 10; ++i) oscillator.render(second.data(), second.size());
    EXPECT_NEAR(*std::max_element(second.begin(), second.end()), 1, 0.001) << hertz;
    EXPECT_NEAR(second[0], 0, 0.001) << hertz;
  }
}

TEST(SineOscillator, ChangesItsFrequencyWithoutAJump) {
  SineOscillator oscillator;
  oscillator.setFrequency(441);
  std::vector<float> out(200);
  oscillator.render(out.data(), 133);
  // Frame 133 lies inside a cycle of 100 frames, where restarting the phase would be heard as a
  // jump.
  oscillator.setFrequency(220.5f);
  oscillator.render(out.data() + 133, 67);
  // The steepest step of the faster tone is 2 * pi / 100 = 0.0628, just below the limit.
  for (size_t i = 1; i < out.size(); ++i) EXPECT_LT(std::fabs(out[i] - out[i - 1]), 0.064) << i;
}

TEST(LfoVoice, ShapesFollowThePulseWidth) {
  // The width is in degrees and splits the cycle: with 90, the first half of a sine is squeezed
  // into 0 to 90 and the second spread over 90 to 360. So its peak lies at 45 and its trough at
  // 225.
  struct {
    int shape;
    float phase, width, value;
  } cases[] = {{kLfoSquare, 89, 90, 1}, {kLfoSquare, 90, 90, -1},   {kLfoSaw, 0, 90, 1},         {kLfoSaw, 90, 90, 0},
               {kLfoSaw, 360, 90, -1},  {kLfoTriangle, 45, 90, 1},  {kLfoTriangle, 225, 90, -1}, {kLfoSine, 45, 90, 1},
               {kLfoSine, 225, 90, -1}, {kLfoTriangle, 360, 180, 0}};
  for (const auto& c : cases) EXPECT_NEAR(lfoShapeAt(c.shape, c.phase, c.width), c.value, 0.002) << c.shape;
  EXPECT_EQ(scaledLfo(1, 0.5f, -1, 1), 0.5f);
  // With a depth of 0 the middle of the range remains, 5 between 0 and 10.
  EXPECT_EQ(scaledLfo(1, 0, 0, 10), 5);
}

TEST(LfoVoice, FreeCycleIsSplitByThePulseWidth) {
  LfoSettings settings;
  settings.unit = kHertz;
  settings.frequency = 1;
  // In the settings the width is a percentage: the first 180 degrees take 250 of the 1000 ms and
  // the rest 750.
  settings.pulseWidth = 25;
  LfoVoice voice;
  voice.reset(0);
  voice.recalcValueIncrements(settings, kTime);
  int first = 0, second = 0;
  // The phase starts at 0, so it has to move once before the test for the end. The loop relies on
  // the cycle ending at exactly 0.
  do {
    if (voice.advance(settings, kTime, 0)) voice.recalcValueIncrements(settings, kTime);
    ++(voice.phase() < 180 ? first : second);
  } while (voice.phase() != 0);
  EXPECT_NEAR(first * kTime.msPerFrame, 250, 1);
  EXPECT_NEAR(second * kTime.msPerFrame, 750, 1);
}

TEST(LfoVoice, LockedToTheClockItStartsWithTheBeat) {
  LfoSettings settings;
  settings.frequency = 4;
  LfoVoice voice;
  for (double beat : {0., 4., 8.}) {
    voice.advance(settings, kTime, beat);
    EXPECT_EQ(voice.phase(), 0);
  }
  voice.advance(settings, kTime, 5);
  // Beat 5 is one beat into the second cycle of four, a quarter turn.
  EXPECT_EQ(voice.phase(), 90);
  settings.unit = kBars;
  voice.advance(settings, kTime, 4);
  // Four bars are 16 beats, so beat 4 is again a quarter turn.
  EXPECT_EQ(voice.phase(), 90);
}

// Start phases, hard sync and damaged periods together must not leave the shapes.
TEST(LfoVoice, StaysInRange) {
  for (int unit = kHertz; unit <= kWideRange; ++unit) {
    for (int shape = kLfoSine; shape <= kLfoSampleAndHold; ++shape) {
      for (float frequency : {0.f, 0.3f, 4.f, 100.f, NAN}) {
        LfoSettings settings{shape, unit, 4, 50, frequency, 270};
        LfoVoice voice;
        voice.reset(270);
        voice.recalcValueIncrements(settings, kTime);
        // 16 beats of 100 frames.
        for (int frame = 0; frame < 16 * 100; ++frame) {
          const double beat = frame / 100.0;
          if (voice.advance(settings, kTime, beat)) voice.recalcValueIncrements(settings, kTime);
          // Sync is asked for on whole beats, after the advance and before the value is read, so
          // the value already comes from the reset phase.
          if (frame % 100 == 0 && isHardSyncBeat(frame / 100, settings.hardSync)) voice.hardSync(settings);
          const float value = voice.value(settings, kHalf);
          // Both comparisons are false for NAN, so a damaged frequency that reached the output
          // would fail here too.
          ASSERT_TRUE(value >= -1 && value <= 1) << unit << " " << shape << " " << frequency << " " << value;
        }
      }
    }
  }
}

}  // namespace
}  // namespace music
