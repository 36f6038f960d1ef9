// What the devices are sent, and how they come and go.
#include <gmock/gmock.h>

#include <filesystem>
#include <random>

#include "model/media/files/kalei_file_utils.h"
#include "model/modules/sequencers/param_ids.h"
#include "support/grid_fixture.h"
#include "support/realtime_guard.h"

namespace quarlo_model {
namespace {

using namespace quarlo_module;
using namespace quarlo_event;
using quarlo_base::DomainScope;
using quarlo_base::Integer;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// Global because the clock below is a lambda without captures. Nothing resets it, so tests only
// add to it.
uint64_t gridTestNs = 0;

class Grids : public GridFixture {
 protected:
  // Replaces the clock of the dispatch named Pads, which must exist by then. Time for it then
  // moves only when a test adds to gridTestNs.
  void stopTheDispatchsClock() {
    as<GridRemoteDispatch>(dispatch("Pads"))->clock = [] { return gridTestNs; };
  }
  // Copying a preset makes the copy current, so the first is queued again; with count 2 a stack
  // ends up with three presets and index 0 playing.
  void addPresets(size_t stack, int count) {
    inEngine([&] {
      for (int i = 0; i < count; ++i) session()->getGroup(stack)->dupPreset();
      session()->getGroup(stack)->queueNextPresetNum(0);
    });
    wait(20);
  }
  // The string comes from the object's own memory manager, and the change is made in the engine's
  // domain.
  void rename(KaleiModelObject& object, const char* name) {
    inEngine([&] { object.name = String::newFromCString(object.mm(), name); });
  }
};

TEST_F(Grids, TheClassicGetsAPageInPairs) {
  addModule("Qz05_MonoNote");
  PadDevice& classic = connect(PadDevice::Classic);
  EXPECT_EQ(classic.top(), ".....Y..");
  classic.tap(0, 0);
  // A byte prints as three characters and a message has three bytes, so 40 × 9 takes the last 40
  // messages. Most of them carry two lights each; the four at the end are single buttons of the
  // top row.
  const std::string heard = classic.heard(), page = heard.substr(heard.size() - 40 * 9);
  EXPECT_THAT(page, StartsWith("92 3F 3F 92 3F 3F 92 3C 3F "));
  EXPECT_THAT(page, EndsWith("92 0C 0C B0 68 3C B0 69 0C B0 6A 3C B0 6B 0C "));
  EXPECT_EQ(classic.scenes() + " " + classic.top(), "G....... G.G...G.");
}

TEST_F(Grids, TheRgbGetsOneMessageAndHasAMenu) {
  StandardModule& mono = edit("Qz05_MonoNote", PadDevice::Rgb);
  EXPECT_THAT(pads->heard(),
              EndsWith("F0 00 01 61 07 04 04 00 00 00 04 00 00 00 04 00 00 00 02 00 00 10 04 00 00 00 04 00 "
                       "00 00 04 00 00 00 04 00 00 10 00 00 00 00 12 00 00 00 00 00 00 F7 "));
  pads->button(PadDevice::Edit);
  // The menu takes the right column, one light for each page, and tapping a row there opens that
  // page.
  EXPECT_EQ(pads->column(7), "RAYrGgAY");
  pads->tap(4, 7);
  EXPECT_EQ(pads->column(0), "....gggg") << "the gates";
  pads->tap(0, 1);
  // On the gate page the top pad of the second column gives step 1 a full gate, which proves that
  // the page is live and not just drawn.
  EXPECT_EQ(mono.getFloatParamById(kNsGateLenID, 1), 1);
}

TEST_F(Grids, OneColumnFollowsTheSound) {
  StandardModule& mono = edit("Qz05_MonoNote", PadDevice::Classic);
  pads->tap(3, 2);
  setRunning(true);
  // Stops a fifth of the way into step 1, so that small shifts in time don't cross into another
  // step.
  wait(kStepMs * 1.2);
  // The body takes eight passes itself, so the wait is shorter by that much and a round lasts one
  // step.
  for (int step = 1; step < 8; ++step, wait(kStepMs - 8 * kPassMs)) {
    ASSERT_EQ(mono.getIntParamById(kSeqCurrStepID), step);
    // Only the running light is in this row, as the note was set in row 3.
    EXPECT_EQ(pads->row(2), std::string(8, '.').replace(size_t(step), 1, "Y"));
    // The comparison gives the expected count: one note-on in step 2, where the pad was tapped,
    // and none in the others.
    EXPECT_EQ(std::ranges::count(notes(), PadDevice::Bytes{0x90, 67, 64}), step == 2) << step;
  }
}

// The parameter names what happens between pressing a key and letting it go.
class HeldKey : public Grids, public testing::WithParamInterface<const char*> {};

TEST_P(HeldKey, EndsWhateverComesBetween) {
  const std::string between = GetParam();
  // The reference keeps the module alive after the deletion, since its gates are read at the end.
  // It is given up in the engine's domain.
  Ref<StandardModule> mono = &edit("Qz05_MonoNote", PadDevice::Classic);
  // These steps have gates in a new sequence. Without them only the held key can sound.
  for (const unsigned step : {0, 4, 8, 12}) set(*mono, kNsGateLenID, step, 0.f);
  addPresets(1, 1);
  inEngine([&] {
    session()->getGroup(1)->setProperty(kGroupPresetSyncMode, 0, Integer::newInteger(mono->mm(), 0), nullptr);
  });
  pads->scene(kPlay);
  setRunning(true);
  wait(10);
  // Fetches and drops the notes up to now, so that begun holds only what the press caused.
  notes();
  pads->press(3, 4);
  const auto begun = notes();
  ASSERT_THAT(begun,
              testing::AllOf(testing::Not(testing::IsEmpty()), testing::Each(PadDevice::Bytes{0x90, 0x43, 0x5F})));
  EXPECT_EQ(pads->pad(3, 4), 'R');

  if (between == "mixer") pads->button(PadDevice::Mixer);
  if (between == "scene") pads->scene(kGate);
  if (between == "preset") inEngine([&] { session()->getGroup(1)->queueNextPresetNum(1); });
  if (between == "deletion") removeModule();
  if (between == "unplugging") pads->unplug();
  // By now the page that started the note may be closed, its module deleted or the device gone,
  // and the note still has to end.
  pads->release(3, 4);
  wait(5 * kStepMs);
  const auto later = notes();
  // As many note-offs as there were note-ons: none is left hanging and none is ended twice.
  EXPECT_EQ(later.size(), begun.size());
  EXPECT_THAT(later, testing::Each(testing::ElementsAre(0x80, 0x43, testing::_)));
  // The play page records, so the key may leave its note in the first two steps. Gates further on
  // would mean that it was still held during the five steps of waiting.
  for (unsigned step = 2; step < 16; ++step) EXPECT_EQ(mono->getFloatParamById(kNsGateLenID, step), 0) << step;
  if (between == "deletion") {
    // With the module gone the device goes back to navigation.
    EXPECT_EQ(pads->top(), ".....Y..");
  }
  inEngine([&] { mono = nullptr; });
}
INSTANTIATE_TEST_SUITE_P(Grids, HeldKey, testing::Values("mixer", "scene", "preset", "deletion", "unplugging"));

TEST_F(Grids, ThePadThatChoosesAModulePlaysNothing) {
  StandardModule& mono = edit("Qz05_MonoNote");
  pads->scene(kPlay);
  pads->button(PadDevice::Nav);
  setRunning(true);
  wait(kStepMs * 1.2);
  // This tap chooses the module on the navigation page and thereby returns to the play page, where
  // a held pad would be recorded as a note.
  pads->tap(0, 0);
  wait(2 * kStepMs);
  // Step 0 keeps the gate of 0.5 that a new sequence has, and the rest stay empty.
  for (unsigned step = 0; step < 4; ++step) EXPECT_EQ(mono.getFloatParamById(kNsGateLenID, step), step ? 0 : 0.5f);
  // Recording is still on, so the empty steps don't merely come from its having ended.
  EXPECT_EQ(mono.getIntParamById(kSeqRecOnID), 1);
}

TEST_F(Grids, TwoOfThemShowTheSameModuleWhateverTheWindowsShow) {
  addStack("Two");
  StandardModule& mono = edit("Qz05_MonoNote");
  PadDevice& other = connect(PadDevice::Push, "Other");
  for (PadDevice* device : {pads, &other}) device->tap(0, 0);
  other.press(7, 7);
  set(mono, kSeqStepValueID, 0, 2.f);
  // Eight letters for column 0, where the value 2 lights row 6, and eight for column 7, where the
  // press on the other device lights row 7.
  EXPECT_EQ(pads->column(0) + pads->column(7), "A.....G.A......G");
  other.release(7, 7);
  wait(60);
  EXPECT_EQ(other.picture(), pads->picture());
}

TEST_F(Grids, DeletingTheStackLeadsToNavigation) {
  addStack("Two");
  addModule("Qz05_DrumSeq", 2);
  edit("Qz05_MonoNote");
  // The ids are read beforehand, as the command only names what it deletes.
  const entityId project = session()->getEntityId(), stack = session()->getGroup(1)->getEntityId();
  send([&](MemoryManager* mm) { return ModelEditCommand::newDeleteGroupCmd(mm, ui(), project, stack, 0); });
  wait(20);
  // Row 0 shows the module of the remaining stack, row 7 is dark, and the yellow light in the top
  // row stands for navigation.
  EXPECT_EQ(pads->row(0) + pads->row(7) + pads->top(), "Y....................Y..");
}

TEST_F(Grids, AClosedProjectLeavesNoPageBehind) {
  edit("Qz05_MonoNote");
  send(closeCommand());
  wait(20);
  // Three times eight lights, all dark, with no new project to show.
  EXPECT_EQ(pads->row(0) + pads->row(7) + pads->scenes(), std::string(24, '.'));
}

TEST_F(Grids, TheMenuEndsTheRecordingOfThePlayPage) {
  StandardModule& mono = edit("Qz05_MonoNote", PadDevice::Rgb);
  pads->button(PadDevice::Edit);
  // Row kPlay of the menu column opens the play page, and with it recording begins.
  pads->tap(kPlay, 7);
  EXPECT_EQ(mono.getIntParamById(kSeqRecOnID), 1);
  pads->button(PadDevice::Edit);
  EXPECT_EQ(mono.getIntParamById(kSeqRecOnID), 0) << "leaving the module from the menu wouldn't";
}

TEST_F(Grids, APresetIsRedOnlyWhileTheStackWaitsForIt) {
  addPresets(1, 2);
  pads = &connect(PadDevice::Mk2);
  pads->button(PadDevice::Presets);
  // The song runs so that a chosen preset has to wait for its moment instead of changing at once.
  setRunning(true);
  wait(100);
  pads->tap(2, 0);
  EXPECT_EQ(pads->column(0), "GaR.....");
  inEngine([&] { session()->getGroup(1)->queueNextPresetNum(0); });
  wait(10);
  // Queueing the first preset again takes the choice back, so the red light must go out although
  // the device had no part in it.
  EXPECT_EQ(pads->column(0), "Gaa.....");
}

TEST_F(Grids, MovesOnTheMixerAreRecordedAsAutomation) {
  constexpr int kAutomationButton = 89;
  pads = &connect(PadDevice::Push);
  pads->button(PadDevice::Mixer);
  pads->tapControl(kAutomationButton);
  ASSERT_TRUE([&] {
    // Recording doesn't start with the button but later, so the test waits for it in quarter
    // seconds, at most 16 of them, and fails here if it never comes.
    for (int beat = 0; beat < 16 && app->getEngine().getRenderContext()->rtaRecState != kRtaRecording; ++beat)
      wait(250);
    return app->getEngine().getRenderContext()->rtaRecState == kRtaRecording;
  }());
  pads->tap(3, 0);
  pads->tap(7, 0);
  // The tap in row 3 moved the volume and the one in row 7 the mute; both must have left a track
  // in the current preset.
  for (const unsigned id : {GroupOut::kVolume, GroupOut::kMute})
    EXPECT_TRUE(mix()->currPreset()->hasRtaTrackForParam(id, 0)) << id;
}

TEST_F(Grids, TheEditButtonTellsOfAutomationWhetherTheSongRunsOrStands) {
  edit("Qz05_MonoNote");
  // Lets the light catch up first and then returns the seventh light of the top row, the edit
  // button.
  const auto light = [&] { return wait(10), pads->top()[6]; };
  const auto pressRecord = [&] {
    send([&](auto* mm) {
      return quarlo_event::StandardCommand::newStandardCmd(mm, ui(), app->getEngine().getEntityId(),
                                                           kToggleRtaRecording, nullptr, nullptr);
    });
    return light();
  };
  // Amber while recording waits for the song, green when it is off, red once the song runs.
  // Stopping the song ends recording altogether, so the last light is green and not amber.
  EXPECT_EQ(pressRecord(), 'A');
  EXPECT_EQ(pressRecord(), 'G');
  pressRecord();
  setRunning(true);
  EXPECT_EQ(light(), 'R');
  setRunning(false);
  EXPECT_EQ(light(), 'G');
}

TEST_F(Grids, PresetsAndMixerOfNineStacks) {
  for (int i = 2; i <= 9; ++i) addStack(std::to_string(i).c_str());
  addPresets(9, 2);
  pads = &connect(PadDevice::Pro3);
  pads->button(PadDevice::Presets);
  EXPECT_EQ(pads->row(0) + pads->row(1), "GGGGGGGG........");
  pads->button(PadDevice::SectionOn);
  // Moving on by a section puts the ninth stack into the first column. Its three presets are below
  // each other, the current one green and the others dim.
  EXPECT_EQ(pads->row(0) + " " + pads->column(0) + " " + pads->top(), "G....... Gaa..... G..GR...");
  setRunning(true);
  wait(100);
  pads->tap(2, 0);
  EXPECT_EQ(pads->column(0), "GaR.....");
  wait(2000);
  // Within the two seconds the stack reached the point where presets change, so the third is green
  // now.
  EXPECT_EQ(pads->column(0), "aaG.....");

  pads->button(PadDevice::Mixer);
  // The mixer keeps the section, so column 0 is still the ninth stack, and the other columns are
  // dark.
  EXPECT_EQ(pads->column(0) + pads->column(1) + pads->scenes(), ".GGGGGG.........A.......");
  pads->tap(3, 0);
  pads->tap(7, 0);
  // Row 3 of the volume column stands for 60. Row 7 is the mute, shown red when on.
  EXPECT_EQ(volume(9), 60);
  EXPECT_EQ(pads->column(0), "...GGGGR");
  pads->scene(1);
  // A second tap on the same pad chooses a value between two rows, shown by two dim lights. The
  // bar grows from the middle, so row 7 lights the whole lower half.
  for (const auto& [row, shown] : {std::pair{3, "...A...."}, {3, "...aa..."}, {7, "....AAAA"}}) {
    pads->tap(row, 0);
    EXPECT_EQ(pads->column(0), shown);
  }
  pads->scene(2);
  // On this page the top row picks one of the sends, here the third, and the column below sets its
  // level, row 4 giving a half. Hence index 2 in the last check.
  pads->tap(0, 2);
  pads->tap(4, 0);
  EXPECT_EQ(pads->row(0) + pads->column(0), "..R.........AAAA");
  EXPECT_NEAR(mix(9)->getFloatParamById(GroupOut::kAuxLevel, 2), 0.5, 1e-4);
}

TEST_F(Grids, TheDisplay) {
  addStack("Fläche");
  rename(*session()->getGroup(1), "Bass");
  rename(addModule("Qz05_MonoNote"), "Lead");
  PadDevice& push = connect(PadDevice::Push);
  // The display has plain characters only, so the umlaut, though two bytes in UTF-8, becomes a
  // single question mark.
  EXPECT_EQ(push.display(2), "Bass             Fl?che");
  push.button(PadDevice::Mixer);
  push.tap(3, 0);
  EXPECT_EQ(push.display(0), "Quarlo                   ** Mixer  Volume **             Kaleidorum");
  EXPECT_EQ(push.display(2), "Bass     Fl?che");
  EXPECT_EQ(push.display(3), "  60.00    100.00");
  push.turn(0, true);
  // One click of the encoder adds 0.5 to the 60 that the tap in row 3 had set.
  EXPECT_EQ(volume(1), 60.5f);
  for (int i = 3; i <= 8; ++i) addStack("A long name");
  wait(10);
  // With eight stacks each name has eight characters of room and is cut there.
  EXPECT_THAT(push.display(2), EndsWith("A long n A long n"));
  EXPECT_EQ(push.display(3), "  60.50    100.00  100.00   100.00  100.00   100.00  100.00   100.00");

  push.button(PadDevice::Nav);
  push.tap(0, 0);
  push.scene(kGate);
  push.button(PadDevice::SectionOn);
  // Stack, module, page and the steps in view; moving on by a section leads from the first eight
  // steps to 9 - 16.
  EXPECT_EQ(push.display(2), "Bass             Lead             GATE             9 - 16");

  // With the clock standing still the text can't come early, however long the passes take; it must
  // come once 200 ms have been added.
  stopTheDispatchsClock();
  push.tapControl(59);
  EXPECT_THAT(push.heard(), testing::Not(HasSubstr("57 65 6C 63 6F 6D 65")));
  gridTestNs += 200'000'000;
  push.wait();
  EXPECT_THAT(push.heard(), HasSubstr("57 65 6C 63 6F 6D 65")) << "Welcome";
}

TEST_F(Grids, ADeviceThatComesLaterIsSetUpFirst) {
  addModule("Qz05_MonoNote");
  PadDevice& mini = newDevice(PadDevice::Mini3);
  setUp(mini);
  // Plugged in twice, as the message that sets up the device has to come first every time and not
  // only at the first meeting.
  for (int i = 0; i < 2; ++i) {
    mini.plugIn();
    mini.wait();
    EXPECT_THAT(mini.heard(), StartsWith("F0 00 20 29 02 0D 0E 01 F7 "));
    EXPECT_EQ(mini.row(0), "R.......");
    mini.unplug();
  }
}

TEST_F(Grids, ASharedOneIsLeftAloneUntilItIsTaken) {
  pads = &newDevice(PadDevice::Classic);
  pads->plugIn();
  setUp(*pads, true);
  // The shared device judges by the clock how presses follow one another, so with time at a
  // standstill they all count as quick.
  stopTheDispatchsClock();
  inEngine([&] { app->getEngine().getRemotes().addSession(session()); });
  wait(20);
  plugIn("Something else");
  pads->tap(0, 0);
  // Neither another device nor a tap on a pad may wake it; only a button of its own takes it.
  EXPECT_EQ(pads->heard(), "");

  pads->button(PadDevice::Edit);
  EXPECT_EQ(pads->top(), "......Y.");
  pads->button(PadDevice::Presets);  // gives it back
  // Drops what giving it back has sent, so that the next check sees only what the changes to the
  // project would cause.
  pads->heard();
  addStack("Two");
  addPresets(2, 1);
  EXPECT_EQ(pads->heard(), "");

  for (int presses = 0; presses < 3; ++presses) pads->button(PadDevice::Edit);  // navigation, editing, presets
  EXPECT_EQ(pads->column(1), "Ga......");
  pads->tap(1, 1);
  EXPECT_EQ(session()->getGroup(2)->getCurrPresetNum(), 1u);
  // More than a second passes, after which the same button no longer goes on through the modes.
  gridTestNs += 1'100'000'000;
  pads->wait();
  pads->button(PadDevice::Edit);
  EXPECT_EQ(pads->column(1) + pads->top(), "..............G.") << "after a second it leads to editing";
}

// Each has one stack, and they share the dispatch. Here they all live in the program's engine.
TEST_F(Grids, PluginsHaveAColumnEach) {
  for (const char* name : {"Two", "Three"}) addStack(name);
  for (size_t stack = 1; stack <= 3; ++stack) addModule(stack == 2 ? "Qz05_DrumSeq" : "Qz05_MonoNote", stack);
  Ref<RemoteDispatch> shared;
  std::vector<Ref<RemoteManager>> managers;
  // The dispatch is used by hand here, so each access needs the dispatcher's domain, as inEngine
  // provides for the managers.
  const auto inDispatcher = [&](auto work) {
    const DomainScope scope(app->getDispatcher());
    work(app->getDispatcher().mm());
  };
  // The function is what the device runs whenever it waits: eight rounds of what a host would
  // drive, dispatch first and then each manager. It does nothing before the dispatch is made or
  // after it is given up.
  PadDevice pads(*midi, PadDevice::Mk2, "Pads", [&] {
    for (int pass = 0; shared && pass < 8; ++pass, run(1)) {
      inDispatcher([&](MemoryManager*) { shared->render(); });
      inEngine([&] {
        for (const auto& manager : managers) manager->render(RenderContext::make(manager->mm()));
      });
    }
  });
  pads.plugIn();
  // Opened after plugging in, when the new destination is the last of the list. The endpoint below
  // holds a plain pointer to it, so it must last until the dispatch is shut down.
  const auto way = midi->openOutput(midi->destinations().back().address);
  inEngine([&] {
    for (size_t stack = 1; stack <= 3; ++stack) {
      managers.emplace_back(newSetup(app->getEngine().mm(), pads.make, "Pads")->createRemoteManager(true));
      // One manager for each stack, and the order in which they are registered gives the columns.
      managers.back()->addGroup(session()->getGroup(stack));
    }
  });
  inDispatcher([&](MemoryManager* mm) {
    HashMap *inputs = HashMap::newHashMap(mm), *outputs = HashMap::newHashMap(mm);
    inputs->put(String::newFromCString(mm, "Pads"), MidiEndpoint::newEndpoint(mm));
    outputs->put(String::newFromCString(mm, "Pads"), MidiOutputEndpoint::newEndpoint(mm, way.get()));
    shared = newSetup(mm, pads.make, "Pads")->createRemoteDispatch(true, inputs, outputs);
    for (const auto& manager : managers) shared->registerRemoteManager(manager->getEntityId());
  });
  // Hands press and release, as 1 and 0, straight to the dispatch, past the program's own input,
  // and then waits for the lights.
  const auto tap = [&](unsigned type, int number) {
    for (const float value : {1.f, 0.f})
      inDispatcher([&](MemoryManager* mm) {
        shared->handleMidiEvent(nullptr, MidiEvent::newMidiEvent(mm, type, 0, float(number), value));
      });
    pads.wait();
  };
  pads.wait();
  EXPECT_EQ(pads.row(0), "RYR.....");
  tap(kNoteOn, 83);
  EXPECT_EQ(pads.row(0), "AAAAGAAA");
  // Note 83 is the third pad of the top row, so the third manager's module becomes the current
  // one.
  EXPECT_EQ(managers[2]->getCurrModule(), session()->getGroup(3)->getModule(1));
  tap(kControlChange, 108);
  EXPECT_EQ(pads.row(0), "GGG.....");
  tap(kControlChange, 107);
  addPresets(1, 1);
  pads.wait();
  EXPECT_EQ(pads.row(0) + pads.row(1), "................") << "they lie before the section";

  // The dispatch goes first and the managers after a run, each in its own domain.
  inDispatcher([&](MemoryManager*) { std::exchange(shared, nullptr)->shutdown(); });
  run();
  inEngine([&] {
    for (const auto& manager : std::exchange(managers, {})) manager->shutdown();
  });
}

TEST_F(Grids, SetUpsComeBackFromTheirFiles) {
  const DomainScope scope(app->getUi());
  MemoryManager* mm = app->getUi().mm();
  const std::string path = folder.path() + "/Pads.qcs";
  for (const PadDevice::Make make : PadDevice::kAll) {
    auto* spec = as<GridControllerSpec>(newSetup(mm, make, "Pads"));
    // Switched on for all models, but only the Classic may keep it, which the check after reading
    // confirms.
    spec->setAbletonCompatMode(true);
    ASSERT_TRUE(KaleiFileUtils::writeControllerSpecFile(spec, path));
    const auto* read = dynamic_cast<GridControllerSpec*>(KaleiFileUtils::readControllerSpecFile(mm, path));
    ASSERT_TRUE(read);
    // Both must refer to the very same model object, so addresses are compared and not contents.
    EXPECT_EQ(&read->model(), &spec->model());
    EXPECT_EQ(read->getAbletonCompatMode(), make == PadDevice::Classic);
    // The last four bytes are cut off, and reading has to give null instead of half a set-up. The
    // next round writes the file anew.
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 4);
    EXPECT_FALSE(KaleiFileUtils::readControllerSpecFile(mm, path));
  }
}

TEST_F(Grids, SlowARestlessHand) {
  constexpr const char* kTypes[] = {"Qz05_MonoNote", "Qz05_PolyNote",    "Qz05_DrumSeq", "Qz05_ChordSeq",
                                    "Qz05_VelSeq",   "Qz05_MatrixSeq",   "Qz05_GateSeq", "Qz05_PtchSeq",
                                    "Qz05_GridSeq",  "Qz05_LiveSampler", "Qz05_Keyboard"};
  addStack("Two");
  for (size_t i = 0; i < 8; ++i) addModule(kTypes[i], 1 + i % 2);
  addPresets(1, 3);
  PadDevice* devices[] = {&connect(PadDevice::Classic), &connect(PadDevice::Push, "Other")};
  // The seed is fixed, and upTo uses the remainder instead of a library distribution, so a failure
  // repeats with the same gestures.
  std::mt19937 random(7);
  const auto upTo = [&](unsigned end) { return int(random() % end); };
  setRunning(true);
  for (int gesture = 0; gesture < 3000; ++gesture) {
    PadDevice& device = *devices[upTo(2)];
    const int what = upTo(100), row = upTo(8), column = upTo(8);
    // Of 100 draws 35 press without letting go, 30 tap, 12 hit a scene, 8 a button, 7 navigate, 3
    // turn, 4 send odd messages and 1 replaces a module. The many unreleased pads are wanted, as
    // they make notes that could hang.
    if (what < 35) {
      device.press(row, column, uint8_t(1 + upTo(127)));
    } else if (what < 65) {
      device.tap(row, column);
    } else if (what < 77) {
      device.scene(row);
    } else if (what < 85) {
      device.button(PadDevice::Button(row));
    } else if (what < 92) {
      device.button(PadDevice::Nav), device.tap(row % 4, column % 2);
    } else if (what < 95) {
      device.turn(column, row % 2);
    } else if (what < 99) {
      // Either a note-on without its velocity or a key number from 100 up.
      device.send(row % 2 ? PadDevice::Bytes{0x90, uint8_t(upTo(128))}
                          : PadDevice::Bytes{0x90, uint8_t(100 + upTo(28)), 1});
    } else {
      removeModule(size_t(1 + row % 2)), addModule(kTypes[upTo(std::size(kTypes))], size_t(1 + row % 2));
    }
    // Drops the records now and then, so that they don't grow over 3000 gestures.
    if (gesture % 50 == 0) forget();
  }
  for (PadDevice* device : devices) {
    device->button(PadDevice::Nav), device->tap(0, 0), device->scene(kEdit);
    // Each tap ends with a release, so going over the pads of rows 1 to 7 lets go of what the
    // gestures left pressed.
    for (int i = 0; i < 64; ++i) device->tap(1 + i / 8 % 7, i % 8);
  }
  setRunning(false);
  wait(300);
  std::map<int, int> sounding;
  // Later messages overwrite earlier ones for the same channel and key, so what stays is whether
  // the last was a note-on with a velocity. Each must be 0.
  for (const auto& note : notes()) sounding[(note[0] & 15) << 8 | note[1]] = note[0] >= 0x90 && note[2];
  EXPECT_THAT(sounding, testing::Each(testing::Pair(testing::_, 0)));
  for (PadDevice* device : devices) {
    const std::string shown = device->picture();
    // Choosing the module again draws its page afresh. It must equal what thousands of small
    // updates left on the device, except where that showed yellow or red.
    device->button(PadDevice::Nav), device->tap(0, 0);
    for (size_t i = 0; i < shown.size(); ++i)
      EXPECT_TRUE(shown[i] == device->picture()[i] || shown[i] == 'Y' || shown[i] == 'R') << shown << "\n"
                                                                                          << device->picture();
  }
}

TEST_F(Grids, PlayingThemAsksNothingOfTheSystem) {
  edit("Qz05_PolyNote", PadDevice::Push);
  RealtimeFaults faults;
  bool warm = false;
  platform::BlockTime time = device->next();
  // Here the device renders the engine itself, so that the guard lies tightly round the rendering;
  // the passes of the dispatcher and the program stay outside it and may allocate.
  PadDevice watched(*midi, PadDevice::Classic, "Watched", [&] {
    for (int pass = 0; pass < 8; ++pass) {
      {
        // Optional, so that a guard exists only once warm is set, and ends with this block.
        std::optional<RealtimeScope> guard;
        if (warm) guard.emplace(faults);
        app->getEngine().render({{}, {}, 64, time});
      }
      time.sample += 64;
      // 64 frames at 48 kHz last 1,333,333 ns, so both clocks of the block advance together.
      time.hostNs += 1'333'333;
      app->getDispatcher().pass(0);
      app->pass();
    }
  });
  watched.plugIn();
  setUp(watched);
  pads->tap(0, 0);
  // Fetched anew, because the device has moved on while the pads were set up.
  time = device->next();
  setRunning(true);
  // The first round warms up everything that is made at first use; warm is set after it, and the
  // second round repeats the same gestures under guard.
  for (int round = 0; round < 2; ++round, warm = true) {
    for (const auto mode : {PadDevice::Presets, PadDevice::Mixer, PadDevice::Nav})
      watched.button(mode), watched.tap(0, 0);
    for (int scene = 0; scene < 8; ++scene) watched.scene(scene), watched.tap(5, 1), watched.tap(5, 2);
  }
  EXPECT_EQ(faults.total(), 0);
}

}  // namespace
}  // namespace quarlo_model
