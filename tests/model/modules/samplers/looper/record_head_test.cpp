/*
 * Drives a record head block by block over a tape in memory and compares the loop and the output
 * sample by sample. A deck supplies constant input and a beat clock, keeps the whole output, and
 * counts realtime faults while the head works. Tests press a button, then call run(), since a
 * press may take effect only as audio passes or a beat arrives. The loop's length, its seam and
 * the steps in the output show whether that went well.
 */
#include "model/modules/samplers/looper/record_head.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "support/realtime_guard.h"
#include "support/sound_probes.h"

namespace {

using music::RecordHead;
using HeadState = RecordHead::State;

// A head on a mono tape, with a clock whose beats fall on control frames.
struct TapeDeck {
  static constexpr unsigned kCapacity = 241664, kControlRate = 8;

  explicit TapeDeck(unsigned blockSize = 512) : block(blockSize) { load(kCapacity); }
  void load(unsigned length) { head.setTape({{main.data()}, {spare.data()}, 1, kCapacity, kCapacity / 2}, length); }

  // Gives a pass at most one beat, so a block must be shorter than a beat.
  void run(unsigned frames, float level) {
    const std::vector<float> input(block, level);
    while (frames) {
      const unsigned count = std::min(frames, block);
      // Resized before the pass takes its pointer, since growing may move the samples.
      out.resize(now + count);
      RecordHead::Pass pass{{input.data()}, {out.data() + now}, count, {}, framesPerBeat, clockRuns};
      // Beats are rounded down to a multiple of 8: at 133 the first after the start falls at
      // 21654.1 and is reported at 21648.
      const unsigned beat = static_cast<unsigned>(nextBeat * framesPerBeat) / kControlRate * kControlRate;
      if (beat < now + count) {
        if (clockRuns) pass.beat = beat - now;
        ++nextBeat;
      }
      // Begins after the allocations above, so that they are not counted as the head's.
      RealtimeScope scope(faults);
      head.process(pass);
      now += count;
      frames -= count;
    }
  }
  void take(unsigned frames, float level) {
    head.startRecording();
    run(frames, level);
    head.stopRecording();
  }
  std::vector<float> loop() const { return {main.begin(), main.begin() + head.length()}; }
  void expectSmooth() const {
    auto round = loop();
    // Appending the first sample makes the seam from end to start one of the steps measured.
    round.push_back(main[0]);
    EXPECT_LE(largestStep(round), 0.01f);
    EXPECT_LE(largestStep(out), 0.01f);
    EXPECT_EQ(faults.total(), 0);
  }

