// Stacks in a project that plays, on the real engine with the real clock.
#include <gmock/gmock.h>

#include "model/rack/document/rta_event_track.h"
#include "model/rack/document/track_edit_events.h"
#include "model/runtime/events/preset.h"
#include "model/runtime/primitive/boxes.h"
#include "support/sound_fixture.h"

namespace quarlo_model {
namespace {

using quarlo_module::GrooveClock;
using quarlo_module::TestTone;

// Gives each test a stack with three presets: the one it starts with and two snapshots. Time moves
// on by passes, so a change made between two passes is looked for after the next one.
class PlayingStack : public SoundFixture {
 protected:
  PlayingStack() : SoundFixture(48000) {
    for (int i = 0; i < 2; ++i) stack->snapshotPreset();
  }
  void set(Entity* entity, unsigned id, int value) {
    entity->setProperty(id, 0, Integer::newInteger(mm(), value), nullptr);
  }
  // Takes a preset by its number but stores its presetId. The returned clip number is what moving
  // and removing ask for.
  static int addClip(Group* group, unsigned preset, double start, double end) {  // as the tracks do: without a chase
    return group->getPresetTimeline()->addPresetBlock(group->getPresetDetail(preset)->presetId, start, end, false);
  }
  bool muted() const { return stack->getGroupOutModule()->getTimelineMute(); }
  unsigned playing() const { return stack->getCurrPresetNum(); }
  void passes(int count) {
    while (count--) pass();
  }
  // What the windows hear of from now on.
  void listenTo(Entity* subject, unsigned type) {
    domain->subscribeToEvent(studio.window.getEntityId(), subject->getEntityId(), type);
  }
  // Settles first so that what is still under way arrives. The count covers all that the window
  // has received so far, not just what came since the last call.
  long heard(unsigned type) {
    settle();
    return std::ranges::count(studio.window.received, type);
  }
};

// The arrangement -----------------------------------------------------------------------------------------------------

TEST_F(PlayingStack, AClipAddedAtThePlayPositionPlays) {
  set(stack, kGroupEnableTrack, 1);
  clock->locate(0.0);
  pass();
  ASSERT_TRUE(muted());
  // Added after the locate to 0, so it must be found without another one.
  const int clip = addClip(stack, 1, 0, 4);
  run(true);
  pass();
  EXPECT_FALSE(muted());
  EXPECT_EQ(playing(), 1u);

  passUntil(1);
  stack->getPresetTimeline()->removeTimelineEvent(clip, false);
  pass();
  EXPECT_TRUE(muted()) << "a clip that is deleted while it plays ends";
}

TEST_F(PlayingStack, AClipThatGrowsIsNotBegunAgain) {
  // Counts the commands of the timeline in place of the stack.
  struct Target : Class<Target, Entity> {
    void handleEvent(Event*) override { ++commands; }
    int commands = 0;
  };
  set(stack, kGroupEnableTrack, 1);
  const int clip = addClip(stack, 1, 0, 4);
  run(true);
  passUntil(1);
  const Ref<Target> target = Target::make(mm());
  stack->getPresetTimeline()->setTargetEntity(target);
  // Both ends move while the clip plays: 0 to 4 becomes -1 to 8. Going past beat 4 shows that
  // neither the new start nor the old end sends a command.
  stack->getPresetTimeline()->moveTimelineEvent(clip, -1, 8, false);
  addClip(stack, 2, 12, 16);
  passUntil(5);
  stack->getPresetTimeline()->setTargetEntity(stack);
  EXPECT_EQ(target->commands, 0);
}

TEST_F(PlayingStack, ATrackThatComesBackInAGapIsSilent) {
  addClip(stack, 1, 0, 2);
  addClip(stack, 2, 8, 12);
  const struct {
    Entity* entity;
    unsigned property;
    // The value that lets the track play, which for bypass is 0.
    int on;
  } kSwitches[] = {{stack, kGroupEnableTrack, 1}, {session, kSessionArrangementEnabled, 1}, {stack, kGroupBypass, 0}};
  for (const auto& [entity, property, on] : kSwitches) {
    SCOPED_TRACE(property);
    set(entity, property, !on);
    clock->locate(0.0);
    // Neither clip uses preset 0, so it shows later whether one was taken up. Beat 4 lies in the
    // gap from 2 to 8, where the clip that has ended must not be fetched back.
    stack->setIntProperty(kGroupCurrPreset, 0);
    run(true);
    passUntil(4);
    set(entity, property, on);
    pass();
    EXPECT_TRUE(muted());
    EXPECT_EQ(playing(), 0u);
    passUntil(8.01);
    EXPECT_FALSE(muted());
    EXPECT_EQ(playing(), 2u);
  }
}

TEST_F(PlayingStack, ATrackIsNotSilencedWhileTheArrangementIsOff) {
  set(session, kSessionArrangementEnabled, 0);
  set(stack, kGroupArrangeMode, kArrangement);
  run(true);
  // The timeline is empty, so the track is muted as soon as the arrangement counts, but not
  // before.
  passes(3);
  EXPECT_FALSE(muted());
  set(session, kSessionArrangementEnabled, 1);
  pass();
  EXPECT_TRUE(muted());
}

TEST_F(PlayingStack, ATempoTrackKeepsItsPlaceOnALocateBackwards) {
  // Group 0 is the clock's own stack. The second round needs no restart: the locate of the first
  // leaves the clock near beat 1, and both modes change at 4.
  Group* tempo = session->getGroup(0);
  tempo->snapshotPreset();
  addClip(tempo, 0, 0, 4);
  addClip(tempo, 1, 4, 16);
  run(true);
  for (const int mode : {kArrangement, kPlaylistMode}) {
    SCOPED_TRACE(mode);
    set(tempo, kGroupArrangeMode, mode);
    passUntil(4.001);
    EXPECT_EQ(tempo->getCurrPresetNum(), 1u) << "in the pass of its beat";
    passUntil(6);
    clock->locate(1.0);
    passes(2);
    EXPECT_EQ(tempo->getCurrPresetNum(), 0u);
  }
}

TEST_F(PlayingStack, ATempoTrackDoesNotRunPastTheEndOfALoop) {
  Group* tempo = session->getGroup(0);
  tempo->snapshotPreset();
  addClip(tempo, 0, 0, 4);
  addClip(tempo, 1, 4, 16);
  set(tempo, kGroupArrangeMode, kArrangement);
  set(clock, GrooveClock::kTransLoopMode, 1);
  set(clock, GrooveClock::kTransLoopEnd, 2);
  run(true);
  // The clip at 4 lies behind the loop's end at 2, so its preset must not show up in the pass that
  // turns back either.
  for (int i = 0; i < 500; ++i, pass()) ASSERT_EQ(tempo->getCurrPresetNum(), 0u);
}

// Presets -------------------------------------------------------------------------------------------------------------

// At 120 BPM every second bar begins with a block, and the others inside one.
TEST_F(PlayingStack, WithoutASequencerEachPresetPlaysItsLength) {
  stack->setPresetSyncMode(kGroupPresetSyncPresetLen);
  run(true);
  for (unsigned bar = 1; bar <= 5; ++bar) {
    const unsigned before = playing();
    // Bar 1 chooses at 0.5 and looks at 3.9 and 4.1, so the change has to fall on the preset's end
    // at 4 within a tenth of a beat.
    passUntil(4 * bar - 3.5);
    stack->setNextPresetNum(bar % 3);
    passUntil(4 * bar - 0.1);
    EXPECT_EQ(playing(), before) << bar;
    passUntil(4 * bar + 0.1);
    EXPECT_EQ(playing(), bar % 3) << bar;
  }
}

TEST_F(PlayingStack, SoDoThoseOfTheClocksOwnStack) {
  Group* own = session->getGroup(0);
  own->snapshotPreset();
  own->setPresetSyncMode(kGroupPresetSyncPresetLen);
  run(true);
  for (unsigned bar = 1; bar <= 5; ++bar) {
    const unsigned before = own->getCurrPresetNum();
    passUntil(4 * bar - 3.5);
    own->setNextPresetNum(1 - before);
    passUntil(4 * bar - 0.1);
    EXPECT_EQ(own->getCurrPresetNum(), before) << bar;
    passUntil(4 * bar + 0.1);
    EXPECT_EQ(own->getCurrPresetNum(), 1 - before) << bar;
  }
}

TEST_F(PlayingStack, AChosenPresetComesAtTheLatestWhenTheSongIsReset) {
  clock->setResetOnStop(true);
  for (const int mode : {kSyncBar, kGroupPresetSyncPresetLen}) {
    stack->setPresetSyncMode(mode);
    run(true);
    pass();
    const unsigned next = playing() + 1;
    stack->setNextPresetNum(next);
    // The bar and the preset have hardly begun, so the choice still waits. The stop, which resets
    // the song, then brings it at once instead of losing it.
    pass();
    EXPECT_EQ(playing(), next - 1);
    run(false);
    pass();
    EXPECT_EQ(playing(), next);
  }
}

TEST_F(PlayingStack, ATakeOfAutomationOutlivesTheChangeOfPresetThatComesWithItsStop) {
  clock->setResetOnStop(true);
  StandardModule* mixer = stack->getGroupOutModule();
  for (const int mode : {kSyncBar, kGroupPresetSyncPresetLen}) {
    SCOPED_TRACE(mode);
    stack->setPresetSyncMode(mode);
    run(true);
    clock->setIntParamById(GrooveClock::kRtaRecord, 1);
    pass();
    mixer->handleMidiCcAssign(GroupOut::kPan, 0, 1);
    stack->setNextPresetNum(playing() + 1);
    // The stop and the change of preset meet in the next pass. The take belongs to the preset that
    // played until then, now playing() - 1, and must have gone over to playing there.
    run(false);
    pass();
    const RtaEventTrack* take = mixer->getPreset(playing() - 1)->getRtaTrack(GroupOut::kPan, 0);
    ASSERT_TRUE(take);
    EXPECT_EQ(take->getState(), RtaEventTrack::kPlaying);
  }
}

TEST_F(PlayingStack, AChosenPresetOutlivesTheDeletionOfAnother) {
  run(true);
  passUntil(1);
  // Deleting preset 1 moves the chosen one from 2 to 1, so it is known by its object and not by
  // its number.
  const PresetDetail* chosen = stack->getPresetDetail(2);
  stack->setNextPresetNum(2);
  ASSERT_TRUE(stack->deletePreset(1));
  passUntil(4.1);
  EXPECT_EQ(stack->getPresetDetail(playing()), chosen);
}

TEST_F(PlayingStack, APlaylistBeginsWithItsFirstPresetWhateverWasChosenMeanwhile) {
  for (size_t n = 0; n < 3; ++n) stack->getPresetDetail(n)->lengthInBeats = 2;
  set(stack, kGroupArrangeMode, kPlaylistMode);
  for (const unsigned preset : {0, 1}) {  // later on, what was chosen in a pause plays until the next entry
    passUntil(2.5 * preset);
    run(false);
    pass();
    // At 0 the choice of 1 gives way to entry 0. At 2.5 entry 1 plays, and the chosen 2 is heard
    // when the transport runs again.
    stack->setNextPresetNum(preset + 1);
    run(true);
    pass();
    EXPECT_EQ(playing(), preset ? 2u : 0u);
  }
}

TEST_F(PlayingStack, TheWishToLeaveALoopOutlivesALocate) {
  set(stack, kGroupArrangeMode, kPlaylistMode);
  stack->setPlaylistExitLoop(true);
  // The locate moves the playlist without a loop being left, so the wish must still stand.
  command(clock, kClockToStart);
  EXPECT_TRUE(stack->getPlaylistExitLoop());
}

TEST_F(PlayingStack, OnlyMovesThatWereMadeAreConfirmed) {
  const entityId window = studio.window.getEntityId();
  const entityId tone = add<TestTone>()->getEntityId();
  const auto moveModule = [&](int to) {
    auto* move = ModelEditCommand::newMoveModuleCmd(mm(), window, stack->getEntityId(), tone, 0);
    move->setIndex(1);
    move->setIndex2(to);
    domain->sendCommand(move);
  };
  // Place 9 lies behind the end and must be refused without a confirmation, while 2 is a real
  // place. As the counts add up, exactly one is right after the second round.
  for (const int to : {9, 2}) {
    domain->sendCommand(ModelEditCommand::newMovePresetCmd(mm(), window, stack->getEntityId(), 0, to, 0));
    moveModule(to);
    EXPECT_EQ(heard(kMovePreset), to == 2);
    EXPECT_EQ(heard(kMoveModule), to == 2);
  }
  listenTo(session, kMoveGroup);
  // Place 0 belongs to the clock's own stack, so the move there is refused. The command names no
  // sender, and the window hears of the other move by its subscription.
  for (const int to : {0, 2}) {
    domain->sendCommand(ModelEditCommand::newMoveGroupCmd(mm(), {}, session->getEntityId(), 1, to, 0));
    EXPECT_EQ(heard(kMoveGroup), to == 2);
  }
  domain->subscribeToPropertyChange(window, stack->getEntityId(), kGroupPresetDetail);
  // The key 9 names no place among the presets, so the window must not be told of a change.
  stack->setProperty(kGroupPresetDetail, 0, stack->getPresetDetail(0), Integer::newInteger(mm(), 9));
  settle();
  EXPECT_THAT(studio.window.properties, testing::Not(testing::Contains(kGroupPresetDetail)));
}

// Recording -----------------------------------------------------------------------------------------------------------

TEST_F(PlayingStack, ArmingOneKindLeavesTheOthersTakeAlone) {
  domain->setLogLevel(quarlo_base::kLogPanic);  // nobody writes the takes here
  session->setPathName(String::newFromCString(mm(), "/nowhere/Song.kmp"));
  stack->name = String::newFromCString(mm(), "A stack with a long name (lead)");
  const auto recorder = [&](PortType type) {
    return stack->getGroupOutModule()->getPort(type, kOutputPort, 0)->getRecorder();
  };
  run(true);
  pass();
  RealtimeFaults arming;
  {
    const RealtimeScope realtime(arming);
    set(stack, kGroupMidiRecEnable, 1);  // begins at once, without "Record"
  }
  EXPECT_EQ(arming.total(), 0);
  // Held by a reference so that the comparison below means something: the address of a freed
  // recorder could be given to a new one.
  const Ref<PortRecorder> midi = recorder(kMidiPort);
  EXPECT_EQ(midi->getRecName()->view(), "A stack with a long name _lead_-1");
  set(stack, kGroupAudioRecEnable, 1);
  EXPECT_TRUE(recorder(kMidiPort) == midi && midi->isRecording());

  clock->setIntParamById(GrooveClock::kRecord, 1);
  pass();
  const Ref<PortRecorder> audio = recorder(kAudioPort);
  // Switching MIDI off and on and arming audio once more must leave the running audio take in the
  // same recorder.
  for (const int armed : {0, 1}) set(stack, kGroupMidiRecEnable, armed);
  set(stack, kGroupAudioRecEnable, 1);
  EXPECT_TRUE(recorder(kAudioPort) == audio && audio->isRecording());
}

TEST_F(PlayingStack, AllNotesOfAClipsFirstChordLieAtItsStart) {
  run(true);
  passUntil(17.3);
  MediaBuffer* midi = MediaBuffer::newBuffer(mm(), kMidiPort, sizeof(void*), context->controlBufferLength);
  // Both notes of the chord share frame 5. Event 1 is the second of them and must lie at 0 as
  // well, although the clip is begun at an odd position.
  for (const float note : {60.f, 64.f}) addMidiEvent(midi->midi()[5], MidiEvent::newNoteOnEvent(mm(), 0, note, 1));
  MidiClip* clip = MidiClip::newMidiClip(mm(), 8);
  clip->copyFrom(*midi, 0, 8, *context);
  double beat = -1;
  ASSERT_TRUE(clip->read(1, beat));
  EXPECT_EQ(beat, 0);
}

// The mix -------------------------------------------------------------------------------------------------------------

TEST_F(PlayingStack, OneThatJoinsDuringASoloIsNotHeard) {
  stack->getGroupOutModule()->setIntParamById(GroupOut::kSolo, 1);
  Group* other = Group::newGroup(mm(), String::newFromCString(mm(), "Other"));
  other->addModule(GroupIn::newModule(mm()));
  describe<TestTone>();
  other->addModule(TestTone::newModule(mm()));
  other->addModule(GroupOut::newModule(mm()));
  other->preProdSetup(context);
  auto* join = ModelEditCommand::newAddEntityCmd(mm(), other, studio.window.getEntityId(), domain->getEntityId(),
                                                 session->getEntityId(), 0);
  join->setIndex(-1);
  domain->sendCommand(join);
  settle();
  passes(4);
  // The soloed stack has no tone, and the new one must not be heard. The 0.5 after the solo shows
  // that it was there and silent because of it.
  EXPECT_EQ(output[0].back(), 0);
  stack->getGroupOutModule()->setIntParamById(GroupOut::kSolo, 0);
  passes(4);
  EXPECT_NEAR(output[0].back(), 0.5f, 1e-3);
}

TEST_F(PlayingStack, MutesAreSilentToTheLastBit) {
  add<TestTone>();
  const auto chooseOutput = [&](int level) {
    const PortRef ref{kAudioPort, kInputPort, 0, int16_t(level)};
    domain->setProperty(kMainOut, 0, quarlo_base::PortRefObject::newPortRefObject(mm(), ref), nullptr);
  };
  const std::function<void(bool)> mutes[] = {
      [&](bool on) { stack->getGroupOutModule()->setIntParamById(GroupOut::kMute, on); },
      [&](bool on) { set(domain.get(), kMainMute, on); }, [&](bool on) { chooseOutput(on ? 0 : kEnginePatchbay); }};
  for (const auto& mute : mutes) {
    passes(4);
    EXPECT_NEAR(output[0].back(), 0.5f, 1e-3);
    mute(true);
    passes(4);
    // Every sample must be exactly 0. The tone is judged by the last sample after four passes, so
    // a fade at its start would not matter.
    EXPECT_THAT(output[0], testing::Each(0.f));
    mute(false);
  }
}

// Without a project ---------------------------------------------------------------------------------------------------

TEST_F(PlayingStack, AStackAloneHasAGrooveOfItsOwn) {
  EXPECT_FALSE(stack->getGrooveMapper());
  const Ref<Group> alone = Group::newGroup(mm(), nullptr);
  alone->setGrooveAmount(50);
  alone->initProductionData();
  GrooveMapper* groove = alone->getGrooveMapper();
  ASSERT_TRUE(groove);
  int step = 0;
  // 0.875 lies in step 3 of quarter beats. At an amount of 50 the result is 0.0625 earlier; at 100
  // the 0.375 below moves by twice that, 0.125, to 0.25.
  EXPECT_DOUBLE_EQ(groove->grooveBeatForStdBeat(0.875, &step), 0.8125);
  EXPECT_EQ(step, 3);
  alone->setFloatProperty(kGroupGrooveAmount, 100);
  // The new offset has no effect until recalcGrooveSteps, so the first result below still has the
  // old one.
  groove->setTimingOffset(1, 0);
  EXPECT_DOUBLE_EQ(groove->grooveBeatForStdBeat(0.375), 0.25);
  groove->recalcGrooveSteps();
  EXPECT_DOUBLE_EQ(groove->grooveBeatForStdBeat(0.375), 0.375);
  alone->removeFromDomain();
}

}  // namespace
}  // namespace quarlo_model
