/*
 * Checks the timing rules of a sequencer step without a sound engine. Plain functions give the
 * length of a step, its groove, gate, velocity and recorded values, and the tests compare them
 * with worked numbers, mostly at the limits. GateGenerator and PitchGlide keep state: a step is
 * set up first with reset or startStep, then they are read with rising times. Times are in beats.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "model/modules/sequencers/gate_generator.h"
#include "model/modules/sequencers/note_step.h"
#include "model/modules/sequencers/pitch_glide.h"
#include "model/modules/sequencers/step_length.h"

namespace music {
namespace {

using quarlo_model::GateGenerator;
using quarlo_model::GatePattern;

TEST(StepLength, Rates) {
  struct {
    StepRate rate;
    float beats;
  } cases[] = {{{kRateByTable, 6}, 0.25f},
               {{kRateByTable, 19}, 1},
               {{kRateByFraction, 0, 3, 4}, 0.75f},
               {{kRateByFraction, 0, 3, 0}, 1000},
               {{kRateByFraction, 0, 0, 0}, 0.001f},
               {{kRateByPercent, 0, 1, 1, 0.5f}, 0.01f},
               {{kRateBySpeed, 0, 1, 1, 25, 3}, 4.f / 3},
               {{4}, 0.25f}};
  for (const auto& c : cases) EXPECT_FLOAT_EQ(beatsPerStep(c.rate, 4), c.beats) << c.rate.mode;
  EXPECT_EQ(stepLengthFactor(7, true), 0.375f);
  // The comparison is exact, so the table value 0.333333f must stay as it is; 1.f / 3 is another
  // float. Without the table the number passes through, as 12 does below.
  EXPECT_EQ(stepLengthFactor(8.9f, true), 0.333333f);
  EXPECT_EQ(stepLengthFactor(17, true), 1);
  EXPECT_EQ(stepLengthFactor(12, false), 12);
}

TEST(StepLength, GrooveMovesTheStartOfAStep) {
  // The second argument is the step's own groove, the third that of the next step. A later start
  // shortens the step, a later successor lengthens it: half a groove is 15 percent of 0.25, so
  // 0.0375 goes off or on.
  EXPECT_DOUBLE_EQ(grooveStepTime(0.25, 0.5, 0), 0.2125);
  EXPECT_DOUBLE_EQ(grooveStepTime(0.25, 0, 0.5), 0.2875);
}

TEST(StepLength, Gates) {
  struct {
    float gate, adjust;
    double time;
  } cases[] = {{1, 1, 1.05}, {0.999f, 1, 0.999}, {0.5f, 2, 1.05}, {0.5f, 0.5f, 0.25}, {0, 2, 0}, {1, 0.5f, 1.05}};
  for (const auto& c : cases) EXPECT_NEAR(gateTimeOfStep(adjustedGate(c.gate, c.adjust), 1), c.time, 1e-6);
  EXPECT_EQ(divideCount(0), 1);
  EXPECT_EQ(divideCount(NAN), 1);
  EXPECT_EQ(divideCount(99), 16);
}

// Plays a step in 64ths of a beat and answers how long the gate is on and off in turn.
std::vector<int> gateRuns(GateGenerator& generator, int readings) {
  std::vector<int> runs;
  // No gate value is -1, so the first reading opens a run and runs.back() has something to count
  // in.
  float previous = -1;
  for (int i = 0; i < readings; ++i) {
    generator.readClock(i / 64.0);
    if (generator.getGateValue() != previous) runs.push_back(0);
    previous = generator.getGateValue();
    ++runs.back();
  }
  return runs;
}

TEST(GateGenerator, DividesAStep) {
  struct {
    double stepTime, gateTime;
    unsigned divide;
    std::vector<int> runs;
  } cases[] = {{0.25, 0.125, 1, {8, 56}},
               {1, 0.5, 4, {8, 8, 8, 8, 8, 8, 8, 8}},
               {1, 0, 4, {64}},
               {1, 1, 2, {64}}};  // no time to close the gate between the two
  for (const auto& c : cases) {
    GateGenerator generator;
    generator.reset(c.stepTime, c.gateTime, c.divide, 0);
    const auto runs = gateRuns(generator, 64);
    if (c.gateTime < c.stepTime) {
      EXPECT_EQ(runs, c.runs);
    } else {
      EXPECT_EQ(runs.front(), c.runs.front());
    }
  }
}

TEST(GatePattern, Arpeggio) {
  const GatePattern even = GatePattern::newArpPattern(1, 3, 1), odd = GatePattern::newArpPattern(3, 3, 0.9f),
                    offLast = GatePattern::newArpPattern(2, 3, 0.9f);
  EXPECT_EQ(even.firstPatternSize(), 6u);
  double sum = 0;
  // The eight pulses have different lengths but together must fill the step exactly.
  for (unsigned i = 0; i < 8; ++i) sum += odd.timeForStep(i, 3);
  EXPECT_NEAR(sum, 1, 1e-6);
  EXPECT_NEAR(even.timeForStep(4, 3), 1.0 / 6, 1e-6);
  EXPECT_NEAR(odd.timeForStep(4, 3), 0.25, 1e-6);
  EXPECT_NEAR(offLast.timeForStep(5, 3), 0.25, 1e-6);
}

TEST(GateGenerator, SwingNeverClosesAPulseCompletely) {
  GateGenerator generator;
  generator.setGatePattern(GatePattern::newArpPattern(2, 2, 1));
  generator.reset(16, 1, 2, 1);
  // Each of the two pulses takes 8 beats, which is 512 readings. The value changes 5 readings
  // before the pulse ends, so even at full swing there is an edge between pulses.
  EXPECT_THAT(gateRuns(generator, 16 * 64), testing::ElementsAre(507, 5, 507, 5));
}

TEST(PitchGlide, BendsToTheNextStepOverTheEndOfTheGate) {
  PitchGlide glide;
  glide.startStep(0.5f, 1, 7, 12);
  std::vector<std::pair<double, float>> sent;
  for (int ms = 0; ms <= 1000; ++ms) {  // 60 beats a minute
    if (const auto value = glide.next(ms / 1000.0, 1)) sent.push_back({ms / 1000.0, *value});
  }
  // From the end of the gate to the end of the step there are 501 readings, but just 17 values:
  // the glide spaces its messages about 30 ms apart.
  ASSERT_EQ(sent.size(), 17u);
  EXPECT_EQ(sent.front(), std::pair(0.5, 0.f));
  // The glide has the second half of the step, hence the factor 2, and ends at 7 of the 12
  // semitones of the bend range. At 0.75 it is half way, at 0.5 * 7 / 12.
  for (const auto& [time, value] : sent) EXPECT_NEAR(value, (time - 0.5) * 2 * 7 / 12, 1e-6);

  glide.startStep(1, 1, -7, 2);  // down as far as the wheel goes
  glide.next(0, 30);
  // -7 semitones in a range of 2 would be -3.5 and is limited to -1.
  EXPECT_EQ(glide.next(1, 1), -1.f);
  glide.startStep(0.5f, 0, 7, 12);
  glide.next(0, 30);
  EXPECT_FALSE(glide.next(0, 1));  // a gate without length
}

TEST(NoteStep, SendsAndRecords) {
  // The second argument scales the distance from 0.5: 0.5 + 0.4 * 0.5 = 0.7. Offsets are added
  // after that, and a sum below zero still gives a positive velocity.
  EXPECT_FLOAT_EQ(stepVelocity(0.9f, 0.5f, 0), 0.7f);
  EXPECT_FLOAT_EQ(stepVelocity(0.05f, 1, 0, -0.07f), 0.02f);
  EXPECT_EQ(stepVelocity(0.9f, 1, 0.5f), 1);

  // The first argument is the time left in the step. With less than half of it left, a played note
  // counts for the next step; what has passed becomes the gate, at least 0.1.
  EXPECT_FALSE(belongsToNextStep(0.6, 1));
  EXPECT_TRUE(belongsToNextStep(0.4, 1));
  EXPECT_EQ(recordedGate(0.75, 1), 0.25f);
  EXPECT_EQ(recordedGate(0.99, 1), 0.1f);
  EXPECT_EQ(recordedInterval(67.4f, 60, -12, 12), 7);
  EXPECT_EQ(recordedInterval(90, 60, -12, 12), 12);
  EXPECT_EQ(rangeForInterval(-13), 1);
  EXPECT_EQ(rangeForInterval(31), 2);
  EXPECT_EQ(rangeForInterval(3), 0);
}

}  // namespace
}  // namespace music
