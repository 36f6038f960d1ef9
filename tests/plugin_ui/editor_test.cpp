// The editor on its real instance, in a host that is made with the same toolkit: all happens on one thread.
#include <gmock/gmock.h>

#include <fstream>
#include <list>

#include "model/library/module_library.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/runtime/events/engine_ids.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "oc_ctl/remote/kc_remote_setup_ctlr.h"
#include "oc_ctl/support/hand.h"
#include "platform/sound_file.h"
#include "platform/ui/outline_view.h"
#include "platform/ui/text_field.h"
#include "plugins/core/plugin_editor.h"
#include "plugins/ui/kc_plugin_ctlr.h"
#include "plugins/ui/kc_plugin_rack_ctlr.h"
#include "support/find_views.h"
#include "support/qt_app.h"
#include "support/record_canvas.h"
#include "support/scratch_folder.h"
#include "support/test_files.h"
#include "support/within.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"

using namespace quarlo_plugin;

namespace {

constexpr const char *kMonoNote = "Qz05_MonoNote", *kOutput = "Qz05_GroupOut";

// An instance as its host has it.
struct Track : HostMidiOutput {
  static constexpr unsigned kFrames = 256;
  explicit Track(const PluginBuild& build = kVstBuild) : instance(PluginInstance::create(build, {48000, kFrames})) {}
  virtual ~Track() = default;

  // The callback notes each size the editor asks for and answers whether the host grants it, so a
  // test can also see requests that were refused.
  void open() {
    editor = openEditor(*instance, {0, {}, [this](EditorSize size) {
                                      asked.push_back(size);
                                      return grantsSizes;
                                    }});
  }
  // Processes one block and then gives the editor its idle call on the same thread. At 120 beats a
  // minute and 48000 Hz a beat has 24000 frames, so a block of 256 moves the position on by about
  // 0.0107, and only while playing.
  void render() {
    float left[kFrames], right[kFrames];
    float* const out[] = {left, right};
    instance->process({kFrames, {}, out, {beat, 120, 4, playing}, {}}, *this);
    if (playing) beat += kFrames / 24000.0;
    if (editor) editor->idle();
  }
  // Counts note-ons of the first channel only, as 0x91 to 0x9f begin those of the others.
  void add(unsigned, std::span<const uint8_t> bytes) override { notesBegun += bytes[0] == 0x90; }

  // These methods go down from the open editor's controller, so editor must not be null. While no
  // stack is shown, stack() is null and panel() answers null as well, which lets the waiting loops
  // ask for a panel early.
  KCPluginCtlr& root() const { return *static_cast<KCPluginCtlr*>(editor->controller()); }
  KCPluginRackCtlr& rack() const { return root().rackCtlr(); }
  KCGroupCtlr* stack() const { return rack().currGroupCtlr(); }
  KCModuleCtlr* panel(const char* type) const {
    return stack() ? stack()->stackCtlr().getModuleCtlrForRefString(type).get() : nullptr;
  }
  ui::View& view() const { return *root().window().contentView(); }
  // Finds a button by its label or its tip. It must exist, as the result is dereferenced at once.
  KVButton& button(const std::string& titleOrTip) const {
    return *firstIn<KVButton>(view(), [&](auto& b) { return b.label() == titleOrTip || b.toolTip() == titleOrTip; });
  }
  KVSlider& volume() const { return panel(kOutput)->out<KVSlider>("_volumeSlider"); }
  // Several editors share one toolkit here, so work that does not come from an event of this
  // editor has to name its tenant, for as long as the work lasts.
  void inEditor(const std::function<void()>& work) const {
    const ui::TenantScope scope(root().window().tenant());
    work();
  }

