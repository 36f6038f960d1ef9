// Time runs evenly, whatever splits the passes of the clock's own stack.
#include "support/sound_fixture.h"

namespace quarlo_module {
namespace {

class EvenTime : public SoundFixture, public testing::WithParamInterface<unsigned> {
 protected:
  static constexpr double kTempo = 123, kBarSeconds = 4 * 60 / kTempo;

  EvenTime() : SoundFixture(48000, GetParam()) {
    clock->setFloatParamById(GrooveClock::kTempo, kTempo);
    clock->setProperty(GrooveClock::kTransLoopMode, 0, Integer::newInteger(mm(), 1), nullptr);
    clock->setProperty(GrooveClock::kTransLoopEnd, 0, Integer::newInteger(mm(), 2), nullptr);
  }

  // Plays so many rounds of the loop, and looks at the beat of every control frame as the second stack gets it.
  void playRounds(int rounds, const std::function<void(int pass)>& each = {}) {
    run(true);
    for (int i = 0; rounds > 0; ++i) {
      if (each) each(i);
      const double rate = nextRate ? nextRate : context->sampleRate;
      nextRate ? changeRate(std::exchange(nextRate, 0)) : pass();
      clockEvents.clear();
      const double* beats = module(0)->getMediaBuffer(context, kClockPort, kOutputPort, 0)->beats();
      for (unsigned frame = 0; frame < context->controlFrames; ++frame) {
        const double beat = beats[frame], before = std::exchange(last, beat);
        if (beat > before) continue;
        ASSERT_TRUE(beat == 0 && before > 3.99) << "from " << before << " back to " << beat;
        const double now = seconds + (frame + 1) * context->controlRate / rate;
        // What a block has beyond its whole control frames lengthens the last of them.
        const double frameSeconds = (context->controlRate + blockSamples % context->controlRate) / rate;
        ASSERT_NEAR(now - std::exchange(roundStart, now), kBarSeconds, frameSeconds) << rounds << " rounds to go";
        --rounds;
      }
      seconds += blockSamples / rate;
    }
  }

  // The clock's stack changes its preset on every beat, and the device its rate every few rounds, at any place in them.
  void playRoundsThroughChanges(int rounds) {
    constexpr double kRates[] = {96000, 44100, 48000}, kSecondsARate = 2.7 * kBarSeconds;
    Group* clockStack = session->getGroup(0);
    clockStack->snapshotPreset();
    clockStack->setPresetSyncMode(kSyncBeat);
    int presetChanges = 0, rateChanges = 0;
    playRounds(rounds, [&](int) {
      if (clockStack->getNextPresetNum() == clockStack->getCurrPresetNum())
        clockStack->setNextPresetNum(unsigned(++presetChanges % 2));
      if (seconds > (rateChanges + 1) * kSecondsARate) nextRate = kRates[rateChanges++ % 3];
    });
    EXPECT_GE(presetChanges, 4 * rounds);
    EXPECT_GE(rateChanges, rounds / 3);
  }

  double seconds = 0, roundStart = 0, last = 0, nextRate = 0;
};

TEST_P(EvenTime, EveryRoundOfALoopIsOneBar) { playRounds(10); }
TEST_P(EvenTime, SlowlyManyRounds) { playRounds(blockSamples == 64 ? 125 : 1000); }  // as many passes each

TEST_P(EvenTime, ThroughPresetChangesOfTheClocksStackAndOtherRates) { playRoundsThroughChanges(8); }
TEST_P(EvenTime, SlowlyManyRoundsThroughChanges) { playRoundsThroughChanges(blockSamples == 64 ? 25 : 200); }

// The loop's beat is told twice, in the frame of the jump and in the next, which may be the first of another pass.
TEST_P(EvenTime, EachBeatOfALoopIsCountedOnce) {
  int beats = 0;
  playRounds(blockSamples == 64 ? 12 : 2, [&](int) { beats += context->newBeatOffset >= 0; });
  EXPECT_EQ(beats, blockSamples == 64 ? 48 : 8);
}

INSTANTIATE_TEST_SUITE_P(Blocks, EvenTime, testing::Values(64u, 441u, 512u), testing::PrintToStringParamName());

}  // namespace
}  // namespace quarlo_module
