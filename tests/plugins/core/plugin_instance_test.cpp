// An instance between its host, its editor and the MIDI devices, on the threads that it has in a host.
#include <gmock/gmock.h>

#include "hosts/edited_instance.h"
#include "model/modules/clock/groove_clock.h"
#include "model/modules/samplers/live/multi_sampler.h"
#include "model/modules/sequencers/mono_note.h"
#include "model/rack/stack_io/kau_group_out.h"
#include "model/runtime/events/property.h"
#include "platform/files.h"

namespace quarlo_plugin {
namespace {

using namespace quarlo_event;
using namespace quarlo_model;
using quarlo_module::kNsBasePitchNoteID;
using testing::ElementsAre;
using testing::IsEmpty;

// Members are made in this order and go in reverse: the dispatcher with the test's own MIDI system
// exists before the plugin, and outlasts it.
class PluginInstanceTest : public testing::Test {
 protected:
  void load(EditedInstance& plugin, unsigned content) {
    ASSERT_TRUE(plugin.instance->setState(stateOfStackWith(content)));
    settle(plugin);
  }
  // Whatever was on its way has arrived, and was answered.
  static void settle(EditedInstance& plugin) {
    // The engine is asked only after a block has been rendered, since the test is also the host,
    // and no blocks come but those it renders.
    ASSERT_TRUE(within(20, [&] { return plugin.render(8), plugin.instance->getEngine().hasExpectedState(); }));
    for (int round = 0; round < 3; ++round) plugin.instance->getState(0), plugin.render(8);
  }
  static long timesTold(const EditedInstance& plugin, unsigned type) { return std::ranges::count(plugin.told, type); }
  static void setProperty(EditedInstance& plugin, entityId target, unsigned id, int value) {
    plugin.send([&](MemoryManager* mm, entityId from) {
      return PropertyCommand::newSetPropertyCmd(mm, from, target, id, nullptr, Integer::newInteger(mm, value));
    });
  }

