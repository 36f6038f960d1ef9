// The live sampler as a looper. LOOPER_LAPS and LOOPER_PRESSES in the environment make two of the tests run longer.
#include <gmock/gmock.h>

#include <random>

#include "model/runtime/events/midi_event.h"
#include "support/sampler_fixture.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;
using HeadState = music::RecordHead::State;

// Drives the live sampler through recording, layering, undo, saving and clock changes, and checks
// the stored loop, the record head and the sound that comes out. A test opens with beginLooper(),
// feeds a constant level or a known signal, works the buttons, then compares audioOf(0), the tap
// or listen() with numbers that follow from the levels. Controls changed by set() or inEngine()
// take effect as frames are played, so a test plays or settles before it looks. Tests that set
// dispatcherIsHeld keep file work waiting while the engine goes on. The fixture's state, such as
// the fed level and the block size, stays as the last call left it.
class LiveLooper : public SamplerFixture {
 protected:
  // In frames: two seconds at 48000, or four beats of 24000 at tempo 120.
  static constexpr unsigned kLoop = 96000, kZone = 1;

  const music::RecordHead& head() { return sampler()->getBufferInfo(0)->looper->head; }
  void take(unsigned frames, float level) {
    feed(level);
    hold(kRecOn, frames);
    settle();
  }
  // Plays on until the head is at the given frame. The added length keeps the unsigned difference
  // from wrapping: from 90000 to 8000 in a loop of 96000 it plays 14000 frames. It needs a
  // recorded loop, since the length is the divisor.
  void playToFrame(unsigned frame) { play((frame + head().length() - head().index()) % head().length()); }
  // Starts at frame 8000, so with the default length the layer covers 8000 to 32000 and frame
  // 20000 lies well inside it, away from both edges. The level is still being fed afterwards.
  void layer(unsigned button, float level, unsigned frames = 24000) {
    playToFrame(8000);
    feed(level);
    hold(button, frames);
    settle();
  }
  // Sends only the 1 and never the 0, so a button that stays on, such as kOverdub, keeps running
  // until something else ends it.
  void press(unsigned button) {
    set(button, 0, 1);
    settle();
  }
  void setClock(unsigned id, ParamValue value) {
    inEngine([&] { session()->getMasterClock()->setParamById(id, 0, value); });
  }
  void duplicateStack() {
    post([&](MemoryManager* mm) {
      return ModelEditCommand::newDuplicateGroupCmd(mm, ui(), session()->getEntityId(), stack()->getEntityId(), 0);
    });
    settle();
  }
  // Reads both what is stored and what was heard, because a click can be in one without the other.
  // The tap counts from its last clear, so this covers everything played since then.
  void expectSmooth() {
    std::vector<float> round = audioOf(0);
    // The first frame is repeated at the end so that the step over the loop's seam is measured
    // too.
    round.push_back(round[0]);
    EXPECT_LE(largestStep(round), 0.01f);
    EXPECT_LE(largestStep(tap()->left), 0.01f);
    EXPECT_EQ(faults.total(), 0);
  }
  // Counts the whole folder for temporary samples, so tests compare it with a count taken earlier
  // and not with a fixed number.
  static size_t undoFiles() { return platform::entriesOf(FileUtils::getTmpSamplesPath()).size(); }

  // From the next beat over four, with the stack's preset changing on each beat.
  void takeFourBeats(float tempo) {
    // Cut to whole frames: at tempo 133 a beat is 21654.14 frames and this gives 21654. It only
    // decides how long to play; where the loop starts and ends is up to the clock.
    const auto beat = unsigned(60 * kRate / tempo);
    const auto playWithPresetChanges = [&](unsigned frames) {
      for (unsigned done = 0; done < frames; done += block) {
        // Frames from here to the next beat, taken from the clock's own position so that the
        // rounding of the beat's length does not add up.
        const double toGo = (1 - std::fmod(as<GrooveClock>(session()->getMasterClock())->getCurrBeat(), 1)) * beat;
        // Only the block in which the beat falls queues a change. The delay is handed over in
        // steps of 8 frames, so with less than 8 to go it would come to zero.
        if (toGo < block && toGo >= 8)
          inEngine([&] { stack()->queueSetPreset(!stack()->getCurrPresetNum(), unsigned(toGo) / 8); });
        play(block);
      }
    };
    inEngine([&] { stack()->snapshotPreset(); });
    setClock(GrooveClock::kTempo, tempo);
    setClock(GrooveClock::kRunState, 1);
    set(kRecBeatSync, 0, 1);
    feed(0.5f);
    // Half a beat in, both presses fall between beats. At tempo 120 recording is asked for at
    // frame 12000 and begins at 24000; it is released at 108000 and ends at 120000, which makes
    // 96000 frames.
    play(beat / 2);
    guarded = true;
    set(kRecOn, 0, 1);
    playWithPresetChanges(4 * beat);
    set(kRecOn, 0, 0);
    // The release comes half a beat before the loop's end, so one more beat is needed to get past
    // it.
    playWithPresetChanges(beat);
  }
};

// Runs the same tests with several block sizes, since loop edges, fades and queued presses must
// not depend on where a block ends.
class LiveLooperInBlocks : public LiveLooper, public testing::WithParamInterface<unsigned> {
 protected:
  // Set in the constructor, so it holds before the session is begun.
  LiveLooperInBlocks() { block = GetParam(); }
};
INSTANTIATE_TEST_SUITE_P(Sizes, LiveLooperInBlocks, testing::Values(64, 480, 512));

TEST_P(LiveLooperInBlocks, ASyncedLoopIsExactAndOverdubsDoNotShiftIt) {
  beginLooper(8);
  takeFourBeats(120);
  const std::vector<float> loop = audioOf(0);
  ASSERT_EQ(loop.size(), kLoop);
  // Leaves out 520 frames at either end, where the level may still be fading. A count as large as
  // the range means that each frame between has exactly the level fed.
  EXPECT_EQ(std::count(&loop[520], &loop[95480], 0.5f), 95480 - 520);
  feed(0);
  const std::vector<float> firstLap = listen(kLoop);
  // Five rounds of 9600 frames on and 9600 off make 96000, exactly one lap, so the laps compared
  // below start at the same place as the first. Silence is fed, so the layers must not change a
  // single sample.
  for (int press = 0; press < 5; ++press) {
    hold(kOverdub, 9600);
    play(9600);
  }
  const int laps = std::getenv("LOOPER_LAPS") ? std::atoi(std::getenv("LOOPER_LAPS")) : 1;
  for (int lap = 0; lap < laps; ++lap) ASSERT_TRUE(listen(kLoop) == firstLap) << lap;
  EXPECT_EQ(peakOf(firstLap), 0.5f);
  expectSmooth();
}

