// What is heard on the beat on which a preset or a sequence begins, at all tempos.
#include <gmock/gmock.h>

#include "model/library/module_library.h"
#include "model/modules/sequencers/mono_note.h"
#include "support/scratch_folder.h"
#include "support/sound_fixture.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;

// Plays a sequencer in passes of one block and collects its notes in a Listener. Note times and
// frames count control frames of 8 samples: at 48000 Hz there are 6000 in a second, and a block of
// 1024 samples has 128. Tests therefore take frames as the start before they run the clock and
// compare differences.
class OnTheBeat : public SoundFixture {
 protected:
  OnTheBeat() : SoundFixture(48000, 1024) {
    library.readLibrary(mm(), platform::Settings(folder.path() + "/settings"), false);
  }
  // Makes the module by its name in the library and puts a new Listener behind it. The member
  // listener then means the one of the sequencer added last. Type may be a common base such as
  // NoteSequencer when several kinds are tested in one loop.
  template <class Type>
  Type* addSequencer(const char* type) {
    auto* module = as<Type>(library.newModule(std::string("Qz05_") + type));
    put(module);
    listener = add<Listener>(~0u, false);
    cable(module, kNsMidiOutPortID, listener, Listener::kMidiIn);
    return module;
  }
  // On a Groove Clock of the stack. One that stands below it is heard a pass later.
  MonoNote* addNotesWithClock(bool below, unsigned output = GrooveClock::kGrooveOut) {
    // The order of adding decides which one stands above, so the clock is made either before or
    // after the sequencer.
    auto* ownClock = below ? nullptr : add<GrooveClock>();
    auto* notes = addSequencer<MonoNote>("MonoNote");
    if (below) ownClock = add<GrooveClock>();
    // The clock input is emptied before the cable is drawn, so that ownClock is its only source.
    notes->clearPortRefList(kSeqClockInPortID);
    notes->updateConnections(kSeqClockInPortID);
    cable(ownClock, output, notes, kSeqClockInPortID);
    return notes;
  }
  // Taking out index 1 again and again leaves the first and the last module. The member listener
  // is stale after this until addSequencer sets it anew.
  void removeAll() {
    while (stack->getNumModules() > 2) remove(1);
    listeners.clear();
  }

  // Declared before the library, so it is destroyed after it.
  ScratchFolder folder;
  ModuleLibrary library;
  Listener* listener = nullptr;
};