  PluginLog log;
  // The dispatcher takes ownership through the unique_ptr below. The bare pointer stays here so
  // that tests can read what each device was sent.
  platform::LocalMidi* midi = new platform::LocalMidi;
  // The order counts: ANoteEndsOnTheDeviceWhereItBegan picks the devices by offset, 0 for the
  // synth and 1 for the drums.
  const uint32_t synth = midi->addDestination("A synth"), drums = midi->addDestination("Drums");
  const std::shared_ptr<PluginDispatcher> hub = PluginDispatcher::get(kVstProduct, [this] {
    platform::Settings().set("EnableExtras", true);
    return Surroundings{{}, std::unique_ptr<platform::MidiSystem>(midi), {}};
  });
  EditedInstance plugin;
};

TEST_F(PluginInstanceTest, AnEditorThatOpensWhileAStateArrivesSeesOneStack) {
  const std::vector<uint8_t> state = stateOfStackWith(kSequence);
  plugin.open();
  plugin.waitToBeTold(kKalAuGetModel);  // there is none
  plugin.instance->setState(state);
  // The editor asks for an empty stack while the host's state is on its way. The state has to win,
  // and the editor may hear of one group only.
  plugin.askForEmptyStack();
  settle(plugin);
  EXPECT_EQ(timesTold(plugin, kGroupAdded), 1);
  EXPECT_EQ(plugin.instance->getStack().getName(), "Lead");

  plugin.close();
  plugin.instance->setState(state);
  plugin.open();
  plugin.close();
  // Forgets what the earlier openings brought, so the counts below hold for the last opening
  // alone: one group with its three modules, and the state of its view once.
  plugin.told.clear();
  plugin.open();
  settle(plugin);
  EXPECT_EQ(timesTold(plugin, kGroupAdded), 1);
  EXPECT_EQ(timesTold(plugin, kModuleAdded), 3);
  EXPECT_EQ(timesTold(plugin, kStackUiState), 1);
}

TEST_F(PluginInstanceTest, ASlowDiskDoesNotLeaveTheHostAnOlderState) {
  load(plugin, kSequence);
  const std::vector<uint8_t> older = plugin.instance->getState(0);
  // Makes the stack differ from the state saved before, so an answer from an old copy would be
  // noticed.
  plugin.edit([](Group& stack) { stack.setGrooveAmount(100); });
  std::atomic<bool> writing{false};
  const std::jthread disk([&] {
    // Holds up the dispatcher for the whole sleep, as a slow write would.
    hub->getDispatcher().callBetweenPasses([&] {
      writing = true;
      std::this_thread::sleep_for(std::chrono::seconds(11));
    });
  });
  // The save has to fall into the standstill, so it waits until the sleep has begun.
  ASSERT_TRUE(within(20, [&] { return writing.load(); }));
  const std::vector<uint8_t> saved = plugin.instance->getState(0);
  EXPECT_NE(saved, older);
  EXPECT_EQ(saved, plugin.instance->getState(0));
}

TEST_F(PluginInstanceTest, ABadStateIsToldToItsOwnEditor) {
  EditedInstance other;
  // The states that the plugin writes begin with 2bpk; this one has another first character and
  // nothing after the mark.
  constexpr uint8_t kBad[] = {'1', 'b', 'p', 'k'};
  EXPECT_FALSE(other.instance->setState(kBad));
  EXPECT_EQ(other.instance->getFlags(), 0u);  // its editor may make a stack
  // Does nothing itself, but returns only when the dispatcher has come round, so the message about
  // the state has been handed out by then.
  hub->getDispatcher().callBetweenPasses([] {});
  // The message belongs to the other instance. This editor must not get it, and the other one gets
  // it on opening, though the error came before.
  EXPECT_THAT(plugin.open(), IsEmpty());
  const std::vector<UserMessage> untold = other.open();
  ASSERT_EQ(untold.size(), 1u);
  EXPECT_EQ(untold[0].level, quarlo_base::kLogUserError);
  EXPECT_THAT(untold[0].text, testing::HasSubstr("Error code: 2003"));
}

TEST_F(PluginInstanceTest, ABlockThatFindsTheEngineBusyIsSilentAndItsMidiWaits) {
  load(plugin, kTone | kThrough);
  plugin.play();
  plugin.run(1024);
  // There has to be sound first, or the silence below would prove nothing.
  ASSERT_NE(plugin.out[0][255], 0);
  plugin.instance->queueMidi({200, {0x90, 1, 1}});
  {
    const std::lock_guard busy(plugin.instance->getEngine().getMutex());
    // Renders on another thread, because this one holds the mutex. The temporary thread is joined
    // at the end of the statement, so the block is over before the lock is released; a block that
    // waited for the engine without limit would hang here.
    std::jthread([&] { plugin.render(256); });
  }
  EXPECT_THAT(plugin.out[0], testing::Each(0));
  plugin.instance->queueMidi({16, {0x80, 1, 1}});
  plugin.render(256);
  // The note on was meant for frame 200 of the silent block, which began at 1024. It comes at the
  // start of the next block, 1280, and not at its old offset there. The note off keeps its 16 and
  // follows at 1296, so the two stay in order.
  EXPECT_THAT(plugin.played, ElementsAre(PlayedMidi{1280, {0x90, 1, 1}}, PlayedMidi{1296, {0x80, 1, 1}}));
}

TEST_F(PluginInstanceTest, TheFirstBlockAfterAStandstillWaitsForTheEngine) {
  load(plugin, kSequence);
  AuEngine& engine = plugin.instance->getEngine();
  // The wait for the engine is granted only after a standstill, so the engine has to have noticed
  // that no blocks come.
  ASSERT_TRUE(within(20, [&] { return engine.hostStands(); }));
  plugin.play();
  std::unique_lock busy(engine.getMutex());
  // Beyond this time the block may rightly have given up, and the test could not tell that from a
  // fault.
  const auto tooLate = std::chrono::steady_clock::now() + std::chrono::milliseconds(40);
  std::jthread host([&] { plugin.render(256); });
  // Gives the other thread time to run into the held mutex.
  std::this_thread::sleep_for(std::chrono::milliseconds(2));
  busy.unlock();
  if (std::chrono::steady_clock::now() > tooLate) GTEST_SKIP() << "the machine stalled for longer than a block waits";
  host.join();
  // The note of the first beat has begun, so the block waited and was not left silent.
  EXPECT_EQ(notesLeftOn(plugin.played), 1);
}

TEST_F(PluginInstanceTest, AFloodOfMidiLosesNoEndOfANote) {
  load(plugin, kThrough);
  plugin.instance->queueMidi({0, {0x90, 60, 100}});
  // The controllers lie at frames 0 to 249, between the start of the note and its end at 255. Some
  // of them may be lost, as the count below allows, but not the end of the note, although it is
  // queued last.
  for (int i = 0; i < 5000; ++i) plugin.instance->queueMidi({unsigned(i / 20), {0xb0, 1, 1}});
  plugin.instance->queueMidi({255, {0x80, 60, 0}});
  plugin.render(256);
  EXPECT_GT(plugin.played.size(), 3000u);
  EXPECT_EQ(notesLeftOn(plugin.played), 0);
}

// As many hosts do it when they stop or jump back. What they play anew at that moment sounds on.
TEST_F(PluginInstanceTest, AnAllNotesOffOfTheHostEndsItsNotes) {
  load(plugin, kThrough);
  for (const int note : {60, 62}) plugin.instance->queueMidi({0, {0x90, uint8_t(note), 100}});
  plugin.render(256);
  plugin.played.clear();
  plugin.instance->queueMidi({0, {0xb0, 123, 0}});
  plugin.instance->queueMidi({0, {0x90, 60, 100}});
  plugin.render(256);
  std::vector<int> played;
  // Puts status and first data byte into one number; velocity and frame do not matter here.
  for (const PlayedMidi& message : plugin.played) played.push_back(message.bytes[0] * 1000 + message.bytes[1]);
  // The ends of both held notes come before the controller, and the new 60 after it. Were the new
  // note sent first, it would be cut off at once.
  EXPECT_THAT(played, ElementsAre(0x80 * 1000 + 60, 0x80 * 1000 + 62, 0xb0 * 1000 + 123, 0x90 * 1000 + 60));
}

TEST_F(PluginInstanceTest, NotesEndWithTheStackThatIsSwitchedOff) {
  load(plugin, kThrough);
  plugin.open();
  plugin.instance->queueMidi({0, {0x90, 60, 100}});
  plugin.play();
  plugin.run(512);
  ASSERT_EQ(notesLeftOn(plugin.played), 1);
  // The note is still held when the stack is bypassed, and no note off comes from the host, so the
  // plugin has to send the end itself.
  setProperty(plugin, plugin.instance->getStackIds().group, kGroupBypass, 1);
  settle(plugin);
  EXPECT_EQ(notesLeftOn(plugin.played), 0);
}

TEST_F(PluginInstanceTest, ANoteEndsOnTheDeviceWhereItBegan) {
  load(plugin, kThrough);
  plugin.open();
  // Chooses a device, lets the choice arrive, and then starts a note that is left sounding for the
  // next change to end.
  const auto choose = [&](int offset) {
    setProperty(plugin, plugin.instance->getStackIds().groupOut, quarlo_module::KAuGroupOut::kPropMidiOutputId, offset);
    settle(plugin);
    plugin.instance->queueMidi({0, {0x90, 60, 100}});
    plugin.render(256);
  };
  // Asking empties the device's list: after the 0x90 of the drums has been read, the next call
  // finds only the 0x80.
  const auto statuses = [&](uint32_t device) {
    std::vector<int> all;
    for (const platform::TimedMidi& message : midi->sent(device)) all.push_back(message.bytes[0]);
    return all;
  };
  choose(0);
  choose(1);
  EXPECT_THAT(statuses(synth), ElementsAre(0x90, 0x80));
  EXPECT_THAT(statuses(drums), ElementsAre(0x90));
  // Suspending ends the note that still sounds, on the device that has it.
  plugin.instance->suspend();
  EXPECT_THAT(statuses(drums), ElementsAre(0x80));
  // Only offsets 0 and 1 have a device, so this note must not reach the drums, which were chosen
  // before.
  choose(2);
  EXPECT_THAT(statuses(drums), IsEmpty());
}

// Two presets, the second a fifth higher.
void addSecondPreset(Group& stack) {
  stack.dupPreset();
  // The pitch goes to the copy, so that has to be the chosen preset while it is set; afterwards
  // the first is made current again. The sequencer then plays 60 in the first and 67 in the
  // second.
  stack.setPreset(1);
  stack.getModule(1)->setIntParamById(kNsBasePitchNoteID, 7);
  stack.setIntProperty(kGroupCurrPreset, 0);
}

std::vector<int> notesOf(const EditedInstance& plugin) {
  std::vector<int> notes;
  for (const PlayedMidi& midi : plugin.played)
    if (midi.bytes[0] == 0x90) notes.push_back(midi.bytes[1]);
  return notes;
}

TEST_F(PluginInstanceTest, PresetsChangeWithTheHostsBars) {
  load(plugin, kSequence);
  plugin.edit(addSecondPreset);
  plugin.play();
  plugin.position.beatsPerBar = 3;
  plugin.run(30000);
  // The wish comes at frame 30000, in the second beat. The bar of three beats ends at 72000, so
  // the beat at 48000 is still 60, and those at 72000 and 96000 are 67.
  plugin.edit([](Group& stack) { stack.setNextPresetNum(1); });
  plugin.run(80000);
  EXPECT_THAT(notesOf(plugin), ElementsAre(60, 60, 60, 67, 67));
}

TEST_F(PluginInstanceTest, AGrooveClockJoinsTheHostThatPlays) {
  load(plugin, kSequence);
  plugin.open();
  // Starts between two beats, so a clock that began at 0 or on the next whole beat would not
  // match.
  plugin.play(5.3);
  plugin.run(2560);
  plugin.addModule("Qz05_GrvClk");
  const auto beat = [&] {
    double beat = 0;
    plugin.edit([&](Group& stack) {
      for (unsigned n = 0; n < stack.getNumModules(); ++n)
        if (auto* clock = dynamic_cast<quarlo_module::GrooveClock*>(stack.getModule(n))) beat = clock->getCurrBeat();
    });
    return beat;
  };
  ASSERT_TRUE(within(20, [&] { return plugin.render(256), beat() > 0; }));
  // A thousandth of a beat is 24 frames at this tempo.
  EXPECT_NEAR(beat(), *plugin.position.beat, 0.001);
}

TEST_F(PluginInstanceTest, EachPresetKeepsItsWiresThroughAState) {
  using quarlo_module::GroupOut;
  load(plugin, kSequence);
  plugin.edit([](Group& stack) {
    stack.dupPreset();
    stack.setPreset(0);
    StandardModule &in = *stack.getGroupInModule(), &out = *stack.getGroupOutModule();
    // The wire is added to preset 1 while preset 0 is current, so it is lost if only the current
    // preset's wires are written or read.
    out.addPortRefParamForPreset(GroupOut::kAudioIn, in.getPortByParamId(GroupIn::kAudioOut)->getPortRef(), 1, false);
  });
  plugin.instance->setState(plugin.instance->getState(0));
  settle(plugin);
  plugin.edit([](Group& stack) {
    EXPECT_EQ(stack.getGroupOutModule()->getPreset(1)->getParamValueArrayById(GroupOut::kAudioIn)->size(), 1u);
  });
}

TEST_F(PluginInstanceTest, LoadingUsesUpNoIdsAndEachInstancesStackHasItsOwn) {
  const std::vector<uint8_t> state = stateOfStackWith(kSequence);
  EditedInstance other;
  // The first instance loads twice, with the other between. The id within the stack has to be 3
  // each time, so loading does not count on from what was there before.
  for (EditedInstance* each : {&plugin, &other, &plugin}) {
    ASSERT_TRUE(each->instance->setState(state));
    settle(*each);
    EXPECT_EQ(each->instance->getStackIds().groupOut.id, 3);
    // Taking in a state is no edit, so the host has no reason to think that its project has
    // changed.
    EXPECT_FALSE(each->instance->getStack().takeEdited());
  }
  EXPECT_NE(plugin.instance->getStackIds().group.id, other.instance->getStackIds().group.id);
}

TEST_F(PluginInstanceTest, AModuleForAStackThatTheHostHasReplacedStaysOut) {
  load(plugin, kSequence);
  plugin.open();
  // Kept from before the second load, which gives the instance a new stack; the command below is
  // then addressed to one that is gone.
  const entityId former = plugin.instance->getStackIds().group;
  load(plugin, kSequence | kTone);
  plugin.send([&](MemoryManager* mm, entityId from) {
    auto* command = ModelEditCommand::newCreateModuleCmd(mm, String::newFromCString(mm, "Qz05_DualLfo"), from,
                                                         plugin.dispatcher(), former, 0);
    command->setIndex(-1);
    return command;
  });
  // This one goes to the present stack and is sent later, so once it has arrived the former
  // command has been dealt with too.
  plugin.addModule("Qz05_MonoNote");
  settle(plugin);
  // Four modules came with the state and one was added just now; a sixth would be the one for the
  // former stack.
  plugin.edit([](Group& stack) { EXPECT_EQ(stack.getNumModules(), 5u); });
}

TEST_F(PluginInstanceTest, ALoopComesBackWithTheStateAndIsWrittenOnce) {
  using quarlo_module::MultiSampler;
  const auto withSampler = [&](const std::function<void(MultiSampler&)>& work) {
    plugin.edit([&](Group& stack) { work(dynamic_cast<MultiSampler&>(*stack.getModule(2))); });
  };
  const auto loop = [&] {
    // Copies the samples within the edit, so the comparison below does not depend on a buffer that
    // the engine may still change or release.
    std::vector<float> samples;
    withSampler([&](MultiSampler& sampler) {
      if (const MediaBufferAudio* audio = sampler.getBufferInfo(0)->audio)
        samples.assign(audio->frames(0).begin(), audio->frames(0).end());
    });
    return samples;
  };
  const auto hasAudio = [&] { return plugin.render(8), !loop().empty(); };
  // Switches recording and then lets one beat pass, so the change takes effect and, when on, the
  // tone is recorded.
  const auto record = [&](int on) {
    withSampler([&](MultiSampler& sampler) { sampler.setIntParamById(MultiSampler::kRecOn, 0, on); });
    plugin.run(24000);
  };
  load(plugin, kTone);
  plugin.open();
  settle(plugin);
  plugin.addModule(MultiSampler::kClass.refString);
  withSampler([](MultiSampler& sampler) {
    for (const unsigned id : {MultiSampler::kRecEnable, MultiSampler::kLooperMode}) sampler.setIntParamById(id, 0, 1);
    // Recording needs a buffer to write to; the test goes on only when it has arrived.
    sampler.handleEvent(StandardCommand::newStandardCmd(sampler.mm(), {}, {}, MultiSampler::kMakeBlankBuffer,
                                                        Float::newFloat(sampler.mm(), 2),
                                                        Integer::newInteger(sampler.mm(), 0)));
  });
  ASSERT_TRUE(within(20, hasAudio));
  plugin.close();
  // Asking also resets the mark. What the set-up changed is thus forgotten, and a mark found later
  // comes from the recording.
  plugin.instance->getStack().takeEdited();
  record(1);
  record(0);
  EXPECT_TRUE(plugin.instance->getStack().takeEdited());
  const std::vector<float> recorded = loop();
  ASSERT_GT(std::ranges::max(recorded), 0.1f);

  plugin.instance->getState(0);
  // The state is taken twice, yet the folder may hold one file at the end: a loop that has not
  // changed is not written again.
  ASSERT_TRUE(plugin.instance->setState(plugin.instance->getState(0)));
  // Compared before any block or settling, so the audio has to be there when setState returns.
  EXPECT_TRUE(loop() == recorded) << "the host may render at once";
  settle(plugin);
  EXPECT_FALSE(plugin.instance->getStack().takeEdited());
  EXPECT_EQ(platform::entriesOf(KaleiFileUtils::getPathnameForPluginRecordings()).size(), 1u);
}

TEST_F(PluginInstanceTest, ThePlaylistFollowsTheHost) {
  load(plugin, kSequence);
  plugin.edit([](Group& stack) {
    addSecondPreset(stack);
    for (unsigned n = 0; n < 2; ++n) stack.getPresetDetail(n)->lengthInBeats = 2;
    stack.setArrangeMode(kPlaylistMode);
  });
  for (int again = 0; again < 2; ++again) {
    // The choice of the second preset must not shift the playlist: playing from the start begins
    // with the first again.
    plugin.edit([](Group& stack) { stack.setNextPresetNum(1); });  // to look at it
    plugin.play();
    plugin.run(90000);
    // Each preset lasts two beats, so the change falls at frame 48000. The run of 90000 stops
    // before a fifth beat at 96000.
    EXPECT_THAT(notesOf(plugin), ElementsAre(60, 60, 67, 67));
  }
}

TEST_F(PluginInstanceTest, TheGrooveDelaysTheOffBeats) {
  load(plugin, kSequence);
  plugin.edit([](Group& stack) { stack.setGrooveAmount(100); });
  plugin.play();
  plugin.run(6000);  // a sixteenth
  plugin.render(8);
  plugin.edit([](Group& stack) {
    // A sixteenth is 0.25 of a beat. With the full groove the clock given to the modules is still
    // below 0.24 there, so what is due on the sixteenth comes later.
    EXPECT_LT(stack.getGroupInModule()->getPort(kClockPort, kOutputPort, 0)->getOwnBuffer()->beats()[0], 0.24);
  });
}

void askToLearn(EditedInstance& plugin, entityId module, unsigned paramId, unsigned type = kMidiLearnForParam) {
  plugin.send([&](MemoryManager* mm, entityId from) {
    return PropertyCommand::newLearnCmd(mm, type, from, module, paramId, 0);
  });
}

TEST_F(PluginInstanceTest, LearnsAKnobOfTheHostRecordsItAndPlaysItAgain) {
  load(plugin, kSequence);
  plugin.open();
  entityId sequencer;
  plugin.edit([&](Group& stack) { sequencer = stack.getModule(1)->getEntityId(); });
  // Both kinds are asked for, but only the OSC one may bring a warning.
  for (const unsigned type : {kMidiLearnForParam, kOscLearnForParam})
    askToLearn(plugin, sequencer, kNsBasePitchNoteID, type);
  plugin.tell(kToggleRtaRecording);
  settle(plugin);
  EXPECT_EQ(timesTold(plugin, kUserWarning), 1) << "OSC needs a set-up, the host's MIDI none";
  plugin.play();
  for (const uint8_t position : {0, 24, 47}) {  // C, D, E
    plugin.run(12000);
    // The knob turns halfway between the beats, at frames 12000, 36000 and 60000. So beat 1 plays
    // 60 and beat 2 plays 62, while the last position comes after the final beat of the take.
    plugin.instance->queueMidi({0, {0xb0, 7, position}});
    plugin.run(12000);
  }
  plugin.position.playing = false;  // and the take with it
  plugin.run(256);
  plugin.play();
  // Three beats were recorded, and the take repeats: 60, 60, 62 twice, the fourth beat being 60
  // again and not the E of the last position. The run ends 100 frames short of a seventh beat.
  plugin.run(6 * 24000 - 100);
  EXPECT_THAT(notesOf(plugin), ElementsAre(60, 60, 62, 60, 60, 62));
}

TEST(PluginControllers, AKnobOfADeviceIsLearned) {
  const PluginLog log;
  const std::vector<uint8_t> state = stateOfStackWith(kSequence);
  // The set-up has to be stored, and the source added, before the dispatcher is made, so this test
  // does without the fixture, which makes its own first.
  EditedInstance().storeSetup("Keys");
  auto* midi = new platform::LocalMidi;
  const uint32_t keys = midi->addSource("Keys");
  const auto hub = PluginDispatcher::get(kVstProduct, [midi] {
    return Surroundings{{}, std::unique_ptr<platform::MidiSystem>(midi), {}};
  });
  EditedInstance plugin;
  plugin.instance->setState(state);
  plugin.open();
  plugin.waitToBeTold(kModelUpdateDone);
  entityId sequencer;
  plugin.edit([&](Group& stack) { sequencer = stack.getModule(1)->getEntityId(); });
  askToLearn(plugin, sequencer, kNsBasePitchNoteID);
  EXPECT_TRUE(within(10, [&] {
    // Learning happens at some later moment, so the knob is sent again on each try until a message
    // moves the parameter. The top position, 127, gives 11.
    midi->play(keys, std::array<uint8_t, 3>{0xb0, EditedInstance::kKnob, 127});
    plugin.render(256);
    int key = 0;
    plugin.edit([&](Group& stack) { key = stack.getModule(1)->getIntParamById(kNsBasePitchNoteID); });
    return key == 11;
  }));
}

}  // namespace
}  // namespace quarlo_plugin