TEST_P(LiveLooperInBlocks, ASyncedLoopHasTheLengthOfItsTempo) {
  beginLooper(8);
  takeFourBeats(133);
  // Four beats at 133 are 4 * 60 * 48000 / 133 = 86616.5 frames, rounded up. Four times the
  // truncated beat would be 86616, so the length has to come from the clock.
  EXPECT_EQ(audioOf(0).size(), 86617u);
  expectSmooth();
}

TEST_P(LiveLooperInBlocks, SlowLayersAreUndoneBitForBitAndNothingClicks) {
  beginLooper(5);
  guarded = true;
  take(kLoop, 0.5f);
  layer(kOverdub, 0.25f);
  const std::vector<float> firstSum = audioOf(0);
  layer(kOverdub, 0.75f);
  const std::vector<float> secondSum = audioOf(0);
  // 0.5 from the take and 0.25 from the first layer; the second adds 0.75 and makes 1.5, which is
  // kept above full scale without clipping.
  EXPECT_EQ(firstSum[20000], 0.75f);
  EXPECT_EQ(secondSum[20000], 1.5f);
  // Undo is pressed while the head is inside the layer, where the two versions differ most and a
  // hard switch would be heard as a click.
  playToFrame(20000);
  press(kLoopUndo);
  EXPECT_TRUE(audioOf(0) == firstSum);
  play(1000);
  press(kLoopRedo);
  EXPECT_TRUE(audioOf(0) == secondSum);

  layer(kReplace, -0.25f);
  EXPECT_EQ(audioOf(0)[20000], -0.25f);
  set(kDirection, kZone, 1);
  feed(0.25f);
  // With the zone running backwards a layer has its edges the other way round, and they must be as
  // smooth.
  hold(kOverdub, 24000);
  play(4000);
  expectSmooth();

  feed(0.5f);
  set(kRecOn, 0, 1);
  play(24000);
  // Overdub is pressed while the take still records, so the take ends and the layer begins in one
  // go. The undo below removes just the layer and brings the peak back from 1 to 0.5.
  hold(kOverdub, 8000);
  play(30000);
  expectSmooth();
  press(kLoopUndo);  // the take alone has no step at its seam either
  EXPECT_EQ(peakOf(audioOf(0)), 0.5f);
  expectSmooth();
}

TEST_P(LiveLooperInBlocks, AMultiplyRepeatsTheLoopWithoutABreak) {
  beginLooper(5);
  // Noise makes a shift by even one frame visible. The generator has its default seed, so the
  // values are the same in each run.
  std::vector<float> noise(kLoop);
  std::ranges::generate(noise,
                        [chance = std::minstd_rand()]() mutable { return float(chance() % 2001) / 2000 - 0.5f; });
  // The source repeats after kLoop frames, so what follows the take's end equals its beginning and
  // a blend at the seam leaves the noise as it is.
  source()->play([&](unsigned, long frame) { return noise[size_t(frame) % kLoop]; });
  guarded = true;
  hold(kRecOn, kLoop);
  // The head is now at frame 10000, which is the offset used for the tap further down.
  play(10000);
  feed(0);
  const std::vector<float> loop = audioOf(0);
  EXPECT_EQ(sampler()->getBufferInfo(0)->audio->getRawNumElements(), 241664u);
  tap()->clear();
  // From frame 10000 the button is held to 150000, inside the second lap, so the length is rounded
  // up to two laps. The 60000 frames after it lead past 192000, where the multiply ends.
  hold(kMultiply, 140000);
  play(60000);
  const std::vector<float> twice = audioOf(0);
  ASSERT_EQ(twice.size(), 2 * kLoop);
  EXPECT_TRUE(std::equal(loop.begin(), loop.end(), twice.begin()));
  EXPECT_TRUE(std::equal(loop.begin(), loop.end(), twice.begin() + kLoop));
  // What is heard during the multiply must be the old loop without a gap, also where the first lap
  // runs into the new one.
  for (size_t i = 0; i < tap()->left.size(); ++i) ASSERT_EQ(tap()->left[i], loop[(i + 10000) % kLoop]) << i;
  press(kLoopUndo);
  EXPECT_TRUE(audioOf(0) == loop);
  EXPECT_EQ(faults.total(), 0);
}

TEST_P(LiveLooperInBlocks, SlowUndoFilesHoldTheLoopOfTheStopHoweverLateTheyAreWritten) {
  beginLooper(5);
  guarded = true;
  take(kLoop, 0.5f);
  // Sets the parameter on the sampler within the engine, so that the press arrives although the
  // dispatcher is held.
  const auto pressInEngine = [&](unsigned id, int on) { inEngine([&] { sampler()->setIntParamById(id, 0, on); }); };
  std::vector<std::vector<float>> states{audioOf(0)};
  dispatcherIsHeld = true;
  for (const float level : {0.25f, 0.75f}) {
    feed(level);
    pressInEngine(kOverdub, 1);
    // Longer than a lap: each frame of the loop is changed, and the first 4800 twice, before any
    // file of the earlier state can be written.
    play(kLoop + 4800);
    pressInEngine(kOverdub, 0);
    states.push_back(audioOf(0));
  }
  pressInEngine(kLoopUndo, 1);  // before any file is there: back by one layer, not by two
  // A full lap with the undo pressed and the files still waiting, then the dispatcher is let go.
  // The late files must hold the loop of their own stop and not what is in the buffer by then.
  play(kLoop);
  dispatcherIsHeld = false;
  settle();
  EXPECT_TRUE(audioOf(0) == states[1]);
  press(kLoopRedo);
  EXPECT_TRUE(audioOf(0) == states[2]);

  set(kOverdub, 0, 1);  // undone while it runs, a layer takes nothing else with it
  play(4800);
  press(kCurrBufferUndo);
  EXPECT_TRUE(audioOf(0) == states[2]);
  EXPECT_EQ(get(kOverdub), 0);
  // Two steps back from the second sum, over the first, to the take alone. The layer that was
  // cancelled above must not count as a step.
  press(kCurrBufferUndo);
  press(kCurrBufferUndo);
  EXPECT_TRUE(audioOf(0) == states[0]);
  EXPECT_EQ(faults.total(), 0);
}

TEST_F(LiveLooper, WhatBeginsWhileAnUndoIsBeingReadGoesOn) {
  beginLooper(1);
  take(4800, 0.5f);
  // Adds a layer, then presses undo and the given button while the dispatcher is held, so the
  // button's action begins before the undo's file can be read.
  const auto pressRightAfterUndo = [&](unsigned button) {
    feed(0.25f);
    hold(kOverdub, 4800);
    settle();
    feed(0.125f);
    dispatcherIsHeld = true;
    for (unsigned id : {unsigned(kLoopUndo), button}) inEngine([&] { sampler()->setIntParamById(id, 0, 1); });
    play(2048);
    dispatcherIsHeld = false;
    settle();
    EXPECT_EQ(get(button), 1);
    play(4000);
    set(button, 0, 0);
    settle();
  };
  pressRightAfterUndo(kOverdub);
  // 0.5 from the take and 0.125 from the new layer. With the undone layer still below, it would be
  // 0.875.
  EXPECT_EQ(peakOf(audioOf(0)), 0.625f) << "over the loop without the undone layer";
  pressRightAfterUndo(kRecOn);
  // The take counts from its press: 2048 frames while the undo waited, 128 in between and 4000
  // after. Frame 1000 is from the waiting time and must hold the fed level, not what the undo has
  // read.
  EXPECT_EQ(audioOf(0).size(), 2048u + 128 + 4000);
  EXPECT_EQ(audioOf(0)[1000], 0.125f);
}

