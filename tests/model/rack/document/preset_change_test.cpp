/*
 * Checks that a change of preset splits a pass at the exact control frame of its beat, bar, clip
 * or playlist entry. Tests set the clock by hand, mostly with reachAt, render a pass and read from
 * the witness which preset played for how many of the 64 frames, as in 0:10 1:54. Reading with
 * take also empties that record, so passes that merely prepare are taken and thrown away.
 */
#include "support/project_fixture.h"

using namespace quarlo_model;

namespace {

class PresetChanges : public ProjectFixture {
 protected:
  // Google Test calls SetUp, not setUp, so a test has to call this itself before it uses stack.
  void setUp() {
    stack = addStack("Lead");
    start();
    for (int i = 0; i < 2; ++i) stack->snapshotPreset();
    render();
    witness(stack)->take();
  }
  // The next pass reaches the beat at this control frame.
  void reachAt(double beat, unsigned frame) { clock->beat = beat - frame * clock->perFrame + 1e-9; }
  static std::string split(unsigned before, unsigned after, unsigned frame) {
    const std::string rest = std::to_string(after) + ":" + std::to_string(64 - frame);
    // At frame 0 nothing of the old preset is left, so the text has one part: split(0, 1, 0) is
    // 1:64.
    return frame ? std::to_string(before) + ":" + std::to_string(frame) + " " + rest : rest;
  }
  // The presets that play on each beat, while they are edited.
  std::string playlist(std::initializer_list<int> lengths, int beats, const std::function<void(int)>& editAfter) {
    setUp();
    for (size_t n = 0; const int length : lengths) stack->getPresetDetail(n++)->lengthInBeats = length;
    stack->setProperty(kGroupArrangeMode, 0, Integer::newInteger(mm(), kPlaylistMode), nullptr);
    std::string played;
    for (int beat = 0; beat < beats; ++beat) {
      // Frame 10 lies inside the pass, so a preset due on this beat already plays when the pass is
      // over.
      reachAt(beat, 10);
      render();
      // Edits renumber the presets, so the text is made of presetId, which stays with its preset.
      played += std::to_string(stack->getPresetDetail(stack->getCurrPresetNum())->presetId);
      editAfter(beat);
    }
    return played;
  }
  Group* stack = nullptr;
};

TEST_F(PresetChanges, LandOnTheFrameOfTheirBeatOrBar) {
  setUp();
  for (const int mode : {kSyncBeat, kSyncBar}) {
    stack->setIntProperty(kGroupPresetSyncMode, mode);
    for (unsigned frame = 0; frame < 64; ++frame) {
      const unsigned old = stack->getCurrPresetNum(), next = (old + 1) % 3;
      stack->setNextPresetNum(next);
      // A pass from 5.1 lies between beats, so the old preset fills all 64 frames. Of the targets
      // below, 7 is a beat but no bar, and 8 begins a bar.
      clock->beat = 5.1;
      render();
      EXPECT_EQ(witness(stack)->take(), std::to_string(old) + ":64");
      reachAt(mode == kSyncBeat ? 7 : 8, frame);
      const uint64_t passStart = context->sampleTime;
      render();
      EXPECT_EQ(witness(stack)->take(), split(old, next, frame));
      // A control frame has 8 samples, so a change at frame 10 comes 80 samples after the start.
      // The split must not leave a shortened length in the context.
      EXPECT_EQ(witness(stack)->sampleTime, passStart + frame * 8);
      EXPECT_EQ(context->controlFrames, 64u);
    }
  }
  reachAt(9, 5);  // a beat is not a bar
  stack->setNextPresetNum(0);
  render();
  EXPECT_EQ(witness(stack)->take().substr(1), ":64");
}

TEST_F(PresetChanges, WaitForTheEndOfThePreset) {
  setUp();
  stack->setIntProperty(kGroupPresetSyncMode, kGroupPresetSyncPresetLen);
  stack->getPresetDetail(0)->lengthInBeats = 3;
  stack->setIntProperty(kGroupCurrPreset, 0);  // its beats count from now on
  stack->setNextPresetNum(1);
  std::string seen;
  for (int beat = 4; beat < 20 && stack->getCurrPresetNum() == 0; ++beat) {
    reachAt(beat, 10);
    render();
    seen = std::to_string(beat) + " " + witness(stack)->take();
  }
  EXPECT_EQ(seen, "7 0:10 1:54");  // three beats from the bar at 4
}

TEST_F(PresetChanges, HappenAtOnceWhileTheTransportIsStopped) {
  setUp();
  context->transportRunning = false;
  stack->setNextPresetNum(2);
  EXPECT_EQ(stack->getCurrPresetNum(), 2u);
  stack->setNextPresetNum(77);  // parameters and controllers can ask for more than there are
  EXPECT_EQ(stack->getNextPresetNum(), 2u);
}

TEST_F(PresetChanges, FollowTheTimeline) {
  setUp();
  stack->setProperty(kGroupArrangeMode, 0, Integer::newInteger(mm(), kArrangement), nullptr);
  for (unsigned frame = 0; frame < 64; ++frame) {
    stack->getPresetTimeline()->clear();
    stack->getPresetTimeline()->addPresetBlock(stack->getPresetDetail(1)->presetId, 2, 5.25, false);
    stack->getPresetTimeline()->addPresetBlock(stack->getPresetDetail(2)->presetId, 5.25, 9, false);
    // Each round starts over at beat 3, inside the clip of preset 1. tell announces the locate,
    // and the clock's beat is set separately.
    clock->tell(quarlo_event::kClockLocate, 0, 3);
    clock->beat = 3;
    render();
    witness(stack)->take();
    reachAt(5.25, frame);  // clips begin anywhere, not just at beats
    render();
    EXPECT_EQ(witness(stack)->take(), split(1, 2, frame));
  }
}

TEST_F(PresetChanges, AreHeardInARestOfTheTimeline) {
  setUp();
  stack->setProperty(kGroupArrangeMode, 0, Integer::newInteger(mm(), kArrangement), nullptr);
  stack->getPresetTimeline()->addPresetBlock(stack->getPresetDetail(1)->presetId, 0, 8, false);
  const struct {
    int mode;
    double chosenAt, changesAt;
  } kCases[] = {{kSyncAtOnce, 9, 12}, {kSyncBar, 9, 12}, {kSyncBar, 7, 8}};
  // Beat 9 lies in the rest after the clip, where even kSyncAtOnce waits for the bar at 12. Beat 7
  // lies in the clip, and the change falls on 8, where the rest would begin.
  for (const auto& [mode, chosenAt, changesAt] : kCases) {
    stack->setIntProperty(kGroupPresetSyncMode, mode);
    for (unsigned frame = 0; frame < 64; ++frame) {
      clock->tell(quarlo_event::kClockLocate, 0, chosenAt);
      clock->beat = chosenAt;
      render();
      EXPECT_EQ(witness(stack)->getTimelineMute(), chosenAt > 8);
      stack->setNextPresetNum((stack->getCurrPresetNum() + 1) % 3);
      reachAt(changesAt, frame);
      render();
      EXPECT_FALSE(witness(stack)->getTimelineMute()) << mode << ", chosen at " << chosenAt << ", frame " << frame;
    }
  }
}

TEST_F(PresetChanges, FollowThePlaylist) {
  setUp();
  for (int n = 0; n < 3; ++n) stack->getPresetDetail(size_t(n))->lengthInBeats = 4;
  stack->setProperty(kGroupArrangeMode, 0, Integer::newInteger(mm(), kPlaylistMode), nullptr);
  for (unsigned frame = 0; frame < 64; ++frame) {
    clock->tell(quarlo_event::kClockLocate, 0, 1);
    clock->beat = 1;
    render();
    witness(stack)->take();
    reachAt(4, frame);
    render();
    EXPECT_EQ(witness(stack)->take(), split(0, 1, frame));
  }
}

TEST_F(PresetChanges, FollowAPlaylistThatIsEditedMeanwhile) {
  setUp();
  for (int n = 0; n < 3; ++n) stack->getPresetDetail(size_t(n))->lengthInBeats = 4;
  stack->getPresetDetail(0)->loopFlags = kLoopStart;
  stack->getPresetDetail(1)->loopFlags = kLoopEnd;
  stack->getPresetDetail(1)->loopCount = 2;
  stack->setProperty(kGroupArrangeMode, 0, Integer::newInteger(mm(), kPlaylistMode), nullptr);
  const PresetDetail *first = stack->getPresetDetail(0), *second = stack->getPresetDetail(1);
  std::string played;
  for (int beat = 0; beat < 24; ++beat) {
    reachAt(beat, 10);
    render();
    const PresetDetail* playing = stack->getPresetDetail(stack->getCurrPresetNum());
    // Looks in the middle of each four beats. Preset 3 goes to the front after beat 1 and is
    // deleted after 9, so 1 and 2 still play their two rounds up to 16, and 2 plays on.
    if (beat % 4 == 2) played += playing == first ? '1' : playing == second ? '2' : '3';
    if (beat == 1) stack->movePreset(2, 0);
    if (beat == 9) stack->deletePreset(0);
  }
  EXPECT_EQ(played, "121222");
}

TEST_F(PresetChanges, APlaylistThatGoesOnAfterItsEndDoesSoWithARound) {
  EXPECT_EQ(playlist({4, 4, 4}, 28,
                     [&](int beat) {
                       // Preset 3 has played on since 12. At the front it has successors again,
                       // but first finishes its round of four beats from 16 to 20.
                       if (beat == 17) stack->movePreset(2, 0);
                     }),
            "1111222233333333333311112222");
}

TEST_F(PresetChanges, CopiesThatAreMadeAfterThePlaylistsEndPlayOn) {
  EXPECT_EQ(playlist({4, 4, 4}, 28,
                     [&](int beat) {
                       // Each copy plays from the next beat, 4 on 18 and 5 from 19, and no round
                       // that ends later takes it away.
                       if (beat == 17 || beat == 18) stack->dupPreset();
                     }),
            "1111222233333333334555555555");
}

TEST_F(PresetChanges, APlaylistSkipsNoneWhenTheOneThatPlaysIsDeleted) {
  EXPECT_EQ(playlist({4, 2, 2}, 8,
                     [&](int beat) {
                       // Preset 2 follows at beat 2 with its own two beats, so just beat 3 shows
                       // it. Preset 3 comes at 4 and plays on.
                       if (beat == 2) stack->deletePreset(0);
                     }),
            "11123333");
}

TEST_F(PresetChanges, LocateInsideAPass) {
  setUp();
  stack->setProperty(kGroupArrangeMode, 0, Integer::newInteger(mm(), kPlaylistMode), nullptr);
  // The pass begins at beat 1, in the first entry, and jumps at frame 20 to beat 5, in the second.
  clock->tell(quarlo_event::kClockLocate, 20, 5);
  clock->beat = 1;
  render();
  EXPECT_EQ(witness(stack)->take(), "0:20 1:44");
}

}  // namespace
