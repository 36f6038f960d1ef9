// The hosted module with a unit that plays, in the whole program.
#include <gmock/gmock.h>

#include "model/media/files/kalei_file_utils.h"
#include "platform/files.h"
#include "support/fake_units.h"
#include "support/hosted_fixture.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;
using testing::Each;
using testing::ElementsAre;

// A unit's own parameter is reached through the module under its id plus 10000. The module's
// parameters, such as kBypass, are used without that offset.
constexpr unsigned kFakeGain = 10000 + FakeUnit::kGain, kFakeOffset = 10000 + FakeUnit::kOffset;

// Gives each test the whole program with four fake units: one instrument and three effects, of
// which one has a single channel and one does not open. A test adds a module by its ref, such as
// aumu_keys_Play for the instrument "keys", sends it events or settings, and then checks the
// module's buffers or what the FakeUnit behind it has recorded.
class PlayedUnits : public HostedFixture {
 protected:
  // The base gets a function that makes the units rather than the units themselves. The list is
  // built inside it, so the unique_ptr owns units that no other call shares.
  PlayedUnits()
      : HostedFixture([] {
          std::vector<FakeUnits::Unit> units = {
              FakeUnits::unit(platform::kInstrumentUnit, "keys", "Play", "Play: Keys", {0, 1, false, false, {}}),
              FakeUnits::unit(platform::kEffectUnit, "gain", "Play", "Play: Gain"),
              FakeUnits::unit(platform::kEffectUnit, "mono", "Play", "Play: Mono"),
              FakeUnits::unit(platform::kEffectUnit, "dead", "Play", "Play: Dead")};
          // These changes go by position in the list above: 2 is "mono" and 3 is "dead". If the
          // list is reordered, the indices have to follow.
          units[2].channels = 1;
          units[3].opens = false;
          return std::make_unique<FakeUnits>(std::move(units));
        }) {}
  // Deletes the file after each test, so that what one test leaves in it cannot decide the outcome
  // of the next.
  ~PlayedUnits() override { platform::removeFile(KaleiFileUtils::getPathnameForAuInfoCache()); }

  // The cast relies on the constructor, whose function is what supplies the FakeUnits.
  FakeUnits& machine() { return as<FakeUnits>(*app->getDispatcher().getAudioUnits().getUnits()); }
  // Needs a module whose unit has opened, because unit() is dereferenced unchecked. For "dead" it
  // is null.
  static FakeUnit& fake(GenericAuModule* module) { return as<FakeUnit>(*module->unit()); }
  // Returns what the unit has heard since the last call, as frame, status and two data bytes, and
  // empties the record. Tests also call it just to drop the messages of their preparation.
  static std::vector<std::array<unsigned, 4>> takeHeard(GenericAuModule* module) {
    std::vector<std::array<unsigned, 4>> all;
    for (const auto& m : fake(module).heard) all.push_back({m.frame, m.status, m.data1, m.data2});
    fake(module).heard.clear();
    return all;
  }
};

// Nothing here lays a cable: adding the module must connect both its MIDI input and its audio
// output.
TEST_F(PlayedUnits, AnInstrumentWiresItselfAndSoundsFromTheFrameOfItsNote) {
  GenericAuModule* keys = add("aumu_keys_Play");
  EXPECT_TRUE(keys->getPortByParamId(GenericAuModule::kMidiIn)->isConnected());
  EXPECT_TRUE(keys->getPortByParamId(GenericAuModule::kAudioOut)->isConnected());
  // The 3 counts steps of 8 samples, so the note begins at sample 24. Sample 23 must still be
  // silent.
  note(keys, 3, 0, 60, 1);
  EXPECT_EQ(output(keys, 1)[23], 0);
  EXPECT_EQ(output(keys, 1)[24], 1.f / 128);
  EXPECT_EQ(faults.total(), 0);
}