TEST_F(LiveLooper, ALayerThatIsUndoneWhileItRunsIsNotInTheNext) {
  beginLooper(1);
  take(4800, 0.5f);
  const std::vector<float> loop = audioOf(0);
  set(kOverdub, 0, 1);
  play(2048);
  dispatcherIsHeld = true;
  // The running layer is undone and a new one begun in the same pause of the dispatcher. The
  // source still gives 0.5 from the take, so the undone layer had raised the loop to 1.
  for (unsigned id : {kLoopUndo, kOverdub}) inEngine([&] { sampler()->setIntParamById(id, 0, 1); });
  feed(0.125f);
  play(512);
  dispatcherIsHeld = false;
  settle();
  play(9600);
  set(kOverdub, 0, 0);
  settle();
  // The new layer runs for a little over two laps, so it adds 0.125 at most three times: 0.5 +
  // 0.375 = 0.875. A peak of 1 or more would mean that part of the undone layer is still below it.
  EXPECT_LT(peakOf(audioOf(0)), 1);
  EXPECT_EQ(sampler()->getBufferInfo(0)->history.size(), 2u);
  // A single undo leads to the take bit for bit, so the cancelled layer has left nothing behind.
  press(kLoopUndo);
  EXPECT_TRUE(audioOf(0) == loop);
}

TEST_F(LiveLooper, UndoKeepsLayersThatNoFileCouldBringBack) {
  beginLooper(1);
  for (const float level : {0.125f, 0.25f}) take(4800, level);
  // With no room for temporary files the next take can't store what it replaces. Undo has to
  // refuse then, as dropping the newest sound would leave nothing to put in its place.
  app->getDispatcher().getSettings().set("maxTmpDirAudioSamplesMB", 0);
  take(4800, 0.5f);
  ASSERT_THAT(userError(), testing::HasSubstr("Undo has been disabled"));
  press(kLoopUndo);
  EXPECT_EQ(peakOf(audioOf(0)), 0.5f);
  feed(0);
  // The same for a layer that is still running when undo is pressed.
  press(kOverdub);
  press(kLoopUndo);
  EXPECT_EQ(peakOf(audioOf(0)), 0.5f);
}

TEST_F(LiveLooper, UndoIsExactThroughFilesThatTheUserKeeps) {
  beginLooper(1);
  set(kAutoSave, 0, 1);
  // Above full scale on purpose: a file format that clips or rounds would fail the exact
  // comparison after the undo.
  take(4800, 1.5f);
  const std::vector<float> loop = audioOf(0);
  take(4800, 0.25f);
  press(kLoopUndo);
  EXPECT_TRUE(audioOf(0) == loop);
}

TEST_F(LiveLooper, UndoTakesNoOtherRecordingForOneThatTheUserHasDeleted) {
  beginLooper(1);
  set(kAutoSave, 0, 1);
  take(4800, 0.5f);
  for (const std::string& file : platform::entriesOf(FileUtils::getAutoRecSamplesPath()))
    platform::removeFile(FileUtils::getAutoRecSamplesPath() + "/" + file);
  // If a later recording were given the name of a deleted one, the second undo would find a file
  // and load the wrong take. It has to fail instead, leave 0.25 in place and tell the user.
  take(4800, 0.25f);
  take(4800, 0.125f);
  press(kLoopUndo);
  EXPECT_EQ(peakOf(audioOf(0)), 0.25f);
  press(kLoopUndo);
  EXPECT_EQ(peakOf(audioOf(0)), 0.25f);
  EXPECT_THAT(userError(), testing::HasSubstr("could not read"));
}

// As after a change of the sound card.
TEST_F(LiveLooper, ALoopOfAnotherRateKeepsItsPitchAndItsLength) {
  constexpr double kOtherRate = 44100;
  beginLooper(2);
  // 441 Hz at 44100 has a period of exactly 100 frames, so the loop of one second has no step at
  // its seam. Played frame for frame at 48000 it would sound at 480 Hz.
  const auto sine = [](long frame) { return 0.5f * sineAt(441, frame, kOtherRate); };
  load(0, {soundFile("loop.aiff", unsigned(kOtherRate), sine, kOtherRate)});
  feed(0);
  // Zone 0 plays by itself and zone 1 with the looper, so the rate has to be converted in both
  // ways of playing.
  for (const unsigned zone : {0, 1}) {
    set(kPlay, zone, 1);
    play(4800);
    EXPECT_NEAR(pitchOf(listen(9600), kRate), 441, 0.01) << zone;
    set(kPlay, zone, 0);
    play(4800);
  }
  const unsigned before = head().index();
  // One second is one lap of the file, so the head must be back where it was; the one frame
  // allowed is for rounding of its fractional position.
  play(kRate);
  EXPECT_NEAR(head().index(), before, 1) << "one second";

  take(24000, 0.5f);
  EXPECT_EQ(audioOf(0).size(), 24000u) << "a new loop has the engine's rate";
}

TEST_F(LiveLooper, EveryStrokeOfALearnedKeyUndoesOrClears) {
  beginLooper(1);
  // Learns a key for the parameter and plays that same key. No release follows, so each further
  // stroke must act although the value was never set back. The remainder keeps the key number
  // within MIDI's 0 to 127.
  const auto strike = [&](unsigned id) {
    inEngine([&] {
      MidiEvent* key = MidiEvent::newNoteOnEvent(sampler()->mm(), 0, float(id % 100), 1);
      sampler()->learnMidiAssignForParam(key, id, 0);
      sampler()->handleEvent(key);
    });
    settle();
  };
  for (const float level : {0.125f, 0.25f, 0.5f}) take(4800, level);
  for (const float level : {0.25f, 0.125f}) {
    strike(kCurrBufferUndo);
    EXPECT_EQ(peakOf(audioOf(0)), level);
  }
  command(kAddBuffer);
  settle();
  // With two buffers the first stroke goes to the second and the next wraps round to the first.
  for (const int buffer : {1, 0}) {
    strike(kNextBuffer);
    EXPECT_EQ(sampler()->currentBuffer(), buffer);
  }
  for (int again = 0; again < 2; ++again) {
    take(4800, 0.5f);
    strike(kLoopClear);
    EXPECT_EQ(get(kPlay, kZone), 0);
  }
}

