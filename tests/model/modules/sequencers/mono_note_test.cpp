/*
 * Plays a MonoNote sequencer against the fixture's clock and checks the MIDI events that reach a
 * Listener, or the parameters that are left afterwards. Tests of sound get a wired pair from
 * player(), set parameters, start the clock with run(true), move on with pass() or passUntil() and
 * then take the events of one type. Tests of editing need only sequencer() and read the parameters
 * back. Times given to passUntil() are in beats, while events carry control frames of 8 samples.
 */
#include "model/modules/sequencers/mono_note.h"

#include <gmock/gmock.h>

#include "support/sound_fixture.h"

namespace quarlo_module {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using namespace quarlo_event;

class Notes : public SoundFixture {
 protected:
  // Runs once before the first test, so the module's metadata exists by the time sequencer() makes
  // a module.
  static void SetUpTestSuite() {
    SoundFixture::SetUpTestSuite();
    MonoNote::createModuleMeta();
  }
  // As the library makes it: a short note on each beat.
  MonoNote* sequencer() {
    MonoNote* module = MonoNote::newModule(mm());
    // A beat has four steps, so these are the beats of a 16-step sequence, each sounding for half
    // a sixteenth.
    for (unsigned step : {0, 4, 8, 12}) module->setFloatParamById(kNsGateLenID, step, 0.5f);
    module->setIntParamById(kNsStepLengthModeID, kStepLengthByTable);
    module->setIntParamById(kSeqTriggerQuantizeID, 1);
    put(module);
    return module;
  }
  Listener* listener() {
    listeners.push_back(add<Listener>(~0u, false));
    return listeners.back();
  }
  struct Player {
    MonoNote* notes;
    Listener* heard;
  };
  // Each call makes a new sequencer with its own listener, so a test can hear two of them apart.
  Player player() {
    const Player player{sequencer(), listener()};
    wire(player.notes, kNsMidiOutPortID, player.heard, kMidiPort);
    return player;
  }
  static std::vector<int> pitchesOf(const std::vector<Listener::Heard>& events) {
    std::vector<int> pitches;
    for (const auto& event : events) pitches.push_back(int(event.data2));
    return pitches;
  }
};

// 120 BPM at 44.1 kHz: a beat is 2756.25 control frames, and half a sixteenth 344.5.
TEST_F(Notes, PlayInTime) {
  const auto [notes, heard] = player();
  run(true);
  passUntil(3.5);
  // The list is put back after the first take(), so that the second one searches the same events.
  auto all = heard->heard;
  const auto ons = heard->take(kNoteOn);
  heard->heard = all;
  const auto offs = heard->take(kNoteOff);
  ASSERT_EQ(ons.size(), 4u);
  ASSERT_EQ(offs.size(), 4u);
  // The off comes an eighth of a beat after the on: 2756.25 / 8 is about 345 frames.
  for (size_t i = 0; i < 4; ++i) {
    EXPECT_NEAR(double(ons[i].frame), double(i) * 2756.25, 1.5);
    EXPECT_NEAR(double(offs[i].frame - ons[i].frame), 345, 1.5);
    EXPECT_EQ(ons[i].data2, 60);
    EXPECT_EQ(ons[i].data3, 0.5f);
  }
}

// 441 samples aren't a whole number of 8-sample control frames, so remainders must carry over from
// block to block. The hundredth note is due after 49.5 seconds, or 4950 blocks; losing one sample
// in each would make it 0.11 seconds off, far beyond the tolerance.
TEST_F(Notes, StayInTimeWithOddBlocks) {
  const auto [notes, heard] = player();
  run(true);
  std::vector<double> seconds;
  for (double time = 0; seconds.size() < 100; time += 441 / 44100.0) {
    const long start = frames;
    pass(441);
    // The frame within the block is added to the block's own start time, so the count of frames
    // isn't trusted over the whole run.
    for (const auto& event : heard->take(kNoteOn)) seconds.push_back(time + double(event.frame - start) * 8 / 44100);
  }
  EXPECT_NEAR(seconds[99], 99 * 0.5, 0.001);
}

TEST_F(Notes, EveryWayToStopEndsTheNote) {
  const auto [notes, heard] = player();
  clock->setResetOnStop(true);
  // Stops by the transport, by a clock command and by the sequence's own run state. All three must
  // leave the same state behind, including a clock back at beat 0, from which the next round
  // starts.
  const std::function<void()> stops[] = {[&] { run(false); }, [&] { command(clock, kClockStop); },
                                         [&] { notes->setIntParamById(kSeqRunStateID, 0); }};
  for (const auto& stop : stops) {
    run(true);
    pass();
    EXPECT_EQ(heard->take(kNoteOn).size(), 1u);
    stop();
    // Long enough for a late note off, a second one or an unwanted new note to show up.
    for (int i = 0; i < 100; ++i) pass();
    auto all = heard->heard;
    EXPECT_EQ(heard->take(kNoteOff).size(), 1u);
    heard->heard = all;
    EXPECT_EQ(heard->take(kNoteOn).size(), 0u);
    EXPECT_EQ(clock->getCurrBeat(), 0);
    EXPECT_EQ(notes->getIntParamById(kSeqRunStateID), 0);
  }
}

TEST_F(Notes, PlayStartsTheTransportOrWaitsForTheBar) {
  const auto [first, heardFirst] = player();
  // With the clock at rest, starting the sequence starts the clock too.
  first->setIntParamById(kSeqRunStateID, 1);
  pass();
  EXPECT_TRUE(clock->isRunning());
  passUntil(1.5);
  EXPECT_FALSE(heardFirst->take(kNoteOn).empty());

  const auto [second, heardSecond] = player();
  second->setIntParamById(kSeqLoopModeID, 0);  // one that doesn't join by itself
  second->setIntParamById(kSeqRunStateID, 1);
  // The clock is already running at beat 1.5 when this one is started, so it has to keep silent
  // until the next bar at beat 4.
  passUntil(3.95);
  EXPECT_TRUE(heardSecond->take(kNoteOn).empty());
  passUntil(4.1);
  EXPECT_EQ(heardSecond->take(kNoteOn).size(), 1u);
  run(false);
  for (int i = 0; i < 3; ++i) pass();
  EXPECT_EQ(second->getIntParamById(kSeqRunStateID), 0);
  EXPECT_FALSE(clock->isRunning());
}

// Beat 0.3 is just past the start of step 1 at 0.25. With legato on, the new note begins before
// the old one ends; with mode 0 there is no second note on at all.
TEST_F(Notes, LegatoNotesOverlap) {
  const auto [notes, heard] = player();
  notes->setFloatParamById(kNsGateLenID, 0, 1);
  notes->setFloatParamById(kNsGateLenID, 1, 1);
  notes->setFloatParamById(kSeqStepValueID, 1, 7);
  run(true);
  passUntil(0.3);
  // Empties the listener's list as it reads, so each call returns just what came since the last
  // one.
  const auto types = [&] {
    std::vector<std::pair<unsigned, int>> events;
    for (const auto& event : std::exchange(heard->heard, {})) events.push_back({event.type, int(event.data2)});
    return events;
  };
  using Event = std::pair<unsigned, int>;
  EXPECT_THAT(types(), ElementsAre(Event{kNoteOn, 60}, Event{kNoteOn, 67}, Event{kNoteOff, 60}));
  notes->setIntParamById(kMnLegatoModeID, 0);
  // Rewinds both the sequence and the clock for the second round. The types() call then throws
  // away what the stop itself sent.
  run(false);
  pass();
  notes->resetSeq();
  clock->locate(0.0);
  types();
  run(true);
  passUntil(0.3);
  EXPECT_THAT(types(), ElementsAre(Event{kNoteOn, 60})) << "the gate stays open";
}

TEST_F(Notes, KeyOctaveAndOffsetMakeTheBaseNote) {
  const auto [notes, heard] = player();
  notes->setIntParamById(kNsBasePitchNoteID, 3);
  notes->setIntParamById(kNsSemitoneOffsetID, -2);
  // The base note starts at 60, and 60 + 3 - 2 = 61.
  EXPECT_EQ(notes->getIntParamById(kNsBaseNoteNumID), 61);
  run(true);
  pass();
  EXPECT_THAT(pitchesOf(heard->take(kNoteOn)), ElementsAre(61));
}

TEST_F(Notes, GlidesBendTheWheelToTheNextNote) {
  const auto [notes, heard] = player();
  notes->setIntParamById(kSeqClockDivModeID, 12);  // a beat a step
  // The gate stays just short of a full step, so the note sounds nearly up to the next one while
  // it is being bent.
  notes->setFloatParamById(kNsGateLenID, 0, 0.999f);
  notes->setFloatParamById(kSeqStepValueID, 1, 7);
  notes->setIntParamById(kMnPitchGlideModeID, MonoNote::kGlideAlways);
  pass();
  run(true);
  const long begin = frames;
  passUntil(0.05);
  passUntil(1.05);
  const auto bends = heard->take(kPitchWheel);
  // The glide takes about the second half of the beat, 250 ms. At one event every 30 ms that makes
  // about nine, plus the return to 0.
  ASSERT_GT(bends.size(), 8u);
  EXPECT_NEAR(double(bends[0].frame - begin), 0.5 * 2756, 200);
  // Control frames times 8 samples, divided by 44.1 samples per millisecond.
  EXPECT_NEAR(double(bends[1].frame - bends[0].frame) * 8 / 44.1, 30, 1);
  // The event before the closing 0 is nearly at the target: 7 semitones, where a full bend is 12.
  EXPECT_NEAR(bends[bends.size() - 2].data3, 7 / 12.0, 0.05);
  EXPECT_EQ(bends.back().data3, 0) << "the next note begins unbent";
}

TEST_F(Notes, NoSynthStaysBentWhateverEndsAGlide) {
  const auto [notes, heard] = player();
  notes->setIntParamById(kSeqClockDivModeID, 12);
  notes->setFloatParamById(kNsGateLenID, 0, 0.999f);
  notes->setFloatParamById(kSeqStepValueID, 1, 7);
  notes->setIntParamById(kMnPitchGlideModeID, MonoNote::kGlideAlways);
  // Remembers the last bend between calls, as a call may find no new event. Only channel 0 counts,
  // so after a change of channel the old one must still be unbent.
  auto isBent = [listener = heard, bend = 0.f]() mutable {
    for (const Listener::Heard& event : listener->take(kPitchWheel))
      if (event.channel == 0) bend = event.data3;
    return bend != 0;
  };
  // The returned function copies the module, id and value, since it is called after set() has
  // returned.
  const auto set = [&, module = notes](unsigned id, int value) { return [=] { module->setIntParamById(id, value); }; };
  // Each entry has a name, a way to end the glide and a way to undo it. Deletion must stay last,
  // because the module is gone afterwards.
  const std::tuple<const char*, std::function<void()>, std::function<void()>> deeds[] = {
      {"the clock stopped", [&] { run(false); }, [] {}},
      {"the sequence stopped", set(kSeqRunStateID, 0), set(kSeqRunStateID, 1)},
      {"bypassed", set(StandardModule::kBypass, 1), set(StandardModule::kBypass, 0)},
      {"on another channel", set(kMnMidiChannelID, 2), set(kMnMidiChannelID, 1)},
      {"deleted", [&, module = notes] { remove(module); }, [] {}}};
  for (const auto& [name, perform, undo] : deeds) {
    run(false), pass(), run(true);
    // Waits for the glide to begin; the limit keeps a missing glide from looping forever, and the
    // assertion below then reports it.
    for (int i = 0; i < 4000 && !isBent(); ++i) pass();
    ASSERT_TRUE(isBent()) << name;
    perform();
    pass(), pass();
    EXPECT_FALSE(isBent()) << name;
    undo();
  }
}

TEST_F(Notes, ControllersAreSentWhenTheyChange) {
  const auto [notes, heard] = player();
  notes->setIntParamById(kMnCcNumID, 0, 74);
  notes->setFloatParamById(kMnCc1ID, 1, 0.5f);
  run(true);
  // Covers steps 0 to 3, with the values 0, 0.5, 0 and 0. The last one repeats its predecessor and
  // sends nothing.
  passUntil(0.9);
  EXPECT_EQ(heard->take(kControlChange).size(), 3u) << "0, 0.5 and 0 again";
}

// Values are stored relative to the base note 60: 67 becomes 7, while 90 would be 30 and is held
// at 12. Each note moves the cursor on by one step.
TEST_F(Notes, StepsAreRecordedAtTheCursor) {
  const auto [notes, heard] = player();
  notes->setIntParamById(kSeqMidiInputModeID, kInputStepRec);
  for (float note : {67.f, 90.f}) {
    notes->addPerfCtlrEvent(MidiEvent::newNoteOnEvent(mm(), 0, note, 0.8f));
    pass();
  }
  EXPECT_EQ(notes->getFloatParamById(kSeqStepValueID, 0), 7);
  EXPECT_EQ(notes->getFloatParamById(kSeqStepValueID, 1), 12) << "the end of the range";
  EXPECT_EQ(notes->getFloatParamById(kNsVelocityID, 1), 0.8f);
  EXPECT_EQ(notes->getIntParamById(kSeqCursorID), 2);
}

TEST_F(Notes, WhatIsPlayedThroughIsHeardAtOnceOrNever) {
  const auto [notes, heard] = player();
  for (const bool running : {false, true}) {
    run(running);
    // An event that arrives while the input is off must not be kept and come out once it is
    // switched to thru. The second round of thru gives a delayed one time to appear.
    for (const int mode : {kInputOff, kInputThru, kInputThru}) {
      notes->setIntParamById(kSeqMidiInputModeID, mode);
      if (mode == kInputOff) notes->addPerfCtlrEvent(MidiEvent::newCcEvent(mm(), 0, 20, 0));
      pass();
    }
    notes->addPerfCtlrEvent(MidiEvent::newCcEvent(mm(), 0, 21, 0));
    pass();
    const auto played = heard->take(kControlChange);
    ASSERT_EQ(played.size(), 1u) << running;
    EXPECT_EQ(played[0].data2, 21);
  }
}

// One sequencer plays, the other writes down what it hears while it runs.
TEST_F(Notes, PlayingIsRecordedInTime) {
  MonoNote *player = sequencer(), *recorder = sequencer();
  // Silences the recorder's own notes, so that any gate found later comes from the recording.
  for (const unsigned step : {0, 4, 8, 12}) recorder->setFloatParamById(kNsGateLenID, step, 0);
  player->setFloatParamById(kSeqStepValueID, 4, 5);
  player->setFloatParamById(kSeqStepValueID, 8, 7);
  // Connects the player's output straight to the recorder's input; no listener is involved.
  player->addPortRefParam(kNsMidiOutPortID, recorder->getPort(kMidiPort, kInputPort, 0)->getPortRef());
  player->updateConnections(kNsMidiOutPortID);
  recorder->setIntParamById(kSeqRecModeID, kRealtimeRecording);
  recorder->setIntParamById(kSeqRecOnID, 1);
  run(true);
  // Past the last note at beat 3, but before the sequence comes round again at beat 4.
  passUntil(3.5);
  for (const auto& [step, interval] : {std::pair{0u, 0.f}, {4u, 5.f}, {8u, 7.f}, {12u, 0.f}}) {
    EXPECT_EQ(recorder->getFloatParamById(kSeqStepValueID, step), interval) << step;
    EXPECT_NEAR(recorder->getFloatParamById(kNsGateLenID, step), 0.5f, 0.15f) << step;
  }
  // A step next to a recorded one stays empty, so the note didn't spill over.
  EXPECT_EQ(recorder->getFloatParamById(kNsGateLenID, 5), 0);
}

TEST_F(Notes, EditsKeepTheZone) {
  MonoNote* notes = sequencer();
  // Steps run from 0 to 15, so 20 is outside and both ends stay where they are.
  notes->setIntParamById(kSeqStartStepID, 20);
  EXPECT_EQ(notes->getIntParamById(kSeqStartStepID), 0);
  notes->setIntParamById(kSeqEndStepID, 20);
  EXPECT_EQ(notes->getIntParamById(kSeqEndStepID), 15);
  notes->setIntParamById(kSeqStepSkipValueID, 0, 1);
  notes->setIntParamById(kSeqStepSkipValueID, 3, 1);
  EXPECT_EQ(notes->getIntParamById(kSeqStepSkipValueID, 0), 0) << "a sequence plays its ends";
  EXPECT_EQ(notes->getIntParamById(kSeqStepSkipValueID, 3), 1);
  notes->setIntParamById(kSeqStartStepID, 10);
  // The start at 10 no longer exists among 8 steps, so the zone becomes 0 to 7. Growing again
  // fills new steps with defaults, even step 12, which had a gate of 0.5 before.
  notes->setIntParamById(kSeqSizeID, 8);
  EXPECT_EQ(notes->getIntParamById(kSeqStartStepID), 0);
  EXPECT_EQ(notes->getIntParamById(kSeqEndStepID), 7);
  notes->setIntParamById(kSeqSizeID, 32);
  EXPECT_EQ(notes->currPreset()->getNumItems(kNsVelocityID), 32u);
  EXPECT_EQ(notes->getFloatParamById(kNsVelocityID, 31), 0.5f);
  EXPECT_EQ(notes->getFloatParamById(kNsGateLenID, 12), 0) << "what was cut off doesn't come back";
}

TEST_F(Notes, SelectedStepsMoveTogether) {
  MonoNote* notes = sequencer();
  for (unsigned step : {2, 5, 9}) notes->setIntParamById(kSeqStepSelectID, step, 1);
  // Set without an origin, so each step gets its own value and doesn't move the other selected
  // ones.
  for (unsigned step : {2, 5, 9}) notes->setFloatParamById(kNsGateLenID, step, 0.9f);
  // The selected steps move by the same difference, not to the same value: -0.9 here, then +0.2
  // from step 5.
  notes->setParamById(kNsGateLenID, 2, 0.f, {.origin = Origin::kHand});
  notes->setParamById(kNsGateLenID, 5, 0.2f, {.origin = Origin::kController});
  EXPECT_FLOAT_EQ(notes->getFloatParamById(kNsGateLenID, 2), 0.2f);
  EXPECT_FLOAT_EQ(notes->getFloatParamById(kNsGateLenID, 9), 0.2f) << "0.9, down to 0 with step 2, up with step 5";
  notes->setParamById(kNsGateLenID, 5, 0.8f, {.origin = Origin::kPlayed});
  EXPECT_FLOAT_EQ(notes->getFloatParamById(kNsGateLenID, 9), 0.2f) << "no hand did it";
  command(notes, kSeqNormalizeTiming);
  EXPECT_EQ(notes->getFloatParamById(kNsGateLenID, 9), 0.9f) << "a command for all steps moves none twice";
}

TEST_F(Notes, PatternsRotateAndDouble) {
  MonoNote* notes = sequencer();
  for (unsigned step = 0; step < 4; ++step) notes->setFloatParamById(kSeqStepValueID, step, float(step));
  notes->setFloatParamById(kMnPitchGlideID, 0, 0.9f);
  // The zone ends at step 3, so the value leaving step 0 on a shift to the left comes back in at
  // step 3, not at step 15.
  notes->setIntParamById(kSeqEndStepID, 3);
  command(notes, kSeqShiftLeft);
  pass();
  pass();
  const auto values = [&](unsigned count) {
    std::vector<float> all;
    for (unsigned step = 0; step < count; ++step) all.push_back(notes->getFloatParamById(kSeqStepValueID, step));
    return all;
  };
  EXPECT_THAT(values(4), ElementsAre(1, 2, 3, 0));
  EXPECT_EQ(notes->getFloatParamById(kMnPitchGlideID, 3), 0.9f) << "all lanes move";
  // Copies steps 0 to 3 to steps 4 to 7 and moves the end of the zone along.
  notes->setIntParamById(kSeqDoubleSeqID, 1);
  EXPECT_THAT(values(8), ElementsAre(1, 2, 3, 0, 1, 2, 3, 0));
  EXPECT_EQ(notes->getIntParamById(kSeqEndStepID), 7);
}

TEST_F(Notes, EvolveOncePerPress) {
  MonoNote* notes = sequencer();
  for (unsigned step = 0; step < 16; ++step) notes->setFloatParamById(kSeqStepValueID, step, float(step));
  // Counts the steps whose value differs from their own number, which is what each was set to.
  const auto changes = [&] {
    int changed = 0;
    for (unsigned step = 0; step < 16; ++step)
      changed += notes->getFloatParamById(kSeqStepValueID, step) != float(step);
    return changed;
  };
  // A fixed seed makes the random changes the same on each run.
  notes->getRandomNumberGenerator()->setSeed(1);
  notes->setIntParamById(kNsEvolveXID, 8);
  const int after = changes();
  EXPECT_GT(after, 0);
  // Going down from 8 to 7 must not evolve the sequence a second time.
  notes->setIntParamById(kNsEvolveXID, 7);
  EXPECT_EQ(changes(), after);
}

}  // namespace
}  // namespace quarlo_module