// Four notes a beat, and on each beat another preset: a fifth would be the old one's next.
TEST_F(OnTheBeat, APresetBeginsWithItsOwn) {
  numPresets = 2;
  auto* notes = addSequencer<MonoNote>("MonoNote");
  // With half a gate on all 16 steps, each of them sounds and ends before the next, which gives
  // the four notes a beat.
  for (unsigned step = 0; step < 16; ++step) notes->setFloatParamById(kNsGateLenID, step, 0.5f);
  notes->copyAllParamValuesToAllPresets(true);
  // Comes after the copying, which would make the pitches equal again. The pitch is what tells the
  // presets apart in the notes heard.
  for (const unsigned preset : {0, 1}) notes->setParamByIdForPreset(kNsBasePitchNoteID, 0, preset, int(preset));
  stack->setPresetSyncMode(kSyncBeat);
  // Step 0 stays in place, so the groove moves the notes between the beats but not the one on the
  // beat.
  for (const unsigned step : {1, 2, 3}) clock->setFloatParamById(GrooveClock::kTimingOffsets, step, 30);
  constexpr unsigned kBeats = 50;
  // One block more than there are full beats, so that the arrangement also changes its preset at
  // the last beat.
  for (unsigned beat = 0; beat <= kBeats; ++beat)
    stack->getPresetTimeline()->addPresetBlock(stack->getPresetDetail(beat % 2)->presetId, beat, beat + 1, false);
  const auto play = [&](float tempo, ArrangeMode mode) {
    clock->setFloatParamById(GrooveClock::kTempo, tempo);
    stack->setProperty(kGroupArrangeMode, 0, Integer::newInteger(mm(), mode), nullptr);
    clock->locate(0);
    run(true);
    pass();
    for (unsigned beat = 1; beat <= kBeats; ++beat) {
      // Chosen just after the previous beat, the preset waits for the next one. In the arrangement
      // the timeline does this instead.
      if (mode == kLive) stack->setNextPresetNum(beat % 2);
      passUntil(beat + 0.05);
    }
    // Counts the notes in a row that have the same pitch; a new pitch opens a new group.
    std::vector<int> perPreset{0};
    float last = -1;
    for (const auto& note : listener->take(kNoteOn)) {
      if (last >= 0 && note.data2 != last) perPreset.push_back(0);
      ++perPreset.back();
      last = note.data2;
    }
    // Playing ends at beat 50.05, when the preset of beat 50 has sent only its first note. This
    // unfinished group goes, and 50 groups of four remain.
    perPreset.pop_back();
    EXPECT_EQ(perPreset.size(), kBeats);
    EXPECT_THAT(perPreset, testing::Each(4));
    run(false);
    pass();
    // Notes that are still sent while stopping must not count in the next round.
    listener->take(kNoteOn);
    stack->setProperty(kGroupArrangeMode, 0, Integer::newInteger(mm(), kLive), nullptr);
    stack->setNextPresetNum(0);
  };
  // The beats fall at changing places within the blocks: at 120 BPM a beat is 24000 samples, or
  // 23.4 blocks of 1024. At 123.4 BPM it isn't even a whole number of samples.
  for (const float tempo : {60.f, 90.f, 100.f, 101.f, 120.f, 123.4f, 125.f, 128.f, 150.f, 160.f, 174.f, 300.f}) {
    for (const float amount : {0.f, 1.f}) {  // of all that moves the notes
      SCOPED_TRACE(std::to_string(tempo) + " BPM, moved by " + std::to_string(amount));
      clock->setFloatParamById(GrooveClock::kGrooveAmount, 100 * amount);
      // Humanizing belongs to a preset and is set in both, while the groove amount belongs to the
      // clock.
      for (const unsigned preset : {0, 1}) notes->setParamByIdForPreset(kNsHumanizeID, 0, preset, amount);
      play(tempo, kLive);
      play(tempo, kArrangement);
    }
  }
}

TEST_F(OnTheBeat, APresetThatIsChosenByHandBeginsWithItsFirstStep) {
  numPresets = 2;
  auto* notes = addSequencer<MonoNote>("MonoNote");
  // The value of a step is its index, so a note of 60 + n shows which step played.
  for (unsigned step = 0; step < 16; ++step) notes->setFloatParamById(kSeqStepValueID, step, float(step));
  notes->copyAllParamValuesToAllPresets(true);
  stack->setPresetSyncMode(kSyncBeat);
  stack->getPresetTimeline()->addPresetBlock(stack->getPresetDetail(0)->presetId, 0, 99, false);
  // Neither the timeline nor the playlist leaves the first preset within the test, so the change
  // can come only from setNextPresetNum.
  stack->getPresetDetail(0)->lengthInBeats = 99;
  for (const int mode : {kLive, kArrangement, kPlaylistMode}) {
    stack->setProperty(kGroupArrangeMode, 0, Integer::newInteger(mm(), mode), nullptr);
    clock->locate(0);
    run(true);
    passUntil(1.5);
    stack->setNextPresetNum(1);
    passUntil(1.9);
    // Drops what came before, so that just the notes around beat 2 are left. Steps last a quarter
    // of a beat, so their neighbours at 1.75 and 2.25 are outside. Had the old pattern gone on,
    // its step 8 would be heard here as 68.
    listener->take(kNoteOn);
    passUntil(2.1);
    const auto begun = listener->take(kNoteOn);
    ASSERT_EQ(begun.size(), 1u) << mode;
    EXPECT_EQ(begun[0].data2, 60) << mode;
    run(false);
    pass();
    stack->setNextPresetNum(0);
  }
}