TEST_F(LiveLooper, PanicAndBypassFade) {
  constexpr float kLoud = 0.5f;
  beginLooper(1);
  take(24000, kLoud);
  feed(0);
  play(4800);
  // Expects a fade between kLoud and silence: the first frame is still at the other end, kLoud -
  // level. Steps of at most 0.02 make it last 25 frames or more, and by frame 110 it must have
  // arrived exactly.
  const auto expectFadeTo = [&](float level) {
    tap()->clear();
    play(512);
    EXPECT_LE(largestStep(tap()->left), 0.04f * kLoud);
    EXPECT_NEAR(tap()->left.front(), kLoud - level, 0.01f);
    EXPECT_EQ(tap()->left[110], level);
  };
  for (const int bypass : {1, 0}) {
    set(MultiSampler::kBypass, 0, bypass);
    expectFadeTo(bypass ? 0 : kLoud);
  }
  command(kMidiPanic);
  expectFadeTo(0);
  EXPECT_EQ(get(kPlay, kZone), 0);

  set(kPlay, kZone, 1);
  play(4800);
  set(MultiSampler::kBypass, 0, 1);
  play(512);
  // Panic while bypassed: when the bypass is lifted 8 frames later, not even the rest of a fade
  // may be heard.
  command(kMidiPanic);
  play(8);
  set(MultiSampler::kBypass, 0, 0);
  EXPECT_EQ(peakOf(listen(512)), 0);
}

TEST_F(LiveLooper, ALoopPlaysOnWhenTheClockStarts) {
  beginLooper(1);
  take(24000, 0.5f);
  feed(0);
  set(kLinkToTransport, kZone, 1);
  const unsigned lap = head().length();
  // Both recordings begin at the same place in the loop, a whole lap apart, so they can be
  // compared sample by sample.
  play(lap);
  const std::vector<float> before = listen(lap);
  setClock(GrooveClock::kRunState, 1);
  EXPECT_TRUE(listen(lap) == before);
}

TEST_F(LiveLooper, ASilencedLoopComesBackInTimeWithAnUndoARedoOrANewLayer) {
  beginLooper(2);
  const auto clear = [&] { press(kLoopClear); };
  const auto panic = [&] { command(kMidiPanic); };
  const struct {
    std::function<void()> silence;
    unsigned button;
    float level;
  } cases[] = {{clear, kLoopUndo, 0.25f}, {panic, kLoopUndo, 0.125f}, {clear, kLoopRedo, 0.5f},
               {panic, kLoopRedo, 0.5f},  {panic, kOverdub, 0.25f},   {panic, kMultiply, 0.25f}};
  for (const auto& [silence, button, level] : cases) {
    SCOPED_TRACE(&level - &cases[0].level);
    // Three takes and one undo leave 0.25 in the buffer with a step to either side, 0.125 back and
    // 0.5 forward. Clearing is a step of its own: undo after it returns 0.25, while after a panic
    // it goes on to 0.125.
    for (const float taken : {0.125f, 0.25f, 0.5f}) take(4800, taken);
    press(kLoopUndo);
    feed(0);
    const unsigned length = head().length(), before = head().index();
    const size_t played = tap()->left.size();
    silence();
    play(4800);
    EXPECT_EQ(peakOf(listen(2 * kRate)), 0);  // past the buffer's end
    hold(button, 4800);
    settle();
    play(4800);
    EXPECT_NEAR(listen(1024).back(), level, 1e-6);
    // While silent the head must have counted on, so the loop returns where it would have been.
    // Where the length has changed, as a multiply can do, the old position says nothing.
    if (head().length() == length) EXPECT_EQ(head().index(), (before + tap()->left.size() - played) % length);
  }
}

TEST_F(LiveLooper, ASavedLoopIsHeardFromTheSongsStart) {
  const std::string song = folder / "Song.kmp";
  // Saves and closes what is open, so changes made before the call must survive in the project's
  // file.
  const auto reopen = [&] {
    if (sampler()) save(song), close();
    open(song);
    feed(0);
  };
  // Settles first, so that the files are read before the clock changes. The first 1024 frames let
  // fades pass and the last of the next 1024 is the level reached.
  const auto soundOfSong = [&](int on) {
    settle();
    setClock(GrooveClock::kRunState, on);
    play(1024);
    return listen(1024).back();
  };
  beginLooper(2);
  take(kLoop, 0.5f);
  reopen();
  press(kLoopClear);
  EXPECT_EQ(soundOfSong(1), 0) << "it was cleared";
  press(kLoopUndo);
  for (const int synced : {0, 1}) {
    reopen();
    set(kRecBeatSync, 0, synced);
    inEngine([&] { session()->getMasterClock()->locate(1.5); });
    EXPECT_EQ(peakOf(listen(9600)), 0) << "the song stands";
    EXPECT_EQ(soundOfSong(1), 0.5f);
    // soundOfSong() has played 2048 frames since the start. A synced loop also follows the song's
    // position: 1.5 beats of 24000 frames are 36000. Without sync it starts from its own
    // beginning.
    EXPECT_NEAR(head().index(), 2048 + (synced ? 36000 : 0), 8) << "out of time";
  }

  // A loop that isn't linked plays on when the song stops.
  EXPECT_EQ(soundOfSong(0), 0.5f);
  set(kPlay, kZone, 0);
  EXPECT_EQ(soundOfSong(1), 0) << "it was stopped by hand";
  reopen();
  EXPECT_EQ(soundOfSong(1), 0) << "also in the saved project";
  set(kLinkToTransport, kZone, 1);
  // Once linked, the song decides: it starts the loop even though it was stopped by hand before.
  EXPECT_EQ(soundOfSong(0), 0);
  EXPECT_EQ(soundOfSong(1), 0.5f);
  command(kMidiPanic);
  EXPECT_EQ(soundOfSong(0), 0);
  set(kLinkToTransport, kZone, 0);
  EXPECT_EQ(soundOfSong(1), 0);
}