TEST_F(PlayedUnits, EventsBecomeBytes) {
  using Heard = std::vector<std::array<unsigned, 4>>;
  // The wheel is sent with its low seven bits first, so the centre is 0, 64. In the first string
  // the last message lacks a byte and is dropped. In the second nothing from A0 on is heard, not
  // even the complete C0 01. An NRPN event gives no bytes at all.
  const struct {
    unsigned type;
    float number, value;
    const char* string;
    // An empty list means that the unit must hear nothing.
    Heard expected;
  } kCases[] = {
      {kNoteOn, 130, 2, nullptr, {{8, 0x92, 127, 127}}},
      {kNoteOff, -4, 0.5f, nullptr, {{8, 0x82, 0, 63}}},
      {kPitchWheel, 0, 1, nullptr, {{8, 0xE2, 127, 127}}},
      {kPitchWheel, 0, -3, nullptr, {{8, 0xE2, 0, 0}}},
      {kPitchWheel, 0, 0, nullptr, {{8, 0xE2, 0, 64}}},
      {kAftertouch, 61, 1, nullptr, {{8, 0xA2, 61, 127}}},
      {kChannelPressure, 0, 100 / 127.f, nullptr, {{8, 0xD2, 100, 0}}},
      {kControlChange, 74, 5 / 127.f, nullptr, {{8, 0xB2, 74, 5}}},
      {kProgramChange, 9, 0, nullptr, {{8, 0xC2, 9, 0}}},
      {kNrpn, 9, 1, nullptr, {}},
      {kMidiString, 0, 0, "C0 05 B1 07 40 90 3C", {{8, 0xC0, 5, 0}, {8, 0xB1, 7, 64}}},
      {kMidiString, 0, 0, "E0 01 02 A0 3C 40 C0 01", {{8, 0xE0, 1, 2}}},
  };
  GenericAuModule* keys = add("aumu_keys_Play");
  for (const auto& c : kCases) {
    play(keys, 1, [&](MemoryManager* mm) {
      // A row with a string ignores its number and value, since the bytes bring their own channel
      // and data.
      return c.string ? MidiEvent::newMidiStringEvent(mm, text(mm, c.string))
                      : MidiEvent::newMidiEvent(mm, c.type, 2, c.number, c.value);
    });
    // Taking the messages also clears them, so each row is compared with its own bytes alone.
    EXPECT_EQ(takeHeard(keys), c.expected) << c.type << " " << c.number << " " << c.value;
  }
}

// Checks two ways to cut a note off. A panic must release it at once. A bypass must also leave the
// unit in step with what was played meanwhile, without the old note coming back afterwards.
TEST_F(PlayedUnits, NoNoteOutlastsAPanicOrABypass) {
  GenericAuModule* keys = add("aumu_keys_Play");
  note(keys, 0, 15, 60, 1);
  takeHeard(keys);
  command(session()->getMasterClock(), kMidiPanic);
  EXPECT_EQ(fake(keys).heldNotes, 0);
  EXPECT_EQ(takeHeard(keys).size(), 1u + 15);

  note(keys, 0, 3, 60, 1);
  // Controller 64 is the sustain pedal. While it is down a note sounds on after its note-off, so
  // the bypass has to lift it too.
  play(keys, 0, [](MemoryManager* mm) { return MidiEvent::newCcEvent(mm, 3, 64, 1); });
  const auto bend = [&](unsigned channel, float amount) {
    play(keys, 0, [=](MemoryManager* mm) { return MidiEvent::newPitchWheelEvent(mm, channel, amount); });
  };
  bend(3, 1);
  bend(4, 1);  // and stays so
  takeHeard(keys);
  // From here to the end of the bypass the unit is silent, yet the release on channel 3 and the
  // wheel movements on channels 3 and 5 must not be lost.
  setParam(keys, StandardModule::kBypass, 1);
  note(keys, 0, 3, 60, 0);
  bend(3, 0);
  bend(5, 1);
  // Resetting the controllers also centres the wheel, so channel 5 ends at 0, 64 although it was
  // just bent to the top.
  play(keys, 0, [](MemoryManager* mm) { return MidiEvent::newCcEvent(mm, 5, midi::kResetControllers, 0); });
  EXPECT_THAT(output(keys, 0), Each(0));
  setParam(keys, StandardModule::kBypass, 0);
  run(1);
  EXPECT_THAT(output(keys, 0), Each(0));
  // Channel 4 is missing because its wheel did not move during the bypass. The pedal of channel 3
  // comes up although no event released it.
  EXPECT_EQ(takeHeard(keys), (std::vector<std::array<unsigned, 4>>{
                                 {0, 0x83, 60, 0}, {0, 0xB3, 64, 0}, {0, 0xE3, 0, 64}, {0, 0xE5, 0, 64}}));
}