TEST_F(OnTheBeat, TheOldOneKeepsItsGrooveUntilThen) {
  numPresets = 2;
  auto* notes = addSequencer<MonoNote>("MonoNote");
  notes->setAllIndexedParamsById(kNsGateLenID, 0.5f);
  notes->setAllIndexedParamsById(kNsGrooveID, 0.5f);
  notes->copyAllParamValuesToAllPresets(true);
  // As long as a bar, so that with both kinds of sync the change is due at beat 4.
  stack->getPresetDetail(0)->lengthInBeats = 4;
  for (const PresetSyncMode sync : {kSyncBar, kGroupPresetSyncPresetLen}) {
    stack->setPresetSyncMode(sync);
    std::vector<long> times[2];
    // The first round chooses the preset that plays already and gives the times to compare with.
    // The second has a real change waiting from beat 0.5 on, which must not move a note before it
    // takes place.
    for (const unsigned next : {0, 1}) {
      clock->locate(0);
      run(true);
      const long start = frames;
      passUntil(0.5);
      stack->setNextPresetNum(next);
      // Stops short of beat 4, so only notes of the old preset are compared.
      passUntil(3.6);
      for (const auto& note : listener->take(kNoteOn)) times[next].push_back(note.frame - start);
      run(false);
      pass();
      stack->setNextPresetNum(0);
      // Lets the first preset take hold while the clock stands, before the next round.
      pass();
      listener->take(kNoteOn);
    }
    EXPECT_EQ(times[0], times[1]) << sync;
  }
}

TEST_F(OnTheBeat, TheLastOneOfAPlaylistKeepsItsGroove) {
  auto* notes = addSequencer<MonoNote>("MonoNote");
  notes->setAllIndexedParamsById(kNsGateLenID, 0.5f);
  notes->setAllIndexedParamsById(kNsGrooveID, 0.5f);
  stack->getPresetDetail(0)->lengthInBeats = 2;
  std::vector<std::vector<long>> times;
  // The live round is the reference: there the length of the preset ends nothing.
  for (const int mode : {kLive, kPlaylistMode}) {
    stack->setProperty(kGroupArrangeMode, 0, Integer::newInteger(mm(), mode), nullptr);
    clock->locate(0);
    run(true);
    const long start = frames;
    // Goes past the ends of the preset's 2 beats, where a playlist would look for a successor.
    passUntil(5);
    times.emplace_back();
    for (const auto& note : listener->take(kNoteOn)) times.back().push_back(note.frame - start);
    run(false);
    pass();
  }
  EXPECT_EQ(times[0], times[1]);
}

TEST_F(OnTheBeat, APresetBeginsInTimeOnAClockOfItsOwn) {
  numPresets = 2;
  for (const bool below : {false, true}) {
    addNotesWithClock(below)->copyAllParamValuesToAllPresets(true);
    // With kSyncBeat the change comes on the beat, with kSyncAtOnce shortly before it. In both
    // cases the beat must be heard once, neither lost nor doubled.
    for (const PresetSyncMode sync : {kSyncBeat, kSyncAtOnce}) {
      stack->setPresetSyncMode(sync);
      clock->locate(0);
      run(true);
      for (int beat = 1; beat < 6; ++beat) {
        passUntil(beat - 0.1);
        stack->setNextPresetNum(beat % 2);
        // Starts the count 0.1 beats before the beat; the presets are alike, so only the number of
        // notes can show a mistake.
        listener->take(kNoteOn);
        passUntil(beat + 0.1);
        EXPECT_EQ(listener->take(kNoteOn).size(), 1u) << beat << (below ? ", below" : ", above");
      }
      run(false);
      pass();
    }
    removeAll();
  }
}

TEST_F(OnTheBeat, AStackThatIsSwitchedOnBeforeABarBeginsWithItOnAClockOfItsOwn) {
  // Four beats at 120 BPM are 2 seconds of 6000 control frames.
  constexpr long kBar = 12000;  // control frames at 120 BPM
  const auto switchOff = [&](bool off) {
    stack->setProperty(kGroupBypass, 0, Integer::newInteger(mm(), off), nullptr);
  };
  for (const bool below : {false, true}) {
    // The bar is at sample 96000, which is 200 blocks of 480 or 96 of 1000, but 93.75 of 1024.
    for (const unsigned block : {480, 1000, 1024}) {  // with the first two the bar begins a block
      blockSamples = block;
      addNotesWithClock(below);
      switchOff(true);
      clock->locate(0);
      const long start = frames;
      run(true);
      passUntil(3.9);
      switchOff(false);
      passUntil(4.1);
      // Nothing was taken earlier, so this also shows that the sequencer was silent while switched
      // off.
      const auto begun = listener->take(kNoteOn);
      ASSERT_EQ(begun.size(), 1u) << block << (below ? ", below" : ", above");
      // A clock below reaches the sequencer one block later: with 1024 samples the note is due at
      // 12000 + 128.
      EXPECT_NEAR(begun[0].frame - start, kBar + below * block / 8, 2) << block;
      run(false);
      pass();
      removeAll();
    }
  }
}

