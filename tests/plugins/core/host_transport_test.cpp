/*
 * Feeds made-up host positions to a HostTransport and checks the beats, bars and control frames
 * that it finds in them. The rates are set once; then each block goes through beginBlock and
 * advance, in that order. The play helper adds up frames over all its calls, so the expected
 * places count from the start of the test, not from the host's beat.
 */
#include "plugins/core/host_transport.h"

#include <gmock/gmock.h>

namespace quarlo_plugin {
namespace {

using testing::ElementsAre;

class HostTransportTest : public testing::Test {
 protected:
  HostTransportTest() { transport.setRates(48000, 8); }
  // Plays so many beats at 120 a minute, and notes the frames at which beats and bars begin.
  void play(double from, double length, double beatsPerBar = 4, unsigned block = 500) {
    for (unsigned at = 0; at < length * 24000; at += block, frame += block) {
      transport.beginBlock({from + at / 24000.0, 120, beatsPerBar, true});
      const HostTransport::Pass pass = transport.advance(block, {});
      // Whole-number division rounds down to quarter beats of 6000 frames; the extra 8 forgive a
      // tick that comes one control frame early. Frame 12000 gives 0.5.
      const auto place = [&](int tick) { return (frame + pass.firstTickFrame + unsigned(tick) * 8 + 8) / 6000 / 4.0; };
      if (pass.beatTick >= 0) beats.push_back(place(pass.beatTick));
      if (pass.barTick >= 0) bars.push_back(place(pass.barTick));
      controlFrames += pass.controlFrames;
    }
  }
  HostTransport transport;
  unsigned frame = 0, controlFrames = 0;
  std::vector<double> beats, bars;  // since the test began
};

TEST_F(HostTransportTest, NoFrameIsLostBetweenBlocks) {
  // Of these lengths, 1, 12 and 100, none is a multiple of 8, so the rest has to be carried over:
  // 24000 / 8 makes 3000.
  for (const unsigned block : {1, 12, 100}) {
    controlFrames = 0;
    play(0, 1, 4, block);
    EXPECT_EQ(controlFrames, 3000u) << block;
  }
}

TEST_F(HostTransportTest, ACountInLeadsToABeatAndABar) {
  play(-1.5, 5, 3);
  EXPECT_THAT(beats, ElementsAre(0.5, 1.5, 2.5, 3.5, 4.5));
  EXPECT_THAT(bars, ElementsAre(1.5, 4.5));
}

TEST_F(HostTransportTest, ALoopOfOneBarBeginsItEachTime) {
  for (const double rounding : {0., 1e-10}) play(4 - rounding, 2, 2);
  EXPECT_THAT(beats, ElementsAre(0, 1, 2, 3));
  EXPECT_THAT(bars, ElementsAre(0, 2));
}

TEST_F(HostTransportTest, ABeatThatRoundingMissesBeginsInItsFrame) {
  // A block is 1/48 of a beat, which binary cannot hold exactly, so the sum drifts. Every 48th
  // block still has to begin its beat at tick 0.
  constexpr double kTempo = 125, kBeatsPerBlock = 480 * kTempo / 60 / 48000;  // a beat every 2880 control frames
  double beat = 0;
  for (int tick = 0; tick < 2880 * 200; tick += 60, beat += kBeatsPerBlock) {
    transport.beginBlock({beat, kTempo, 4, true});
    ASSERT_EQ(transport.advance(480, {}).beatTick, tick % 2880 ? -1 : 0) << tick;
  }
}

TEST_F(HostTransportTest, JitterIsNoJump) {
  // The host is expected at beat 1. Up to 0.1 back or 1 ahead passes as jitter.
  for (const auto& [beat, jumps] : {std::pair(0.91, false), {0.89, true}, {1.99, false}, {2.01, true}}) {
    play(0, 1);
    EXPECT_EQ(transport.beginBlock({beat, 120, 4, true}).locates, jumps) << beat;
  }
}

TEST_F(HostTransportTest, KeepsTheLastNumbersThatCanBe) {
  transport.beginBlock({2, 90, 3, false});
  const HostTransport::Block& block = transport.beginBlock({NAN, 0, 0, true});
  EXPECT_EQ(std::tuple(block.beat, block.tempo, block.beatsPerBar), std::tuple(2, 90, 3));
  // Sixteen frames are two ticks. Without a valid beat the clock stays at 2.
  double clock[2];
  transport.advance(16, clock);
  EXPECT_THAT(clock, ElementsAre(2, 2));
}

}  // namespace
}  // namespace quarlo_plugin