TEST_F(PlayedUnits, NorTheBypassOfItsStack) {
  GenericAuModule* keys = add("aumu_keys_Play");
  note(keys, 0, 0, 60, 1);
  // The stack is bypassed and switched on again, and the note must not be held after that.
  for (const int bypass : {1, 0})
    send([&](MemoryManager* mm) {
      return PropertyCommand::newSetPropertyCmd(mm, ui(), stack()->getEntityId(), kGroupBypass, nullptr,
                                                Integer::newInteger(mm, bypass));
    });
  EXPECT_EQ(fake(keys).heldNotes, 0);
}

// The second module needs no unit, but it was asked for later. It must not overtake the first, or
// the order in the stack would change.
TEST_F(PlayedUnits, WhatFollowsAUnitToItsStackWaitsForIt) {
  const unsigned before = stack()->getNumModules();
  machine().trialsWait = true;
  askFor("aumu_keys_Play");
  askFor("Qz05_MonoNote");
  EXPECT_EQ(stack()->getNumModules(), before);
  machine().trialsWait = false;
  run();
  ASSERT_EQ(stack()->getNumModules(), before + 2);
  // Index before - 1 was the place of the last module, so the hosted one went in ahead of it.
  EXPECT_EQ(stack()->getModule(before - 1), hostedIn());
}

// Closes the project while two units are still being opened: the instrument just asked for, and
// the effect's replacement for the new rate. They finish after their project has gone, and nothing
// may keep them alive.
TEST_F(PlayedUnits, UnitsEndWhoseProjectWentWhileTheyWereOpened) {
  GenericAuModule* effect = add("aufx_gain_Play");
  save(folder / "Song.kmp");
  machine().trialsWait = true;
  askFor("aumu_keys_Play");
  device->setRate(44100);
  run();
  // The old unit stays in its place, at its old rate, until the new one is ready.
  EXPECT_EQ(effect->unit()->facts().terms.rate, 48000);
  closeProject();
  machine().trialsWait = false;
  run();
  // The three are the effect's first unit, the instrument and the effect's second unit. The list
  // holds weak pointers, so it doesn't keep them alive itself.
  EXPECT_EQ(machine().opened.size(), 3u);
  EXPECT_TRUE(std::ranges::all_of(machine().opened, &std::weak_ptr<FakeUnit>::expired));

  machine().trialsWait = true;  // and the program ends while a project waits
  app->openSession(folder / "Song.kmp");
  run();
  EXPECT_FALSE(session());
}

// The inputs are 0.25 and 0.5 and the gain is 2. Mode 0 takes both sides, giving 0.5 and 1. Mode 1
// takes the left alone, mode 2 the right, and both put it on the unit's first channel. With one
// channel the result goes to both sides, and mode 0 then uses the left input. Bypass returns the
// inputs unchanged.
TEST_F(PlayedUnits, ChannelsFindTheirWayThroughAnEffect) {
  const struct {
    const char* unit;
    int mode, bypass;
    float left, right;
  } kCases[] = {{"aufx_gain_Play", 0, 0, 0.5f, 1}, {"aufx_gain_Play", 1, 0, 0.5f, 0},
                {"aufx_gain_Play", 2, 0, 1, 0},    {"aufx_mono_Play", 0, 0, 0.5f, 0.5f},
                {"aufx_mono_Play", 2, 0, 1, 1},    {"aufx_mono_Play", 0, 1, 0.25f, 0.5f}};
  for (const auto& c : kCases) {
    GenericAuModule* effect = add(c.unit);
    std::ranges::fill(input(effect, 0), 0.25f);
    std::ranges::fill(input(effect, 1), 0.5f);
    setParam(effect, kFakeGain, 7.f);  // it ends at 2
    // A value that is no number must be ignored. If it got through, the outputs would not match a
    // gain of 2.
    setParam(effect, kFakeGain, NAN);
    setParam(effect, StandardModule::kBypass, c.bypass);
    setProperty(effect, GenericAuModule::kPropInputChannelMode,
                [&](MemoryManager* mm) { return Integer::newInteger(mm, c.mode); });
    EXPECT_THAT(output(effect, 0), Each(c.left)) << c.unit << c.mode << c.bypass;
    EXPECT_THAT(output(effect, 1), Each(c.right)) << c.unit << c.mode << c.bypass;
    remove(effect);
  }
}