// As some hosts do: while the song stands, blocks are shorter.
TEST_F(OnTheBeat, APatternBeginsAnewInLongerBlocksOnAClockBelowIt) {
  auto* notes = addNotesWithClock(true);
  notes->setAllIndexedParamsById(kNsGateLenID, 0.5f);
  for (unsigned step = 0; step < 16; ++step) notes->setFloatParamById(kSeqStepValueID, step, float(step));
  run(true);
  // Stops in the middle of the pattern, at step 14 of its second round, so that going on from
  // there would be noticed.
  passUntil(7.5);
  run(false);
  pass();
  command(clock, kClockToStart);
  // One short block while the clock stands; the next ones have the full length again. A delay kept
  // from the short block would not fit them.
  pass(480);
  listener->take(kNoteOn);
  run(true);
  passUntil(0.4);
  const auto begun = listener->take(kNoteOn);
  ASSERT_EQ(begun.size(), 2u);
  // The second note is the second step, 60 + 1, so the first step was played once and not
  // repeated.
  EXPECT_EQ(begun[1].data2, 61);
}

TEST_F(OnTheBeat, APatternKeepsTimeOnAClockBelowItAlsoWhenBlocksVary) {
  // Half a second at 120 BPM is 3000 control frames, and the longest block of 1024 samples has
  // 128.
  constexpr unsigned kBeats = 16, kFramesInBeat = 3000, kLongest = 1024 / 8;
  for (const unsigned output : {GrooveClock::kGrooveOut, GrooveClock::kStandardOut}) {
    addNotesWithClock(true, output);
    const long start = frames;
    run(true);
    // One pass in a thousand is long, the first among them; the others have 64 samples, or 8
    // control frames. The delay by one pass therefore changes while the pattern plays.
    for (unsigned n = 0; frames - start < long(kBeats * kFramesInBeat); ++n) pass(n % 1000 ? 64 : 1024);
    const auto begun = listener->take(kNoteOn);
    ASSERT_GE(begun.size(), kBeats) << output;
    // The expected time lies in the middle of the allowed delay: 64 frames late, give or take 66.
    // A note may thus come up to one longest block late, but the delays must not add up over the
    // beats.
    for (unsigned beat = 0; beat < kBeats; ++beat)
      EXPECT_NEAR(begun[beat].frame - start, beat * kFramesInBeat + kLongest / 2, kLongest / 2 + 2) << output;
    run(false);
    pass();
    removeAll();
  }
}

TEST_F(OnTheBeat, ASequencerThatJoinsAtTheBarPlaysItWhole) {
  for (const char* type : {"MonoNote", "ChordSeq"}) {
    clock->locate(0);
    run(true);
    // The clock is already within a bar when the sequencer is added, so it waits for beat 4.
    passUntil(1.5);
    auto* notes = addSequencer<NoteSequencer>(type);
    notes->setFloatParamById(kNsGateLenID, 0, 0.5f);
    pass();
    // The new step length arrives after the sequencer has seen a pass. Its first gate must use it:
    // half of one beat is 1500 frames, where half of a quarter beat would be 375.
    notes->setIntParamById(kSeqClockDivModeID, music::kOneBeatDiv);  // while it stands
    passUntil(4.9);
    // Taking the note-ons empties what was heard, so a copy is put back before the note-offs are
    // taken.
    const auto all = listener->heard;
    const auto begun = listener->take(kNoteOn);
    listener->heard = all;
    const auto ended = listener->take(kNoteOff);
    ASSERT_TRUE(!begun.empty() && !ended.empty()) << type;
    constexpr long kHalfBeat = 1500;  // in control frames at 120 BPM
    EXPECT_NEAR(ended[0].frame - begun[0].frame, kHalfBeat, 2) << type;
    remove(listener);
    remove(notes);
    run(false);
    pass();
  }
}

}  // namespace
}  // namespace quarlo_module
