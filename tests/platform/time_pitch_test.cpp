/*
 * Tests a unit that changes the speed and pitch of sound independently. It pulls its input from a
 * source, here a wave computed from the frame number, and the source counts what was pulled. The
 * tests compare that count and the output with the unit's own account of where it is, and also
 * check a clean start, the lag in live use and that rendering leaves the heap alone.
 */
#include "platform/time_pitch.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <vector>

#include "support/realtime_guard.h"

namespace platform {
namespace {

constexpr double kStretchRate = 48000;

// Left: the wave; right: its opposite.
struct StretchedWave final : TimePitch::Source {
  explicit StretchedWave(std::function<float(long)> wave) : at(std::move(wave)) {}
  // Hands out consecutive frames whatever the block size, so pulled is both the next frame and the
  // total demand so far.
  void pull(float* left, float* right, unsigned frames) override {
    for (unsigned i = 0; i < frames; ++i) right[i] = -(left[i] = at(pulled++));
  }
  std::vector<float> heardThrough(TimePitch& unit, unsigned frames) {
    std::vector<float> left(frames), right(frames);
    unit.render(*this, left.data(), right.data(), frames);
    EXPECT_EQ(left.back(), -right.back());
    return left;
  }
  std::function<float(long)> at;
  long pulled = 0;
};

float concertA(long frame) { return float(std::sin(2 * std::numbers::pi * 440 * double(frame) / kStretchRate)); }
float ownPlace(long frame) { return float(frame); }

TEST(TimePitch, SpeedAndPitchDoNotDependOnEachOther) {
  TimePitch unit(kStretchRate);
  for (auto [speed, pitch] : {std::pair{0.5, 1.}, {1., 1.5}, {2., 0.5}, {0.25, 4.}}) {
    StretchedWave source(concertA);
    unit.setSpeed(speed);
    unit.setPitch(pitch);
    // Starts the count of frames heard anew but keeps the speed and pitch just set, as the checks
    // below rely on both.
    unit.clear();
    const std::vector<float> heard = source.heardThrough(unit, 48000);
    int periods = 0;
    // Each rise through zero is one period. In the one second rendered, a pitch of 1.5 gives 660
    // of them at whatever speed.
    for (size_t i = 1; i < heard.size(); ++i) periods += heard[i - 1] <= 0 && heard[i] > 0;
    EXPECT_NEAR(periods, 440 * pitch, 2) << speed;
    // At a speed of 0.25, for example, one second of output uses up 12,000 frames of the source.
    // What was pulled beyond that counts as ahead.
    EXPECT_NEAR(unit.framesHeard(), 48000 * speed, 1);
    EXPECT_NEAR(unit.framesAhead(), double(source.pulled) - 48000 * speed, 1);
  }
}

TEST(TimePitch, ANoteBeginsAtOnceAndWithNothingOfTheLast) {
  TimePitch unit(kStretchRate);
  // The second round uses the same unit again, so a rest of the first note would show beyond 1e-6.
  for (int note = 0; note < 2; ++note) {
    StretchedWave source(concertA);
    unit.clear();
    const std::vector<float> heard = source.heardThrough(unit, 1000);
    for (long i = 0; i < 1000; ++i) ASSERT_NEAR(heard[i], concertA(i), 1e-6) << i;
  }
}

TEST(TimePitch, TellsWhereTheSoundIsWhileSpeedAndPitchMove) {
  TimePitch unit(kStretchRate);
  // Each sample's value is its own frame number, so the output itself tells which place of the
  // source is heard.
  StretchedWave source(ownPlace);
  std::minstd_rand chance;
  std::uniform_real_distribution octaves(-0.5, 0.5);
  for (int block = 0; block < 400; ++block) {
    // Between about 0.71 and 1.41, drawn separately for speed and pitch.
    unit.setSpeed(std::exp2(octaves(chance)));
    unit.setPitch(std::exp2(octaves(chance)));
    const float place = source.heardThrough(unit, 512).back();
    // The unit's account may be off by 0.06 seconds, here 2880 frames.
    ASSERT_NEAR(place, unit.framesHeard(), 0.06 * kStretchRate) << block;
  }
}

TEST(TimePitch, LiveItKeepsItsLagHoweverThePitchJumps) {
  for (double rate : {24000., 44100., 48000., 192000.}) {
    TimePitch unit(rate, TimePitch::Use::Live);
    EXPECT_LT(unit.liveLag(), 0.045 * rate);
    StretchedWave source(concertA);
    std::minstd_rand chance;
    for (long frame = 0; frame < 200000; ++frame) {
      // On average once in 300 frames, the pitch jumps to one of five values from 0.5 to 2, half
      // an octave apart.
      if (chance() % 300 == 0) unit.setPitch(std::exp2(double(chance() % 5) / 2 - 1));
      float left, right;
      unit.render(source, &left, &right, 1);
      // Checked after each single frame, as a live source can't deliver sound that has not been
      // played yet.
      ASSERT_LE(source.pulled, frame + unit.liveLag()) << rate;
    }
    // The opposite bound: the unit must not fall behind its source either.
    EXPECT_GT(source.pulled, 200000);
  }
}

TEST(TimePitch, LeavesTheHeapAloneAtAnySpeedAndPitch) {
  for (auto use : {TimePitch::Use::Recording, TimePitch::Use::Live}) {
    TimePitch unit(kStretchRate, use);
    StretchedWave source([](long frame) { return float(frame % 100) / 100; });
    // Zero, a huge value and NaN are among the settings, so that odd requests don't lead to an
    // allocation either.
    const double values[] = {0, 0.3, 1, 3, 1e9, NAN};
    std::minstd_rand chance;
    RealtimeFaults faults;
    for (int block = 0; block < 600; ++block) {
      const RealtimeScope scope(faults);
      // Plain arrays and a direct call of render(), since the vectors in heardThrough() would
      // themselves be counted as faults.
      float left[1024], right[1024];
      unit.setSpeed(values[chance() % std::size(values)]);
      unit.setPitch(values[chance() % std::size(values)]);
      if (block % 50 == 0) unit.clear();
      unit.render(source, left, right, 1024);
    }
    EXPECT_EQ(faults.total(), 0);
  }
}

}  // namespace
}  // namespace platform