TEST_F(LiveLooper, LoopsKeepTheirPlacesInTheSongAlsoWhenItStartsBeforeTheirFilesAreRead) {
  const std::string song = folder / "Song.kmp";
  constexpr unsigned kBeat = kRate / 2, kBeats = 8, kFirstBeats[] = {1, 4};
  const auto expectInPlace = [&] {
    const double beat = as<GrooveClock>(session()->getMasterClock())->getCurrBeat();
    for (const unsigned b : {0, 1}) {
      // Frames since the loop's first beat, modulo its length. At beat 22.5 the loop from beat 4
      // is at (22.5 + 8 - 4) mod 8 = 2.5 beats, or 60000 frames. Adding kBeats keeps the dividend
      // positive early in the song.
      const auto place = std::fmod(beat + kBeats - kFirstBeats[b], kBeats) * kBeat;
      EXPECT_NEAR(sampler()->getBufferInfo(b)->looper->head.index(), place, music::RecordHead::kBeatJitter) << b;
    }
  };
  beginLooper(5);
  command(kAddBuffer);
  settle();
  for (unsigned id : {kRecEnable, kLooperMode}) set(id, 1, 1);
  setClock(GrooveClock::kTempo, 120.f);
  setClock(GrooveClock::kRunState, 1);
  feed(0.5f);
  play(kBeat / 2);
  // The first loop is asked for at beat 0.5 and runs from 1 to 9. Three beats later, at 11.5, the
  // second is asked for and runs from 12 to 20; 12 mod 8 gives its first beat, 4.
  for (const unsigned b : {0, 1}) {
    set(kRecBeatSync, b, 1);
    hold(kRecOn, kBeats * kBeat, b);
    play((kFirstBeats[1] - kFirstBeats[0]) * kBeat);
  }
  expectInPlace();
  save(song);
  close();

  // Opened directly and played only until the sampler exists, so that the song can start before
  // the loops' files are read. The assertion on the missing audio makes sure of that order.
  app->openSession(song);
  while (!sampler()) play(8);
  feed(0);
  dispatcherIsHeld = true;
  setClock(GrooveClock::kRunState, 1);
  play(kBeat);
  ASSERT_FALSE(sampler()->getBufferInfo(0)->audio);
  dispatcherIsHeld = false;
  settle();
  play(1024);
  EXPECT_EQ(listen(1024).back(), 0.5f);
  expectInPlace();
}

TEST_F(LiveLooper, ALoopThatIsLinkedToTheSongFollowsItAlsoInTheMiddleOfALayer) {
  beginLooper(1);
  take(24000, 0.5f);
  feed(0);
  set(kLinkToTransport, kZone, 1);
  setClock(GrooveClock::kRunState, 1);
  play(1024);
  // The song stops, starts and stops again, each time in the middle of a layer. Silence is fed, so
  // the level heard tells only whether the loop plays.
  for (const int on : {0, 1, 0}) {
    const float level = on ? 0.5f : 0;
    set(kOverdub, 0, 1);
    play(1024);
    setClock(GrooveClock::kRunState, on);
    play(1024);
    EXPECT_EQ(listen(1024).back(), level) << "while the layer runs";
    set(kOverdub, 0, 0);
    settle();
    play(1024);
    EXPECT_EQ(listen(1024).back(), level) << "after the layer";
  }
}

TEST_F(LiveLooper, ADuplicatedStacksLoopIsHeardWithItsNextLayerOrSong) {
  beginLooper(1);
  take(4800, 0.5f);
  // Each copy has its own tap and must be silent at first. The first copy is woken by a layer, the
  // second by the song's start.
  for (const unsigned copyIndex : {2, 3}) {
    duplicateStack();
    auto* copy = first<MultiSampler>(copyIndex);
    ASSERT_TRUE(copy);
    const auto* ear = first<SoundTap>(copyIndex);
    EXPECT_EQ(peakOf(ear->left), 0);
    if (copyIndex == 2) {
      inEngine([&] { copy->setIntParamById(kOverdub, 0, 1); });
      play(1024);
      inEngine([&] { copy->setIntParamById(kOverdub, 0, 0); });
    } else {
      setClock(GrooveClock::kRunState, 1);
    }
    play(1024);
    EXPECT_EQ(ear->left.back(), 0.5f);
  }
}

TEST_F(LiveLooper, TheCopyOfAPlayingStackJoinsAtTheSongsNextStart) {
  beginLooper(8);
  takeFourBeats(120);
  guarded = false;
  set(kLinkToTransport, kZone, 1);
  duplicateStack();
  const auto* ear = first<SoundTap>(2);
  play(24000);
  EXPECT_EQ(peakOf(ear->left), 0) << "out of step with the other";
  // The song is stopped and started again. Only this common start lets the copy fall in step with
  // the original.
  for (const int on : {0, 1}) {
    setClock(GrooveClock::kRunState, on);
    play(10007);
  }
  EXPECT_EQ(ear->left.back(), 0.5f);
  EXPECT_NEAR(first<MultiSampler>(2)->getBufferInfo(0)->looper->head.index(), head().index(),
              music::RecordHead::kBeatJitter);
}

// Two loops, each with a zone of its own.
class TwoLoops : public LiveLooper {
 protected:
  static constexpr unsigned kSecondZone = 2;
  // The levels and their sum, 0.625, differ from each other, so one sample tells which of the
  // loops is heard.
  static constexpr float kLevels[] = {0.5f, 0.125f};

  void SetUp() override {
    beginLooper(2);
    command(kAddBuffer);
    settle();
    for (unsigned id : {kRecEnable, kLooperMode}) set(id, 1, 1);
    command(kAddZone, stretch(0, 100, kLoopZone), whole(1));
    settle();
    // Both loops have 24000 frames, so the distance between their heads stays the same for as long
    // as both run.
    for (const unsigned buffer : {0, 1}) {
      feed(kLevels[buffer]);
      hold(kRecOn, 24000, buffer);
      settle();
    }
    feed(0);
  }
  float heard() {
    settle();
    play(1024);
    return listen(1024).back();
  }
  // How far the first head is ahead of the second, modulo the common length: at 1000 and 5000 it
  // is 20000. It needs two loops of equal length.
  static unsigned distanceIn(MultiSampler* loops) {
    const auto headOf = [&](unsigned b) -> const music::RecordHead& { return loops->getBufferInfo(b)->looper->head; };
    return (headOf(0).index() + headOf(0).length() - headOf(1).index()) % headOf(0).length();
  }
  // Runs the check after each change that might start the loop again. In these tests silence is
  // fed by now, so the layer leaves the level as it was.
  void changeTheFirstLoop(const std::function<void(const char*)>& check) {
    hold(kOverdub, 4800);
    check("after a layer");
    press(kLoopUndo);
    check("after an undo");
    press(kLoopRedo);
    check("after a redo");
  }
};

TEST_F(TwoLoops, OneThatItsMuteGroupOrAHandHasStoppedIsSilentUntilItIsRecordedAnew) {
  ASSERT_EQ(heard(), kLevels[0] + kLevels[1]);
  set(kPlay, kZone, 0);
  changeTheFirstLoop([&](const char* when) { EXPECT_EQ(heard(), kLevels[1]) << when; });
  set(kPlay, kZone, 1);
  for (const unsigned zone : {kZone, kSecondZone}) set(kZoneMuteGroup, zone, 1);
  set(kPlay, kSecondZone, 0);
  set(kPlay, kSecondZone, 1);
  // The second zone was switched off and on last, so its mute group has silenced the first.
  // Changing the first loop must not hand the group back to it.
  changeTheFirstLoop([&](const char* when) { EXPECT_EQ(heard(), kLevels[1]) << when << ", in a group"; });
  // A new take does start its zone, and the group then silences the other: 0.25 is heard, not
  // 0.375.
  take(24000, 0.25f);
  feed(0);
  EXPECT_EQ(heard(), 0.25f);
}

