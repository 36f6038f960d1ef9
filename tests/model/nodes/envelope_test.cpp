/*
 * Checks the envelope's stages frame by frame, and the follower that tracks the level of a signal.
 * The envelope is driven by a gate before every value, and its end is a flag that the caller
 * collects. The follower takes coefficients worked out beforehand and carries its level from one
 * call to the next.
 */
#include "model/nodes/envelope.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "model/music/envelope_follower.h"

namespace music {
namespace {

// The gate is sent again every frame, so a held gate must not start the envelope anew. Returns the
// last value.
float play(Envelope& envelope, int frames, float gate) {
  float value = 0;
  for (int i = 0; i < frames; ++i) {
    envelope.followGate(gate);
    value = envelope.next();
  }
  return value;
}

// One frame is a millisecond.
TEST(Envelope, RunsThroughItsStages) {
  Envelope envelope;
  // Half of the 200 ms attack gives 0.125, not 0.5, so the rise is curved.
  EXPECT_NEAR(play(envelope, 100, 1), 0.125, 0.001);
  EXPECT_EQ(play(envelope, 101, 1), 1);
  EXPECT_EQ(play(envelope, 100, 1), 1);
  // The first 100 of these frames end the hold, and the other 150 are half of the 300 ms decay.
  EXPECT_NEAR(play(envelope, 250, 1), 0.875, 0.005);
  EXPECT_EQ(play(envelope, 300, 1), 0.5f);
  EXPECT_FALSE(envelope.takeEnded());
  EXPECT_NEAR(play(envelope, 50, 0), 0.5 * 0.875, 0.001);
  EXPECT_EQ(play(envelope, 60, 0), 0);
  EXPECT_TRUE(envelope.takeEnded());
  // Taking the flag clears it, so one end is reported once.
  EXPECT_FALSE(envelope.takeEnded());
  EXPECT_FALSE(envelope.isRunning());
}

TEST(Envelope, ReleasesFromWhereItIsAndRetriggersFromTheStart) {
  Envelope envelope;
  play(envelope, 100, 1);
  EXPECT_NEAR(play(envelope, 1, 0), 0.125, 0.001);
  // A new gate starts from 0 and not from the level the release had reached.
  EXPECT_LT(play(envelope, 1, 1), 0.001);
  EXPECT_EQ(envelope.getStage(), Envelope::kAttack);
}

TEST(Envelope, AbortTakes101Frames) {
  Envelope envelope;
  // With a release of 100 seconds, the short fade shows that an abort does not use the release
  // time.
  envelope.setTime(Envelope::kRelease, 100);
  play(envelope, 250, 1);
  envelope.abort();
  int frames = 0;
  while (!envelope.takeEnded()) {
    envelope.next();
    ++frames;
  }
  EXPECT_EQ(frames, 101);
}

TEST(Envelope, TimesOfZeroAndChangesWhileRunning) {
  Envelope envelope;
  envelope.setTime(Envelope::kAttack, 0);
  EXPECT_EQ(play(envelope, 1, 1), 1);
  envelope.setTime(Envelope::kHold, 0);
  EXPECT_EQ(play(envelope, 1, 1), 1);
  EXPECT_EQ(envelope.getStage(), Envelope::kDecay);
  play(envelope, 120, 1);                     // 0.4 of the decay
  envelope.setTime(Envelope::kDecay, 0.03f);  // ten times as fast from here
  // Progress is kept when the time changes: 0.4 plus 3 frames of 30 is 0.5, the middle of the
  // decay.
  EXPECT_NEAR(play(envelope, 3, 1), 0.875, 0.001);

  Envelope still;
  still.moveToStage(Envelope::kSustain);
  EXPECT_EQ(still.next(), 0.5f);
  EXPECT_FALSE(still.isRunning());
}

TEST(EnvelopeFollower, RisesAndFalls) {
  const float attack = followerCoefficient(1, 48000), release = followerCoefficient(2, 48000);
  // exp(-1 / 48), as 1 ms is 48 frames. A time of 0 gives 0, which follows at once.
  EXPECT_NEAR(attack, 0.97938, 1e-5);
  EXPECT_EQ(followerCoefficient(0, 48000), 0);
  EnvelopeFollower follower;
  std::vector<float> signal(48, -1.f);
  follower.follow(signal.data(), signal.data(), 48, attack, release);
  EXPECT_NEAR(signal.back(), 1 - std::exp(-1), 1e-4);
  signal.assign(4800, -0.5f);
  follower.follow(signal.data(), signal.data(), signal.size(), attack, release);
  EXPECT_NEAR(signal.back(), 0.5, 1e-5);
  float silence = 0;
  follower.follow(&silence, &silence, 1, attack, release);
  // One silent frame multiplies the level left by the previous call by the release coefficient.
  EXPECT_NEAR(silence, 0.5f * release, 1e-5);
}

}  // namespace
}  // namespace music
