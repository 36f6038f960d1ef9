/*
 * Checks the arithmetic of positions in a ring, a plain ring delay with feedback, and a delay that
 * glides to a new length by reading faster or slower. The gliding delay keeps its position and
 * speed itself, but its line belongs to the caller and is passed to every render together with its
 * size. Ramps expose the present delay, impulses its exact landing, and sines any click. The tests
 * set a length before they expect sound, and let glides finish before they ask for exact values.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "model/nodes/gliding_delay.h"
#include "model/nodes/ring_delay.h"
#include "model/nodes/ring_position.h"

namespace music {
namespace {

TEST(RingPosition, WrapsAtTheLength) {
  // Reaching the length already wraps: 7 + 3 is 0 in a ring of 10, and 2 - 5 is 7.
  EXPECT_EQ(bi_addi(7, 3, 10), 0u);
  EXPECT_EQ(bi_addi(7, 4, 10), 1u);
  EXPECT_EQ(bi_subi(2, 5, 10), 7u);
  EXPECT_EQ(bi_addf(7.5f, 3, 10), 0.5f);
  EXPECT_EQ(bi_subf(2.5f, 5, 10), 7.5f);
  EXPECT_TRUE(bi_greaterThanf(1, 98, 100, 5));  // 1 lies behind the end of the buffer
  EXPECT_FALSE(bi_lessThanf(1, 98, 100, 5));
}

TEST(RingDelay, RepeatsWithFeedback) {
  RingDelay delay;
  // Without a line yet, the tap must answer 0.
  EXPECT_EQ(delay.readWriteTap(1, 0.5f), 0);
  delay.resize(100);
  std::vector<float> out;
  const auto play = [&](int frames) {
    out.clear();
    for (int i = 0; i < frames; ++i) out.push_back(delay.readWriteTap(i == 0 ? 1.f : 0.f, 0.5f));
  };
  play(301);
  EXPECT_EQ(out[100], 1);
  EXPECT_EQ(out[200], 0.5f);
  EXPECT_EQ(out[300], 0.25f);
  delay.resize(100);
  delay.setLength(10);
  play(21);
  EXPECT_EQ(out[10], 1);
  EXPECT_EQ(out[20], 0.5f);
}

// A delay fed with a ramp: input minus output is the delay in frames.
struct GlidingDelayTest : testing::Test {
  static constexpr unsigned kFrames = 8000;
  GlidingDelayTest() : line(kFrames) {
    delay.setLength(2000);
    delay.reset(kFrames);
    // Runs past the 2000 frames of delay, so that the output is the ramp and no longer the empty
    // line.
    run(5000);
  }
  // Returns the delay after the last frame. The ramp rises by 1 a frame and stays in whole numbers
  // that a float holds exactly, so the difference carries no rounding of its own.
  float run(int frames) {
    float out = 0;
    for (int i = 0; i < frames; ++i) {
      const float in = time += 1;
      const float* ins[] = {&in};
      float* outs[] = {&out};
      float* lines[] = {line.data()};
      delay.render(ins, outs, lines, kFrames, 1);
    }
    return time - out;
  }
  GlidingDelay delay;
  std::vector<float> line;
  float time = 0;
};

TEST_F(GlidingDelayTest, SmallChangesAreClosedAtOnce) {
  EXPECT_EQ(run(1), 2000);
  // A change of three frames is not worth a glide: the delay is exact by the second frame and the
  // speed is back at 1.
  delay.setLength(1997);
  run(1);
  EXPECT_EQ(run(1), 1997);
  EXPECT_EQ(delay.readSpeed(), 1);
}

TEST_F(GlidingDelayTest, LargeChangesGlide) {
  delay.setSlew(0);
  delay.setLength(1000);
  // Closing almost one frame per frame, about 500 of the 1000 frames are gone here.
  EXPECT_NEAR(run(501), 1500, 5);  // nearly double speed
  run(600);
  EXPECT_EQ(run(1), 1000);
  delay.setLength(2000);
  // At a quarter of the speed the delay grows by 0.75 a frame, so 400 frames add 300 to the 1000.
  EXPECT_NEAR(run(401), 1300, 1);  // a quarter of the speed, from the first frame
  run(1000);
  EXPECT_NEAR(run(1), 2000, 0.25);
}

TEST(GlidingDelay, FeedbackIsSaturated) {
  GlidingDelay delay;
  delay.setLength(4);
  delay.reset(4);
  delay.setFeedback(1);
  std::vector<float> line(4);
  std::vector<float> signal(9);
  signal[0] = 1;
  float* channels[] = {signal.data()};
  float* lines[] = {line.data()};
  // Input and output are the same buffer, so an input sample must be read before its output is
  // written.
  delay.render({channels, std::size(channels)}, channels, lines, 4, 9);
  EXPECT_EQ(signal[4], 1);
  // The first repeat is still 1, but feeding it back at full level costs a sixth, which leaves
  // 5/6.
  EXPECT_NEAR(signal[8], 1 - 1 / 6.0, 1e-5);
}

TEST(GlidingDelay, ChannelsGlideTogetherAndWithoutClicks) {
  GlidingDelay delay;
  delay.setLength(9000);
  delay.reset(48000);
  std::vector<float> lines[2] = {std::vector<float>(48000), std::vector<float>(48000)}, signals[2];
  float* line[] = {lines[0].data(), lines[1].data()};
  float last = 0, steepest = 0;
  for (int block = 0; block < 1500; ++block) {
    if (block == 300) delay.setLength(4000);
    if (block == 900) delay.setLength(20000);
    for (auto& s : signals) {
      s.resize(64);
      // 441 Hz makes whole cycles in 48000 frames, so the index can wrap there without a jump and
      // stays small enough for float.
      for (int i = 0; i < 64; ++i)
        s[i] = 0.5f * std::sin(float(2 * M_PI * 441 / 48000) * float((block * 64 + i) % 48000));
    }
    float* channels[] = {signals[0].data(), signals[1].data()};
    delay.render({channels, std::size(channels)}, channels, line, 48000, 64);
    ASSERT_EQ(signals[0], signals[1]) << block;
    for (float x : signals[0]) {
      // Starts at frame 12864, when the first 9000 frames of silence have passed.
      if (block > 200) steepest = std::max(steepest, std::fabs(x - last));
      last = x;
    }
  }
  // The tone's steepest step is 0.5 * 2 * pi * 441 / 48000 = 0.0289, and reading at double speed
  // makes it 0.0577. A click would be steeper.
  EXPECT_LT(steepest, 0.0578f);  // of the tone at double speed
}

TEST(GlidingDelay, FullFeedbackOfALoudSignalDiesAway) {
  GlidingDelay delay;
  delay.setLength(100);
  delay.reset(100);
  delay.setFeedback(1);
  std::vector<float> line(100), signal(100, 3.f);
  float* channels[] = {signal.data()};
  float* lines[] = {line.data()};
  for (int i = 0; i < 100; ++i) {
    std::fill(signal.begin(), signal.end(), 3.f);
    delay.render({channels, std::size(channels)}, channels, lines, 100, 100);
  }
  // Line, length and block are all 100 frames, so one call takes the sound once round. Feedback of
  // 1 alone would hold its level for good; the saturation has to wear it down.
  for (int i = 0; i < 2000; ++i) {
    std::fill(signal.begin(), signal.end(), 0.f);
    delay.render({channels, std::size(channels)}, channels, lines, 100, 100);
  }
  EXPECT_LT(std::fabs(signal[50]), 0.05f);
}

TEST(GlidingDelay, ComesToRestExactlyAtAnyLength) {
  constexpr unsigned kLine = 240000;
  std::vector<float> line(kLine), signal(4096);
  float* channels[] = {signal.data()};
  float* lines[] = {line.data()};
  GlidingDelay delay;
  delay.setSlew(0);
  delay.reset(kLine);
  unsigned seed = 1;
  for (int i = 0; i < 20; ++i) {
    // A fixed seed and the defined wrap of unsigned arithmetic give the same lengths on every run,
    // all below kLine.
    const unsigned length = (seed = seed * 1103515245 + 12345) % kLine;
    delay.setLength(length);
    // 409600 frames let the longest glide finish: growing by almost 240000 at 0.75 a frame takes
    // about 320000.
    for (int block = 0; block < 100; ++block) delay.render({channels, std::size(channels)}, channels, lines, kLine, 4096);
    // Clears the sound but not the state of the delay, so the impulse is the one thing left to
    // hear.
    std::fill(signal.begin(), signal.end(), 0.f);
    std::fill(line.begin(), line.end(), 0.f);
    signal[0] = 1;
    unsigned arrived = 0;
    for (unsigned at = 0; !arrived && at < 2 * kLine; at += 4096) {
      delay.render({channels, std::size(channels)}, channels, lines, kLine, 4096);
      for (unsigned k = 0; k < 4096; ++k) {
        // Compares with exactly 1, because a delay resting between two frames would spread the
        // impulse over both.
        if (signal[k] == 1) arrived = at + k;
      }
      std::fill(signal.begin(), signal.end(), 0.f);
    }
    EXPECT_EQ(arrived, length);
  }
}

TEST(GlidingDelay, StaysInTheLineWhateverItsLength) {
  for (unsigned frames : {1u, 2u, 3u, 7u, 500u}) {
    GlidingDelay delay;
    delay.setLength(9000);
    delay.reset(10000);  // of a longer line than it then gets
    std::vector<float> line(frames), signal(200, 1.f);
    float* channels[] = {signal.data()};
    float* lines[] = {line.data()};
    // Lengths beyond the line, 0, 1 and the whole line are tried on lines as short as one frame.
    // No values are compared; the vector is exactly as long as the line, so a memory checker can
    // see a step outside it.
    for (unsigned length : {9000u, 0u, 1u, frames}) {
      delay.setLength(length);
      delay.render({channels, std::size(channels)}, channels, lines, frames, signal.size());
      delay.renderCv(signal.data(), signal.data(), line.data(), frames, signal.size());
    }
  }
}

}  // namespace
}  // namespace music