  // Declared before editor and therefore destroyed after it, so a track that ends closes its
  // editor while the instance is still there.
  std::shared_ptr<PluginInstance> instance;
  std::unique_ptr<PluginEditor> editor;
  std::vector<EditorSize> asked;
  bool grantsSizes = true, playing = false;
  double beat = 0;
  int notesBegun = 0;
};

class EditorInHost : public ui::QtTest {
 protected:
  // The tracks end first, so that the log also has what their closing wrote. After that no line
  // may contain WARN, ERR or PANIC unless it matches kOvertaken or what the test has put into
  // expectedInLog.
  void TearDown() override {
    using namespace testing;
    constexpr const char* kOvertaken = "Missing entity|NO ENTITY";  // events for what has just been deleted
    tracks.clear();
    std::ifstream log(quarlo_model::KaleiFileUtils::getAULogfileBaseDir());
    for (std::string line; std::getline(log, line);)
      EXPECT_THAT(line,
                  AnyOf(ContainsRegex(kOvertaken), ContainsRegex(expectedInLog), Not(ContainsRegex("WARN|ERR|PANIC"))));
  }

  Track& addTrack(const PluginBuild& build = kVstBuild) { return tracks.emplace_back(build); }
  Track& openTrack(const PluginBuild& build = kVstBuild) { return open(addTrack(build)); }
  Track& open(Track& track) {
    track.open();
    // The panel and the library's list arrive some turns after the editor itself, and tests that
    // drag from the list need both.
    EXPECT_TRUE(until([&] { return track.panel(kOutput) && track.root().protoTreeList(); }));
    settle();
    return track;
  }

  // The dispatcher and the editors' ticks go by the real clock.
  bool until(const std::function<bool()>& holds, double seconds = 20) {
    // One turn gives each track a block and an idle call and then handles the toolkit's events. A
    // track may have lost its instance during a test and is passed over then.
    const auto turn = [this] {
      for (Track& track : tracks)
        if (track.instance) track.render();
      ui::App::pump();
    };
    return stepUntil(holds, turn, seconds, std::chrono::microseconds(300));
  }
  // Waits out 0.15 seconds on a condition that never holds, for work whose end no test can see, or
  // to show that nothing more happens.
  void settle() {
    until([] { return false; }, 0.15);
  }

  // Drags from a fixed place in the first outline, so it relies on the sequencer's row being
  // there. If the panel never comes, ASSERT_TRUE leaves only this method, and the calling test
  // goes on.
  void addSequencer(Track& track) {
    auto& library = *allIn<ui::OutlineView>(track.view()).at(0);
    hand.drop(library, {60, library.frame().h - 30}, *track.stack()->bodyView(), {300, 400});
    ASSERT_TRUE(until([&] { return track.panel(kMonoNote); }));
    settle();
  }
  static void savePicture(ui::Window& window, const std::string& name) {
    if (!pictures().empty()) window.picture()->save(pictures() + "/plugin-" + name + ".png");
  }
  // Answers the text of the next message, and the tenant whose it was.
  std::pair<std::string, const ui::Tenant*> readMessage() {
    // The tenant doubles as the sign that the dialog has come: it is null until the handler has
    // run, which happens during the turns of until below.
    std::pair<std::string, const ui::Tenant*> message;
    hand.inNextDialog([&](ui::Window& window) {
      for (const ui::TextControl* text : allIn<ui::TextControl>(*window.contentView())) message.first += text->text();
      message.second = window.tenant().get();
      window.close();
    });
    EXPECT_TRUE(until([&] { return message.second; }));
    return message;
  }