// An effect added in one preset must not alter how the others sound. The copied preset, number 1,
// is the current one, so the effect plays there and is bypassed in preset 0.
TEST_F(PlayedUnits, ANewEffectInsertsItselfAndIsBypassedInTheOtherPresets) {
  GenericAuModule* keys = add("aumu_keys_Play");
  copyStackPreset();
  GenericAuModule* effect = add("aufx_gain_Play");
  // The instrument was already connected when the effect came, so the effect has to take over that
  // cable.
  EXPECT_TRUE(keys->getPortByParamId(GenericAuModule::kAudioOut)
                  ->isConnectedTo(effect->getPortByParamId(GenericAuModule::kAudioIn)));
  EXPECT_EQ(effect->getParamByIdForPreset(StandardModule::kBypass, 0, 0).asInt(), 1);
  EXPECT_EQ(effect->getParamByIdForPreset(StandardModule::kBypass, 0, 1).asInt(), 0);
  const ParamMeta* offset = lookupModuleMetaByRef("aufx_gain_Play")->getParamMetaForParamId(kFakeOffset);
  ASSERT_TRUE(offset);
  // Both ways must lead to the same object, not just to equal ones.
  EXPECT_EQ(offset, effect->getModuleMeta()->getParamMetaForParamId(kFakeOffset));
  EXPECT_EQ(offset->flags, 5132u);
}

TEST_F(PlayedUnits, TheSoundAsItIsNowGoesIntoCopiesAndFiles) {
  GenericAuModule* effect = add("aufx_gain_Play");
  selectFactoryPreset(effect, 1);
  EXPECT_EQ(effect->getFloatParamById(kFakeGain), 2);
  setParam(effect, kFakeOffset, 0.5f);
  duplicateStack();
  EXPECT_EQ(hostedIn(2)->getFloatParamById(kFakeOffset), 0.5f);
  // A copied stack needs a unit of its own, or turning a knob in one would be heard in the other.
  EXPECT_NE(hostedIn(2)->unit(), effect->unit());

  exportPreset(effect, folder / "Warm.aupreset");
  // The preset file now holds 0.5 and the project 0.25, so the value shows which of the two was
  // loaded.
  setParam(effect, kFakeOffset, 0.25f);
  save(folder / "Song.kmp");
  reopen(folder / "Song.kmp");
  // The old pointer belongs to the closed project and has to be fetched anew.
  effect = hostedIn();
  EXPECT_EQ(effect->getFloatParamById(kFakeOffset), 0.25f);
  EXPECT_EQ(presetName(effect), "Loud");

  loadPresetFile(effect, folder / "Warm.aupreset");
  EXPECT_EQ(effect->getFloatParamById(kFakeOffset), 0.5f);
  EXPECT_EQ(presetName(effect), "Warm");
  EXPECT_EQ(count(kUserError), 0u);

  // The unit now refuses to give its state. Saving reports that once and keeps the last state it
  // gave, so the offset comes back as 0.5 and not as the 0 set here.
  fake(effect).givesState = false;
  setParam(effect, kFakeOffset, 0.f);
  save(folder / "Song.kmp");
  EXPECT_EQ(count(kUserError), 1u);
  reopen(folder / "Song.kmp");
  EXPECT_EQ(hostedIn()->getFloatParamById(kFakeOffset), 0.5f);
}