TEST_F(TwoLoops, TheLastOfAMuteGroupPlaysWithTheSong) {
  for (const unsigned zone : {kZone, kSecondZone}) {
    set(kLinkToTransport, zone, 1);
    set(kZoneMuteGroup, zone, 1);
  }
  for (const unsigned playing : {kZone, kSecondZone}) {
    set(kPlay, playing, 1);
    EXPECT_EQ(heard(), kLevels[playing - kZone]);
    setClock(GrooveClock::kRunState, 1);
    // Whichever zone played before, the song starts the last one of the group.
    EXPECT_EQ(heard(), kLevels[1]);
    setClock(GrooveClock::kRunState, 0);
    EXPECT_EQ(heard(), 0);
  }
}

TEST_F(LiveLooper, OfTwoZonesInAMuteGroupTheLastPlaysANewLoopAndWithTheSong) {
  beginLooper(1);
  // A second zone on the same buffer, so a take or a start of the song could set off both.
  command(kAddZone, stretch(0, 100, kLoopZone), whole(0));
  settle();
  for (const unsigned zone : {kZone, kZone + 1}) {
    set(kZoneMuteGroup, zone, 1);
    set(kLinkToTransport, zone, 1);
  }
  take(24000, 0.5f);
  for (const int on : {1, 0, 1}) {
    setClock(GrooveClock::kRunState, on);
    play(1024);
    EXPECT_EQ(get(kPlay, kZone), 0);
    EXPECT_EQ(get(kPlay, kZone + 1), on);
  }
}

TEST_F(TwoLoops, OneThatItsMuteGroupSilencesKeepsItsPlaceInTheSong) {
  // Zone order and buffer order now differ, so the zone that wins the group plays the first buffer
  // and the silenced one the second.
  command(kMoveZone, whole(kZone), whole(kSecondZone + 1));  // now the last zone has the first loop
  setClock(GrooveClock::kRunState, 1);
  for (const unsigned buffer : {0, 1}) {
    set(kRecBeatSync, buffer, 1);
    play(12000);
    hold(kRecOn, 24000, buffer);
    play(24000);
  }
  for (const unsigned zone : {kZone, kSecondZone}) {
    set(kLinkToTransport, zone, 1);
    set(kZoneMuteGroup, zone, 1);
  }
  settle();
  for (const int on : {0, 1}) {
    setClock(GrooveClock::kRunState, on);
    play(10007);
  }
  EXPECT_EQ(get(kPlay, kZone), 0);
  // Both loops begin on a beat and last one beat, so their distance should be 0. Half a lap is
  // added to keep jitter from wrapping: 23999 becomes 11999 and 1 becomes 12001, both close to
  // 12000.
  EXPECT_NEAR((distanceIn(sampler()) + 12000) % 24000, 12000, music::RecordHead::kBeatJitter);
}

TEST_F(TwoLoops, AZoneThatHasLostItsLoopDoesNotDoubleTheOther) {
  // The second zone is left without a buffer. If it fell back to the first one, 1.0 would be heard
  // instead of 0.5.
  command(kDeleteBuffer, whole(1));
  EXPECT_EQ(heard(), kLevels[0]);
  changeTheFirstLoop([&](const char* when) { EXPECT_EQ(heard(), kLevels[0]) << when; });
}

TEST_F(TwoLoops, ThoseThatWereRecordedByEarKeepTheirDistanceWhenTheSongStarts) {
  for (const unsigned zone : {kZone, kSecondZone}) set(kLinkToTransport, zone, 1);
  // Taken without beat sync, the loops have no place on the beat, so the distance itself is what
  // each start must restore.
  const unsigned recorded = distanceIn(sampler());
  for (const int on : {1, 0, 1}) {
    setClock(GrooveClock::kRunState, on);
    EXPECT_EQ(heard(), on ? kLevels[0] + kLevels[1] : 0);
    EXPECT_EQ(distanceIn(sampler()), recorded);
  }
}

TEST_F(TwoLoops, NewTakesInTheCopyOfAPlayingStackKeepTheirDistance) {
  for (const unsigned zone : {kZone, kSecondZone}) set(kLinkToTransport, zone, 1);
  setClock(GrooveClock::kRunState, 1);
  play(1024);
  duplicateStack();
  auto* copy = first<MultiSampler>(2);
  for (const unsigned buffer : {0, 1}) {
    for (const int on : {1, 0}) {
      inEngine([&] { copy->setIntParamById(kRecOn, buffer, on); });
      // Plays only while recording; for the release it is zero frames. With the 7000 after it, the
      // second take begins 31000 frames after the first, which in loops of 24000 puts them about
      // 7000 apart.
      play(24000 * on);
    }
    play(7000);
  }
  const unsigned recorded = distanceIn(copy);
  EXPECT_NE(recorded, 0);
  for (const int on : {0, 1}) {
    setClock(GrooveClock::kRunState, on);
    play(1024);
  }
  EXPECT_EQ(distanceIn(copy), recorded);
}

TEST_F(LiveLooper, ALoopThatWasOffComesBackInTime) {
  beginLooper(1);
  take(24000, 0.5f);
  const auto stackIsOff = [&](int off) { inEngine([&] { stack()->setIntProperty(kGroupBypass, off); }); };
  const auto moduleIsOff = [&](int off) { set(MultiSampler::kBypass, 0, off); };
  const unsigned before = head().index();
  unsigned played = 0;
  for (const std::function<void(int)>& turn : {std::function<void(int)>(stackIsOff), {moduleIsOff}, {moduleIsOff}}) {
    // The first round has no layer; the later ones bypass the module with overdub pressed.
    if (played) set(kOverdub, 0, 1);
    for (const int off : {1, 0}) {
      turn(off);
      play(10007);
      played += 10007;
    }
    // Frames while off count like those while on. After the first round the head must be 20014
    // frames further, modulo the loop.
    EXPECT_EQ(head().index(), (before + played) % head().length());
  }
}

TEST_P(LiveLooperInBlocks, FeedbackWearsTheLoopDown) {
  beginLooper(5);
  guarded = true;
  take(24000, 0.5f);
  set(kFeedback, 0, 50.f);
  // At 50 percent each lap comes out at roughly half the one before. The middle of the lap is
  // read, far from the seam.
  for (const float level : {0.247396f, 0.123382f, 0.061652f}) EXPECT_NEAR(listen(24000)[12000], level, 1e-6);
  EXPECT_EQ(faults.total(), 0);
}

TEST_F(LiveLooper, AWornLoopIsUndoneToAsItWas) {
  beginLooper(1);
  take(4800, 0.5f);
  const size_t files = undoFiles();
  feed(0);
  set(kFeedback, 0, 50.f);
  // Three laps at 50 percent bring 0.5 down to about 0.06. Setting 100 afterwards stops the wear,
  // so that the state to return to stays fixed.
  play(14400);
  set(kFeedback, 0, 100.f);
  play(4800);
  const std::vector<float> worn = audioOf(0);
  EXPECT_LT(peakOf(worn), 0.1f);
  layer(kOverdub, 0.25f);
  press(kLoopUndo);
  EXPECT_TRUE(audioOf(0) == worn);
  // Only the worn loop is written, when the layer begins to change it.
  EXPECT_EQ(undoFiles(), files + 1) << "the loop as it was at first can't be reached any more";
}