  // A list, because tests keep references to their tracks while they add others, and each editor's
  // callback holds the address of its track. Neither would survive the moves of a growing vector.
  std::list<Track> tracks;
  Hand hand;
  // Matches just an empty line, so by default no warning is excused. Tests that provoke warnings
  // put a wider pattern here.
  std::string expectedInLog = "^$";
};

TEST_F(EditorInHost, ANewInstanceGetsAStackInWhichASequencerPlays) {
  Track& track = openTrack();
  EXPECT_EQ(track.stack()->stackCtlr().numModules(), 2);
  EXPECT_TRUE(track.instance->getFlags() & kPluginHasModel);
  addSequencer(track);
  track.playing = true;
  EXPECT_TRUE(until([&] { return track.notesBegun >= 2; }));
  savePicture(track.root().window(), "first");
  EXPECT_TRUE(track.panel(kOutput)->out<KVView>("_midiOutMenu").hidden());
  track.inEditor([&] { track.stack()->tabNavigation(); });
  settle();
  savePicture(track.root().window(), "routing");
  track.inEditor([&] { track.rack().showBrowser(true); });
  savePicture(track.root().window(), "browser");
}

TEST_F(EditorInHost, AStateIsNotReplacedByAnEditorThatOpensAtOnce) {
  Track& first = openTrack();
  addSequencer(first);
  first.inEditor([&] { first.stack()->updateGroupName("Bass", first.stack()->groupColor()); });
  // The state is taken with the editor closed and after a pause, so that the new name has arrived
  // in the instance.
  first.editor = nullptr;
  settle();
  const auto state = first.instance->getState(0);

  // Tries both orders: the state comes to an editor that is just opening, or the editor opens
  // right after the state. Either way the stack a new instance would get must not win or come on
  // top: one group, named Bass, with the usual two modules and the sequencer.
  for (const bool editorFirst : {false, true}) {
    Track& track = addTrack();
    if (editorFirst) track.open();
    track.instance->setState(state);
    if (!editorFirst) track.open();
    EXPECT_TRUE(until([&] { return track.panel(kMonoNote); }));
    settle();
    EXPECT_EQ(track.rack().numGroups(), 1);
    EXPECT_EQ(track.stack()->groupName(), "Bass");
    EXPECT_EQ(track.stack()->stackCtlr().numModules(), 3);
  }
}

TEST_F(EditorInHost, ShowsTheStackOnceHoweverOftenItOpensOrIsLoaded) {
  Track& track = openTrack();
  const auto empty = track.instance->getState(0);
  addSequencer(track);
  const auto withSequencer = track.instance->getState(0);
  track.instance->setState(empty);
  EXPECT_TRUE(until([&] { return track.panel(kOutput) && !track.panel(kMonoNote); }));
  // No turn passes within this loop, so the editors opened in the first four rounds are closed
  // before they have shown anything. The five loads must still end in one group with three
  // modules, not in a group for each.
  for (int i = 0; i < 5; ++i) {
    track.editor = nullptr;
    track.instance->setState(withSequencer);
    track.open();
  }
  EXPECT_TRUE(until([&] { return track.panel(kMonoNote); }));
  settle();
  EXPECT_EQ(track.rack().numGroups(), 1);
  EXPECT_EQ(track.stack()->stackCtlr().numModules(), 3);
}

TEST_F(EditorInHost, ABadStateIsToldToItsOwnInstanceEvenIfThatOpensLater) {
  // Excuses each line that is not empty, since the broken states below are logged too.
  expectedInLog = ".";
  // This track is not used again; it is there so that the message could come up in the wrong
  // editor.
  openTrack();
  Track& track = openTrack();
  auto state = track.instance->getState(0);
  state.at(0) = 'x';
  // In the second round the state is refused while no editor is open, so the message has to be
  // kept until the instance gets one.
  for (const bool isOpen : {true, false}) {
    if (!isOpen) track.editor = nullptr;
    EXPECT_FALSE(track.instance->setState(state));
    if (!isOpen) {
      settle();
      track.open();
    }
    const auto [text, tenant] = readMessage();
    EXPECT_THAT(text, testing::HasSubstr("2003"));
    EXPECT_EQ(tenant, track.root().window().tenant().get());
  }
  settle();  // nobody would close a second one
}

TEST_F(EditorInHost, TwoEditorsKeepApart) {
  Track &one = openTrack(), &other = openTrack();
  const float before = other.volume().floatValue();
  hand.press(one.volume(), {200, 8});
  hand.moveTo(one.volume(), {60, 8});
  hand.release();
  const float moved = one.volume().floatValue();
  EXPECT_NE(moved, before);
  one.editor = nullptr;  // at once: the move has left with the mouse's event
  addSequencer(other);
  // Nothing may have crossed over: the other editor keeps its volume, while the first, opened
  // anew, has the moved one and no sequencer.
  EXPECT_EQ(other.volume().floatValue(), before);
  EXPECT_FLOAT_EQ(open(one).volume().floatValue(), moved);
  EXPECT_FALSE(one.panel(kMonoNote));
}

TEST_F(EditorInHost, TheHostMayDeleteTheInstanceFromInsideItsDialog) {
  Track &doomed = openTrack(), &other = openTrack();
  const std::weak_ptr<PluginInstance> instance = doomed.instance;
  // This runs inside the dialog's own event handling. Dropping the host's reference here must not
  // destroy the instance yet, as code further up the call stack still needs it; only once the
  // dialog has returned may it expire.
  hand.inNextDialog([&](ui::Window&) {
    doomed.editor = nullptr;
    doomed.instance = nullptr;
    EXPECT_FALSE(instance.expired());
  });
  hand.choose(doomed.button("Menu"), "Edit Stack...");
  EXPECT_TRUE(until([&] { return instance.expired(); }));
  // The dialog has to go with its instance, which leaves just the other editor's window.
  EXPECT_EQ(Hand::windows().size(), 1u);
  addSequencer(other);
}

TEST_F(EditorInHost, TheControllerSetupIsFreeAgainWhenItsEditorCloses) {
  Track &one = openTrack(), &other = openTrack();
  const auto showsSetup = [](Track& t) { return t.root().remoteSetupCtlr() && t.root().remoteSetupCtlr()->visible(); };
  hand.choose(one.button("Menu"), "Controller Setup...");
  ASSERT_TRUE(until([&] { return showsSetup(one); }));
  one.editor = nullptr;
  // If the closed editor still held the setup, the other one could not show it.
  settle();
  hand.choose(other.button("Menu"), "Controller Setup...");
  EXPECT_TRUE(until([&] { return showsSetup(other); }));
}

TEST_F(EditorInHost, TheMenuUndoesAndBringsAnotherStack) {
  Track& track = openTrack();
  addSequencer(track);
  const float before = track.volume().floatValue();
  hand.press(track.volume(), {200, 8});
  hand.moveTo(track.volume(), {60, 8});
  hand.release();
  // The menu item carries the name of the step, so the title is taken from the undo list.
  hand.choose(track.button("Menu"), "Undo " + track.rack().undoList().undoTitle());
  EXPECT_TRUE(until([&] { return track.volume().floatValue() == before; }));

  const std::string path = quarlo_model::KaleiFileUtils::libraryExportPathForStack("", "Shared");
  track.inEditor([&] { track.stack()->exportGroupWithName("Shared", "", " "); });
  ASSERT_TRUE(until([&] { return std::filesystem::exists(path); }));
  Track& other = openTrack();
  other.inEditor([&] { other.rack().importStackWithPath(path); });
  // The imported stack has to take the place of the default one, so there is still one group, now
  // with a sequencer.
  EXPECT_TRUE(until([&] { return other.panel(kMonoNote) && !other.rack().stacksAreCovered(); }));
  EXPECT_EQ(other.rack().numGroups(), 1);
  std::filesystem::remove(path);
}

TEST_F(EditorInHost, TheSizeIsTheHostsToGiveAndStaysWithTheStack) {
  Track& track = openTrack();
  const auto hasSize = [&](Track& t, ui::Size size) { return until([&] { return t.root().window().size() == size; }); };
  track.grantsSizes = false;
  hand.click(track.button("Wider"));
  settle();
  // One step wider is 150 more than 989. The host has refused it, so the request is on record but
  // the editor's size is still the default value.
  EXPECT_THAT(track.asked, testing::ElementsAre(EditorSize{1139, 655}));
  EXPECT_EQ(track.editor->size(), EditorSize());
  track.grantsSizes = true;
  // Each click goes on from the size before it: 989 x 655 becomes 989 x 581, then 1139 and 1289
  // wide.
  for (const auto& [button, size] :
       {std::pair<const char*, ui::Size>{"Shorter", {989, 581}}, {"Wider", {1139, 581}}, {"Wider", {1289, 581}}}) {
    hand.click(track.button(button));
    EXPECT_TRUE(hasSize(track, size)) << button;
    savePicture(track.root().window(), std::to_string(int(size.w)));
  }
  track.editor = nullptr;
  EXPECT_TRUE(hasSize(open(track), {1289, 581}));
  EXPECT_EQ(track.editor->size(), (EditorSize{1289, 581}));

  // As from another machine, or a damaged state
  track.inEditor([&] {
    track.stack()->setIntProperty(quarlo_event::kGroupAuWindowWidth, 2'000'000'000);
    track.stack()->setIntProperty(quarlo_event::kGroupAuWindowHeight, 1);
  });
  track.editor = nullptr;
  // The width is cut down to the screen's, and the height of 1 is raised to the least, 581.
  EXPECT_TRUE(hasSize(open(track), {ui::App::screenSize().w, 581}));
}

TEST(EditorSizes, StepWithinTheirLimits) {
  // The first size is the largest allowed, the second what stepping keeps free of it: 1400 - 50 =
  // 1350 and 900 - 120 = 780. A size already beyond that stays as it is when stepped up.
  const EditorSizes sizes{{1400, 900}, {50, 120}};
  EXPECT_EQ(sizes.stepped({1000, 650}, -1, -1), (ui::Size{989, 581}));
  EXPECT_EQ(sizes.stepped({1289, 655}, 1, 1), (ui::Size{1350, 780}));
  EXPECT_EQ(sizes.stepped({1400, 900}, 1, 1), (ui::Size{1400, 900}));
  // A height that differs by only 6 keeps its old value, while the 150 in width is taken over.
  EXPECT_EQ(sizes.following({989, 655}, {1139, 661}), (ui::Size{1139, 655}));
  // Where the largest size is smaller than the least one, the least wins.
  EXPECT_EQ((EditorSizes{{800, 500}, {}}.limited({5000, 5000})), EditorSizes::kLeast);
}

TEST_F(EditorInHost, TheInstrumentHasItsOwnOutputAndSettings) {
  Track& track = openTrack(kAuInstrumentBuild);
  addSequencer(track);
  EXPECT_TRUE(track.panel(kMonoNote)->out<KVView>("_playStopMBtn").hidden());
  EXPECT_EQ(track.panel(kOutput)->out<KVMenuButton>("_midiOutMenu").selectedItemTitle(), "None");
  // Without a source of its own the instance answers null, and there is no title to look for.
  if (const std::string* source = track.instance->getOwnMidiSourceName()) {
    EXPECT_TRUE(
        firstIn<KVLabel>(track.view(), [&](auto& l) { return l.stringValue() == "Main MIDI Out: " + *source; }));
  }
  savePicture(track.root().window(), "instrument");

  track.inEditor([&] { track.rack().setupMidiPrefsWithModuleCtlr(*track.panel(kMonoNote)); });
  EXPECT_TRUE(Hand::window("MIDI Settings"));

  constexpr int kAutoAssignTag = -203, kChannelTag = -202;
  // Both rounds make the same choices, with Cancel first. The settings must still be off when the
  // second round begins, so only OK can have brought in what is checked after the loop.
  for (const char* answer : {"Cancel", "OK"}) {
    hand.click(track.button("Prefs"));
    ui::Window& prefs = *Hand::window("Preferences");
    hand.choose(*findIn<KVMenuButton>(*prefs.contentView(), kAutoAssignTag), "On");
    hand.choose(*findIn<KVMenuButton>(*prefs.contentView(), kChannelTag), "3");
    savePicture(prefs, "prefs");
    EXPECT_EQ(track.stack()->stackSettings().presets.on, 0);
    track.inEditor([&] { hand.pressButton(prefs, answer); });
    EXPECT_FALSE(prefs.visible());
  }
  track.editor = nullptr;
  // The menu counts channels from 1 and the settings from 0, so "3" is stored as 2.
  EXPECT_EQ(open(track).stack()->stackSettings().presets.channel, 2);
  EXPECT_EQ(platform::Settings().flag("SchedulingAutoAdjust"), false);
}

TEST_F(EditorInHost, TheGrooveIsTheStacks) {
  constexpr int kGrooveTag = 109;
  Track& track = openTrack();
  track.inEditor([&] { track.rack().viewChangedFloatValue(kGrooveTag, 40); });
  // The number box belongs to a new editor, so the value must have been kept outside the one that
  // set it.
  track.editor = nullptr;
  EXPECT_EQ(findIn<KVNumberBox>(open(track).view(), kGrooveTag)->floatValue(), 40);
}

TEST_F(EditorInHost, TheHeaderTellsOfAutomation) {
  Track& track = openTrack();
  const auto shows = [&](const char* text) {
    return until([&] { return firstIn<KVLabel>(track.view(), [&](auto& l) { return l.stringValue() == text; }); });
  };
  track.inEditor(
      [&] { track.rack().sendEvent(quarlo_event::kToggleRtaRecording, nullptr, nullptr, track.root().engineEid()); });
  // Recording waits for the host: it is only queued while the transport stands, begins when it
  // runs, and the label goes when it stops.
  EXPECT_TRUE(shows("RTA QUEUED"));
  track.playing = true;
  EXPECT_TRUE(shows("RTA REC"));
  savePicture(track.root().window(), "recording");
  track.playing = false;
  EXPECT_TRUE(until(
      [&] { return !firstIn<KVLabel>(track.view(), [](auto& l) { return l.stringValue().starts_with("RTA "); }); }));
}

TEST_F(EditorInHost, ASamplersFileComesBackWithTheState) {
  const ScratchFolder folder;
  // A constant level makes the wave easy to judge: a high just below 0.5 in its last column shows
  // that the file was read to its end.
  writeSoundFile(folder / "a.wav", std::vector(50000, 0.5f), 44100);
  const auto waveIn = [&](Track& track) -> KVAudioWaveView& {
    // Looked up anew on each turn, because the panel and its buffers come some time after the
    // module is inserted.
    const auto sampler = [&] { return as<KCMultiSamplerCtlr>(track.panel("Qz05_LiveSampler")); };
    EXPECT_TRUE(until([&] { return sampler() && sampler()->numBuffers(); }));
    return sampler()->ctlrForBufferNum(0)->audioWaveView();
  };
  const auto showsFile = [&](Track& track) {
    KVAudioWaveView& wave = waveIn(track);
    return until([&] {
      // Draws the wave into a recording canvas before its columns are read, so the test need not
      // wait for the window to paint.
      track.inEditor([&] { ui::RecordCanvas::of(wave); });
      return !wave.columns().empty() && wave.columns().back().high > 0.49;
    });
  };
  Track& first = openTrack();
  first.inEditor([&] { first.rack().insertModuleWithRef("Qz05_LiveSampler", 1, 0); });
  KVAudioWaveView& wave = waveIn(first);
  first.inEditor(
      [&] { wave.delegate()->viewChangedIndexDraggedFilesFromBrowser(wave.tag(), 0, {folder / "a.wav"}, false); });
  EXPECT_TRUE(showsFile(first));

  Track& second = addTrack();
  // The second track has never seen the file, so all it knows of it comes from the state.
  second.instance->setState(first.instance->getState(0));
  EXPECT_TRUE(showsFile(open(second)));
}

// No panel counts on a project around it.
TEST_F(EditorInHost, EveryModuleHasItsPanelSlow) {
  using namespace quarlo_model;
  expectedInLog = "^. [2-5][0-9]]";  // the engine's lines are the modules' own matter
  Track& track = openTrack();
  track.playing = true;
  for (const LibraryCategory& category : libraryCategories()) {
    for (const LibraryEntry& entry : category.entries) {
      if (entry.flags & kHiddenEntry || entry.setting) continue;
      track.inEditor([&] { track.rack().insertModuleWithRef(entry.refString, 1, 0); });
      ASSERT_TRUE(until([&] { return track.panel(entry.refString); })) << entry.refString;
      // The panel has been built for a module that was just inserted; opening again builds it for
      // one that is already there.
      track.editor = nullptr;
      open(track);
      ASSERT_TRUE(track.panel(entry.refString)) << entry.refString;
      // Takes the module out again, so that the next one does not find it in the stack.
      track.inEditor([&] { track.stack()->deleteModule(track.panel(entry.refString)->moduleEid()); });
    }
  }
}

}  // namespace