TEST_F(PlayedUnits, OlderProjectsHaveAStateForEachPreset) {
  GenericAuModule* effect = add("aufx_gain_Play");
  // Without static presets each preset keeps a whole state of the unit: preset 0 has gain 0.25 and
  // offset 0, preset 1 has gain 2 and offset 0.5.
  effect->setStaticPresets(false);
  setParam(effect, kFakeGain, 0.25f);
  copyStackPreset();
  selectFactoryPreset(effect, 1);
  EXPECT_EQ(effect->getIntParamById(GenericAuModule::kPresetTag), 1);
  setParam(effect, kFakeOffset, 0.5f);
  // Each preset is visited twice, which shows that leaving one does not overwrite its state with
  // that of the other.
  for (const unsigned preset : {0, 1, 0, 1}) {
    selectStackPreset(preset);
    guardedRun(8);
    EXPECT_EQ(effect->getFloatParamById(kFakeGain), preset ? 2 : 0.25f);
    EXPECT_EQ(effect->getFloatParamById(kFakeOffset), preset ? 0.5f : 0);
  }
  EXPECT_EQ(faults.total(), 0);
}

TEST_F(PlayedUnits, ANewRateBringsANewUnitWithTheSameSound) {
  GenericAuModule* effect = add("aufx_gain_Play");
  setParam(effect, kFakeOffset, 0.5f);
  // Held weakly, so that the test itself does not keep the old unit alive.
  const std::weak_ptr<platform::Unit> first = effect->unit();
  device->setRate(44100);
  run(1);
  // There is silence while the new unit is being opened. Afterwards the offset of 0.5 alone is
  // heard, as nothing feeds the input.
  EXPECT_THAT(output(effect, 0), Each(0));
  run();
  EXPECT_EQ(effect->unit()->facts().terms.rate, 44100);
  EXPECT_THAT(output(effect, 0), Each(0.5f));
  EXPECT_TRUE(first.expired());
}

TEST_F(PlayedUnits, AUnitAndItsWindowEndWithTheirModule) {
  // Writes its title, each showing and its end into the test's log, which has to outlive it.
  struct Window : UnitWindow {
    Window(std::vector<std::string>& log, const std::string& title) : log(log) { log.push_back(title); }
    ~Window() override { log.push_back("closed"); }
    void show() override { log.push_back("shown"); }
    void setUnit(platform::Unit&) override {}
    std::vector<std::string>& log;
  };
  std::vector<std::string> log;
  app->getDispatcher().getUnitHelper().setWindowFactory(
      [&](platform::Unit&, const std::string& title) { return std::make_unique<Window>(log, title); });
  GenericAuModule* effect = add("aufx_gain_Play");
  const std::weak_ptr<platform::Unit> unit = effect->unit();
  const std::string title = "Kaleidorum : " + stack()->getName()->str() + " : Gain";
  command(effect, GenericAuModule::kShowEditWindow);
  command(effect, GenericAuModule::kShowEditWindow);
  remove(effect);
  // The title appears once though the command came twice: the second command shows the same window
  // again.
  EXPECT_THAT(log, ElementsAre(title, "shown", "shown", "closed"));
  EXPECT_TRUE(unit.expired());
}

TEST_F(PlayedUnits, LatencyDelaysTheOtherStacksWhileItIsThere) {
  GenericAuModule* effect = add("aufx_gain_Play");
  // At 48000 frames a second, 480 frames are 10 ms.
  setParam(effect, 10000 + FakeUnit::kLatencyFrames, 480.f);
  run();
  EXPECT_FLOAT_EQ(stack()->getTotalTrackDelayMs(), 10);
  remove(effect);
  EXPECT_FLOAT_EQ(stack()->getTotalTrackDelayMs(), 0);
}

// The module is still added, without a unit and without a cable at its output, and the failure is
// reported a single time.
TEST_F(PlayedUnits, TheUserHearsOnceOfAUnitThatDoesNotOpen) {
  GenericAuModule* dead = add("aufx_dead_Play");
  EXPECT_FALSE(dead->unit());
  EXPECT_EQ(count(kUserError), 1u);
  EXPECT_FALSE(dead->getPortByParamId(GenericAuModule::kAudioOut)->isConnected());
}

}  // namespace
}  // namespace quarlo_module