TEST_F(LiveLooper, ALoopThatIsSavedWhileItRecordsComesBack) {
  const size_t filesBefore = undoFiles();
  beginLooper(5);
  take(kLoop, 0.5f);
  feed(0);
  set(kZoneVolume, kZone, 80.f);
  set(kOverdub, 0, 1);
  play(4800);
  // Silence is fed to the running layer, so this is also what the buffer holds when the save gets
  // to it.
  const std::vector<float> loop = audioOf(0);
  save(folder / "Song.kmp");
  EXPECT_GT(undoFiles(), filesBefore);
  close();
  EXPECT_EQ(undoFiles(), filesBefore);

  const std::string samples = folder / "Song.media/AudioSamples";
  ASSERT_EQ(platform::entriesOf(samples).size(), 1u);
  // Asks soxi for the number of frames in the one file saved, which must be the loop's 96000 and
  // not the size of the larger buffer.
  EXPECT_EQ(std::system(("test $(soxi -V0 -s '" + samples + "'/*) = 96000").c_str()), 0);
  open(folder / "Song.kmp");
  ASSERT_TRUE(sampler());
  EXPECT_EQ(head().state(), HeadState::Idle);
  EXPECT_EQ(get(kOverdub), 0);
  EXPECT_TRUE(audioOf(0) == loop);
  set(kPlay, kZone, 1);
  EXPECT_NEAR(listen(9600).back(), 0.2412f, 1e-4);
  save(folder / "Song.kmp");
  EXPECT_EQ(platform::entriesOf(samples).size(), 1u) << "nothing has changed";
  listenTo(kPropBufferEnableFlags);
  set(kDirection, kZone, 1);
  settle();
  ASSERT_TRUE(lastNotice(kPropBufferEnableFlags));
  EXPECT_EQ(as<Integer>(lastNotice(kPropBufferEnableFlags))->getIntValue(), 0) << "no multiply backwards";
  hold(kMultiply, kLoop);
  play(kLoop);
  EXPECT_EQ(audioOf(0).size(), 2 * kLoop);
}

TEST_F(LiveLooper, ALoopOutlivesALargerBlockAndATakeHasTheEnginesRate) {
  beginLooper(5);
  // A file at 22050 is in the buffer first. If the take kept that rate, its 440 Hz would sound at
  // about 202 Hz.
  load(0, {soundFile(
              "slow.aiff", kLoop, [](long) { return 0.f; }, 22050)});
  source()->play([](unsigned, long frame) { return sineAt(440, frame, kRate); });
  // One second holds 440 whole periods, so the sine passes the seam without a jump and its pitch
  // can be measured across it.
  hold(kRecOn, kRate);
  block = 1024;
  play(2048);
  EXPECT_NEAR(pitchOf(listen(9600), kRate), 440, 0.01);
  set(kPlay, kZone, 0);
  set(kPlay, 0, 1);
  play(2048);
  EXPECT_NEAR(pitchOf(listen(9600), kRate), 440, 0.01);
}

// Also what the thread sanitizer looks at.
TEST_F(LiveLooper, IsSavedAndUndoneByAnotherThreadWhileItRecords) {
  beginLooper(1);
  take(4800, 0.5f);
  dispatcherIsHeld = true;
  // With the dispatcher held for the fixture, the passes come from this thread, so saving and undo
  // files run truly beside the engine.
  const PassThread hub(std::chrono::milliseconds(1), [this] { app->getDispatcher().pass(0); });
  feed(0.001f);
  inEngine([&] { sampler()->setIntParamById(kOverdub, 0, 1); });
  play(9600);
  inEngine([&] { sampler()->setIntParamById(kOverdub, 0, 0); });
  const std::vector<float> firstSum = audioOf(0);
  // A second layer is running when the save is asked for. The undo at the end must take away just
  // this one and arrive at firstSum.
  inEngine([&] { sampler()->setIntParamById(kOverdub, 0, 1); });
  set(kZoneNumVoices, 0, 3);
  save(folder / "Song.kmp");
  ASSERT_TRUE(playUntil([&] { return count(kOlSaveSessionDone) > 0; }, 8));
  set(kLoopUndo, 0, 1);
  EXPECT_TRUE(playUntil([&] { return audioOf(0) == firstSum; }, 8));
}

TEST_F(LiveLooper, ASaveFailsWithItsTakes) {
  beginLooper(5);
  take(4800, 0.5f);
  platform::makeFolders(folder / "Song.media");
  // A plain file stands where the folder for the samples has to be, so the takes can't be written.
  // The save must then report an error and not announce that it is done.
  platform::writeFile(folder / "Song.media/AudioSamples", "in the way");
  save(folder / "Song.kmp");
  EXPECT_THAT(userError(), testing::HasSubstr("could not save your project"));
  EXPECT_EQ(count(kOlSaveSessionDone), 0u);
}

TEST_F(LiveLooper, CopiesAndExportsHaveTheLoopAndLeaveTheOriginalAlone) {
  beginLooper(5);
  take(9600, 0.5f);
  const std::vector<float> loop = audioOf(0);
  for (const auto& [type, name] : {std::pair(kOlExportModule, "Loop.kmod"), {kOlExportGroup, "Stack.kms"}}) {
    post([&, type = type, name = name](MemoryManager* mm) {
      const entityId target = type == kOlExportModule ? sampler()->getEntityId() : stack()->getEntityId();
      return OfflineCommand::newOfflineCmd(mm, ui(), app->getEngine().getEntityId(), {}, type,
                                           listOf({text(folder / name)})(mm),
                                           quarlo_base::EntityRef::newEntityRef(mm, target));
    });
    settle();
    // An export writes the loop elsewhere, but the original must still count as unsaved and have
    // no file name, or it would be tied to the export's file.
    EXPECT_TRUE(sampler()->getBufferInfo(0)->isUnsaved());
    EXPECT_FALSE(sampler()->getBufferInfo(0)->fileNameList);
  }
  for (const char* media : {"Loop.media", "Stack.media"})
    EXPECT_EQ(platform::entriesOf(folder / media + "/AudioSamples").size(), 1u) << media;

  duplicateStack();
  // Recording over the original must not reach the copy, so the two may not share their audio.
  take(4800, 0.25f);
  ASSERT_TRUE(first<MultiSampler>(2));
  EXPECT_TRUE(std::ranges::equal(first<MultiSampler>(2)->getBufferInfo(0)->audio->frames(0), loop));

  post([&](MemoryManager* mm) {
    return ModelEditCommand::newLoadModuleSettingsCmd(mm, String::newFromCString(mm, folder / "Loop.kmod"), ui(),
                                                      dispatcher(), sampler()->getEntityId());
  });
  settle();
  EXPECT_TRUE(audioOf(0) == loop);
  set(kPlay, kZone, 1);
  EXPECT_EQ(peakOf(listen(4800)), 0.5f);
}