  std::vector<float> main = std::vector<float>(kCapacity), spare = std::vector<float>(kCapacity / 2), out;
  RecordHead head;
  RealtimeFaults faults;
  unsigned block, now = 0, nextBeat = 0;
  double framesPerBeat = 24000;
  bool clockRuns = true;
};

TEST(RecordHead, ASyncedLoopIsExactAndDoesNotDrift) {
  struct Case {
    unsigned block, tempo, length;
  };
  // A beat at 133 has 60 * 48000 / 133 = 21654.135 frames. Four are 86616.54, so the loop gets
  // 86617, whatever the rounding of the reported beats.
  for (auto [block, tempo, length] : {Case{64, 120, 96000}, {480, 133, 86617}, {512, 131, 87939}}) {
    TapeDeck deck(block);
    deck.framesPerBeat = 60. * 48000 / tempo;
    deck.head.settings.beatSync = true;
    deck.run(100, 0.5f);
    deck.take(length + 10000, 0.5f);
    deck.run(20000, 0.5f);
    ASSERT_EQ(deck.head.length(), length);
    EXPECT_TRUE(std::all_of(&deck.main[520], &deck.main[length - 520], [](float x) { return x == 0.5f; }));
    const unsigned from = deck.now;
    for (int press = 0; press < 10; ++press) {
      press % 2 ? deck.head.stop() : deck.head.startOverdub();
      deck.run(20011, 0);
    }
    // With silent input, switching between overdub and stop must leave the loop untouched, so the
    // output equals itself one length later.
    EXPECT_TRUE(std::equal(deck.out.begin() + from + length, deck.out.end(), deck.out.begin() + from));
    deck.expectSmooth();
  }
}

TEST(RecordHead, NoChangeOfModeClicks) {
  TapeDeck deck;
  deck.head.startRecording();
  deck.run(20000, 0.5f);
  deck.head.startOverdub();
  deck.run(30000, 0.5f);
  deck.head.startReplace();
  deck.run(5000, -0.25f);
  // The loop is 20000 long, so after 50000 frames replacing starts at 10000. Frame 12000 then
  // holds the new input and nothing of the two layers.
  EXPECT_EQ(deck.main[12000], -0.25f);
  deck.head.startOverdub();
  deck.run(3000, 0.25f);
  deck.head.settings = {.backwards = true, .feedback = 0.5f};
  deck.run(7000, 0.25f);
  deck.head.stop();
  for (float speed : {0.3f, 1.f}) {
    deck.head.settings = {.speed = speed};
    deck.run(25000, 0);
  }
  deck.expectSmooth();
}

TEST(RecordHead, FeedbackWearsTheLoopDownAndNeverRunsAway) {
  TapeDeck deck;
  deck.take(4000, 0.5f);
  deck.head.settings.feedback = 0.5f;
  // A lap leaves slightly less than half, and the tolerance is too narrow for a plain 0.25.
  for (float level : {0.247396f, 0.123382f, 0.061652f}) {
    deck.run(4000, 0);
    EXPECT_NEAR(deck.main[2000], level, 1e-6);
  }
  deck.head.settings.feedback = 0.99f;
  deck.take(4000, 4);
  deck.run(16000, 0);
  // Four laps at 0.99 after an input of 4, and the level still stays below 1.
  EXPECT_NEAR(deck.main[2000], 0.6f, 0.2f);
}

TEST(RecordHead, AMultiplyRepeatsTheLoopUnbroken) {
  TapeDeck deck;
  std::minstd_rand random;
  // With noise, a shift by a single frame would show.
  std::generate_n(deck.main.begin(), 96000, [&] { return std::uniform_real_distribution<float>(-1, 1)(random); });
  deck.load(96000);
  const auto old = deck.loop();
  deck.run(10000, 0);
  ASSERT_TRUE(deck.head.startMultiply());
  deck.run(140000, 0);
  EXPECT_EQ(deck.head.multiplyCount(), 2u);
  // Pressed 140000 frames after the start, in the second repeat, so the result is two whole loops,
  // 192000.
  deck.head.stopMultiply(RecordHead::Quantize::WholeLoop, 24000, 4);
  deck.run(60000, 0);
  ASSERT_EQ(deck.head.length(), 192000u);
  for (unsigned i = 0; i < 192000; ++i) ASSERT_EQ(deck.main[i], old[i % 96000]) << i;
  // Skips the fade-in at the start of playback.
  for (unsigned i = RecordHead::kFadeFrames; i < deck.now; ++i) ASSERT_EQ(deck.out[i], old[i % 96000]) << i;
  deck.head.clear();
  EXPECT_FALSE(deck.head.startMultiply());
}

TEST(RecordHead, AMultiplyThatEndsOffTheLoopHasNoSeam) {
  TapeDeck deck;
  deck.take(20000, 0.5f);
  ASSERT_TRUE(deck.head.startMultiply());
  deck.run(21000, 0.25f);
  deck.head.stopMultiply(RecordHead::Quantize::Beat, 24000, 4);
  deck.run(40000, 0.25f);
  // 21000 frames go on to the next beat at 24000, which cuts the old loop of 20000 off 4000 frames
  // into its repeat.
  EXPECT_EQ(deck.head.length(), 24000u);
  deck.expectSmooth();
}

TEST(RecordHead, AFullBufferEndsTheTake) {
  TapeDeck deck;
  deck.head.startRecording();
  deck.run(48000, 0.25f);
  deck.run(240000, 0.5f);
  EXPECT_EQ(deck.head.state(), HeadState::Idle);
  EXPECT_EQ(deck.head.length(), TapeDeck::kCapacity);
  // The input goes on for 46336 frames after the tape is full and must not be recorded over its
  // beginning.
  EXPECT_EQ(deck.main[1000], 0.25f);
}

TEST(RecordHead, ASlipOfTheFootLosesNothing) {
  // Synced, the stop at frame 6000 comes before the beat at 24000; unsynced, 1000 frames have
  // already been recorded. In both cases the old loop must be there.
  for (bool synced : {false, true}) {
    TapeDeck deck;
    deck.take(5000, 0.5f);
    const auto before = deck.loop();
    deck.head.settings.beatSync = synced;
    deck.take(1000, -1);
    deck.run(30000, -1);
    EXPECT_EQ(deck.loop(), before);
    EXPECT_EQ(deck.head.finishedLayers(), 1u);
  }
}

TEST(RecordHead, ATakeEndsThoughTheClockStands) {
  TapeDeck deck;
  deck.head.settings.beatSync = true;
  deck.take(5000, 0.5f);
  deck.clockRuns = false;
  // The beat the take waits for will not come, so it ends where the stop was pressed.
  deck.run(64, 0.5f);
  EXPECT_EQ(deck.head.length(), 5000u);
}

TEST(RecordHead, RandomPressesKeepItOnTheTape) {
  TapeDeck deck;
  // The default seed gives the same presses in each run, so a failure can be repeated.
  std::minstd_rand random;
  RecordHead& head = deck.head;
  for (int press = 0; press < 4000; ++press) {
    switch (random() % 10) {
      case 0:
        head.startRecording();
        break;
      case 1:
        head.stopRecording();
        break;
      case 2:
        head.startOverdub();
        break;
      case 3:
        head.startReplace();
        break;
      case 4:
        head.startMultiply();
        break;
      case 5:
        head.stopMultiply(static_cast<RecordHead::Quantize>(random() % 4), 700.5, 4);
        break;
      case 6:
        head.clear();
        break;
      case 7:
        // Lengths down to 0 are included, an empty tape.
        deck.load(static_cast<unsigned>(random() % 3000));
        break;
      case 8:
        head.settings = {random() % 4 > 0, random() % 4 == 0, random() % 2 == 0, 0.9f, 1, 1};
        break;
      default:
        head.settings.speed = static_cast<float>(random() % 50) / 10;
    }
    // NAN goes in at each seventh press and must never reach the output.
    deck.run(static_cast<unsigned>(random() % 513), press % 7 ? 0.5f : NAN);
    ASSERT_LT(head.index(), TapeDeck::kCapacity);
  }
  EXPECT_TRUE(std::ranges::all_of(deck.out, [](float x) { return std::isfinite(x); }));
}

}  // namespace