TEST_F(LiveLooper, ATakeThatFillsTheBufferEndsThere) {
  beginLooper(5);
  // The first second differs from the rest, so a take that wrapped round would show 0.25 at its
  // beginning.
  source()->play([](unsigned, long frame) { return frame < kRate ? 0.5f : 0.25f; });
  set(kRecOn, 0, 1);
  // Six seconds into a buffer begun with five, with the button never released: the take ends by
  // itself at the last frame, the button goes off and the loop plays.
  play(6 * kRate);
  const std::vector<float> loop = audioOf(0);
  ASSERT_EQ(loop.size(), 241664u);
  EXPECT_EQ(loop[1000], 0.5f);
  EXPECT_EQ(get(kRecOn), 0);
  EXPECT_EQ(get(kPlay, kZone), 1);
}

// It plays what the head has overwritten while the two are close.
TEST_F(LiveLooper, AFreeZoneCrossesTheRecordHeadWithoutAClick) {
  for (const float tune : {12.f, -12.f}) {
    beginLooper(5);
    take(kLoop, 0.25f);
    set(kPlay, kZone, 0);
    set(kCoarseTune, 0, tune);
    feed(0.5f);
    // An octave down, the head is the faster one, so the zone starts first and further in, and is
    // overtaken. An octave up, the head gets 30000 frames' start and the zone, at double speed,
    // catches it.
    if (tune < 0) set(kSampleStart, 0, 20.f);
    set(tune < 0 ? kPlay : kOverdub, 0, 1);
    play(tune < 0 ? 512 : 30000);
    set(tune < 0 ? kOverdub : kPlay, 0, 1);
    play(60000);
    EXPECT_LE(largestStep(tap()->left), 0.01f) << tune;
    // The take alone has 0.25, so a higher peak proves that the zone has crossed into the new
    // layer.
    EXPECT_GT(peakOf(tap()->left), 0.5f) << tune;
    close();
  }
}

TEST_F(LiveLooper, SlowRandomUseKeepsButtonsAndStateTogether) {
  constexpr unsigned kButtons[] = {kRecOn,    kRecOn,     kOverdub,     kReplace,    kMultiply,        kLoopUndo,
                                   kLoopRedo, kLoopClear, kRecBeatSync, kLooperMode, kRecTapDirection, kAutoSave};
  constexpr unsigned kOfZones[] = {kPlay,       kPlay,      kZoneType,   kZoneBuffer,    kLockToRecTap, kDirection,
                                   kCoarseTune, kCrossFade, kLoopLength, kSampleStart,   kLoopEnd,      kBoundsMode,
                                   kScrub,      kScrubTime, kLoopMode,   kZoneMuteGroup, kModAmount1};
  beginLooper(1.5f);
  app->getDispatcher().getSettings().set("maxAutoSaveDirAudioSamplesMB", 0);
  post([&](MemoryManager* mm) {
    return PropertyCommand::newSetPropertyCmd(mm, ui(), sampler()->getEntityId(), kPropMajorMode, nullptr,
                                              whole(kLooperMajorMode)(mm));
  });
  setClock(GrooveClock::kRunState, 1);
  // Each 5000th frame is not a number, and none of it may get through to the output.
  source()->play([](unsigned, long frame) { return frame % 5000 ? sineAt(300, frame) : NAN; });
  // The default seed gives the same run each time, so the index printed on a failure leads back to
  // the same press.
  std::minstd_rand chance;
  const auto below = [&](unsigned n) { return unsigned(chance() % n); };
  const int presses = std::getenv("LOOPER_PRESSES") ? std::atoi(std::getenv("LOOPER_PRESSES")) : 4000;
  for (int i = 0; i < presses; ++i) {
    // The zone may be one past the last. Parameters are not set for it, but the commands below do
    // get it and have to cope.
    const unsigned buffer = below(sampler()->numBuffers()), zone = below(sampler()->numZones() + 1);
    if (const unsigned what = below(100); what < 30) {
      set(kButtons[below(std::size(kButtons))], buffer, int(below(3) > 0));
    } else if (what < 90 && zone < sampler()->numZones()) {
      const unsigned id = kOfZones[below(std::size(kOfZones))];
      const ParamMeta* meta = sampler()->getModuleMeta()->getParamMetaForParamId(id);
      // One of eleven even steps from the parameter's minimum to its maximum, both included.
      const float value = std::lerp(meta->getMinValueAsFloat(), meta->getMaxValueAsFloat(), float(below(11)) / 10);
      set(id, zone,
          id == kZoneBuffer         ? int(buffer)
          : meta->type == kIntParam ? int(std::round(value))
                                    : ParamValue(value));
    } else if (what >= 94) {
      // Above four zones or two buffers it deletes instead of adding, which keeps the session
      // small however long the test runs.
      const bool ofZones = below(4), crowded = ofZones ? sampler()->numZones() > 4 : sampler()->numBuffers() > 2;
      const Make item = whole(int(ofZones ? zone : buffer));
      if (below(2)) {
        command(ofZones ? kMoveZone : kMoveBuffer, item, whole(int(below(6))));
      } else if (crowded) {
        command(ofZones ? kDeleteZone : kDeleteBuffer, item);
      } else {
        command(ofZones ? kAddZone : kAddBuffer, stretch(0, 100, int(below(2))), whole(int(buffer)));
      }
    }
    if (!below(8)) inEngine([&] { stack()->queueSetPreset(0, below(2) * below(64)); });
    tap()->clear();
    // Between 8 and 512 frames, so presses also meet states that are still queued or fading.
    ASSERT_TRUE(std::isfinite(peakOf(listen(8 * (1 + below(64)))))) << i;
    for (unsigned b = 0; b < sampler()->numBuffers(); ++b) {
      const Looper* looper = sampler()->getBufferInfo(b)->looper;
      // A buffer without a looper counts as idle, which also keeps the multiply check below from
      // following a null pointer.
      const HeadState state = looper ? looper->head.state() : HeadState::Idle;
      ASSERT_EQ(get(kRecOn, b), state == HeadState::StartQueued || state == HeadState::Recording) << i;
      ASSERT_EQ(get(kOverdub, b), state == HeadState::Overdub) << i;
      ASSERT_EQ(get(kReplace, b), state == HeadState::Replace) << i;
      // After its release a multiply runs on to the end of the lap, so the state is still Multiply
      // while the button is already off.
      ASSERT_EQ(get(kMultiply, b), state == HeadState::Multiply && !looper->head.multiplyIsEnding()) << i;
    }
    forget();
  }
  close();
}

}  // namespace
}  // namespace quarlo_module
