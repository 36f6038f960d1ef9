// The program as the panel of the real device library, which a host has loaded.
#include <algorithm>
#include <filesystem>

#include "model/library/module_library.h"
#include "model/media/files/file_header.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/modules/audio/sine_osc.h"
#include "model/modules/hosted/generic_au_module.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "oc_ctl/app/kc_panel_app_ctlr.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"
#include "oc_ctl/remote/kc_remote_setup_ctlr.h"
#include "oc_ctl/routing/kc_routing_ctlr.h"
#include "oc_ctl/support/agreement.h"
#include "oc_ctl/support/studio.h"
#include "platform/files.h"
#include "platform/sound_file.h"
#include "support/mixing_host.h"
#include "support/record_canvas.h"
#include "support/test_files.h"
#include "support/within.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"

namespace {

using quarlo_model::PanelApplication;

// Runs both ends on one thread: a host with the device library loaded, and the panel program that
// talks to it. Neither moves by itself, so run gives them turns: the host idles and renders, the
// panel exchanges messages, and the program handles what has arrived. Anything sent to the device
// is answered only after further turns, which is why the tests wait with run, settle or within
// before they look at a result.
class DevicePanel : public Studio {
 protected:
  DevicePanel() {
    // The host sits in an optional so that this setting is stored before it is made, and so that a
    // test can take the host away.
    platform::Settings().set("EnableExtras", true);
    host.emplace();
  }
  ~DevicePanel() override { killPanel(); }

  void hostTurn() {
    // Tests that have dropped the host still come through here, from run and from killPanel.
    if (!host) return;
    host->idle();
    host->run();
    // Events for the host are added up by type over the whole test, not just for one turn.
    for (unsigned i = 0; i < host->output.eventCount; ++i) ++sentToHost[host->events[i].type];
  }
  void run(double seconds) override {
    constexpr int kTurnsPerTick = 3;
    // The time is rounded to whole ticks, with at least one, so even run(0) moves both ends on.
    for (int ticks = std::max(1, int(seconds / KCMainCtlr::kTickSeconds + 0.5)); ticks > 0; --ticks) {
      for (int i = 0; i < kTurnsPerTick; ++i) {
        hostTurn();
        // Alternating turns within a tick let a request reach the device and its answer come back
        // before the program looks for events.
        panel->exchange();
      }
      // While a modal dialog is open the program handles no events, but messages go on being
      // exchanged.
      if (!ui::App::modal()) program->handleDomainEvents();
    }
    ui::App::pump();
  }
  // An ASSERT leaves only the function it stands in. Callers therefore wrap this in
  // ASSERT_NO_FATAL_FAILURE, or they would go on without a program.
  void startPanel(const std::string& project = {}) {
    // The host needs turns while the panel attaches, and as both share this thread it gets them
    // through the callback.
    panel = PanelApplication::attach([this] { hostTurn(); });
    ASSERT_TRUE(panel);
    makeWindows(project);
    ASSERT_TRUE(within(60, [&] { return settle(), program->sessionCtlr() && session().window().visible(); }));
  }
  // Kept apart from startPanel for the test in which no session ever appears. The panel's domain
  // is entered before the program is made, since the program creates its objects in it.
  void makeWindows(const std::string& project = {}) {
    scope = std::make_unique<quarlo_base::DomainScope>(panel->getUi());
    program = ui::make<KCPanelAppCtlr>(*panel);
    program->ended = [this] { ++numEnds; };
    program->start(project);
  }
  void killPanel() {  // nothing more reaches the device
    // The program holds a reference to the panel and has to go first. The host's turn at the end
    // lets the device notice the loss. Tests may call this themselves, and the destructor then
    // does so once more.
    endProgram();
    panel = nullptr;
    hostTurn();
  }
  void add(const std::string& refString) {
    rack().insertModuleWithRef(refString, -1, 0);
    program->finishPass();
    // The editor appears only after the device has answered, so a limited number of rounds is
    // allowed for it.
    for (int i = 0; i < 20 && !editor(refString); ++i) settle();
    ASSERT_TRUE(editor(refString)) << refString;
  }
  static void installAmplifier() {
    // LV2_PATH must be set in the environment. The link is made once and found again by later
    // tests.
    const std::filesystem::path bundle = std::filesystem::path(std::getenv("LV2_PATH")) / "eg-amp.lv2";
    std::filesystem::create_directories(bundle.parent_path());
    if (!std::filesystem::exists(bundle)) std::filesystem::create_directory_symlink("/usr/lib/lv2/eg-amp.lv2", bundle);
  }
  void addTone() {
    add("Qz05_SineOsc");
    playToOutput(*editor("Qz05_SineOsc"), quarlo_module::SineOsc::kAudioOut);
    run(0.5);
    EXPECT_TRUE(host->sounds());
  }
  std::string saveAs(const std::string& name) {
    const std::string path = folder.path() + "/" + name + ".kmp";
    // The answer to the dialog is prepared first, because saveProjectAs opens it at once.
    hand.nameFileInDialog(path);
    program->saveProjectAs();
    run(1);
    EXPECT_FALSE(session().edited());
    // A file that can't be read gives an empty string, which then fails the caller's search for
    // its contents.
    return platform::readFile(path, 1 << 24).value_or("");
  }

  std::optional<MixingHost> host;
  std::unique_ptr<PanelApplication> panel;
  std::map<unsigned, int> sentToHost;
  int numEnds = 0;
};

TEST_F(DevicePanel, LeavesTheTransportToTheHost) {
  ASSERT_NO_FATAL_FAILURE(startPanel());
  KCTransportCtlr& bar = session().transportCtlr();
  EXPECT_FALSE(bar.out<KVLabel>("_rewireLabel").hidden());
  EXPECT_TRUE(bar.out<KVButton>("_extSyncBtn").hidden());
  bar.locateToBar(9);
  run(0.5);
  // Moving the song position in the panel must send the host nothing; the play request below is
  // the first event of all, and the only one.
  EXPECT_TRUE(sentToHost.empty());
  hand.key(session().window(), "Space");
  run(0.5);
  EXPECT_EQ(sentToHost, (std::map<unsigned, int>{{RW_PLAY_REQUEST, 1}}));
  savePicture("device-panel");
}

TEST_F(DevicePanel, SoundsInTheHostAndBringsItsProjectBack) {
  ASSERT_NO_FATAL_FAILURE(startPanel());
  addTone();
  saveAs("Tone");
  program->quit();
  run(0.5);
  EXPECT_EQ(numEnds, 1);
  // Quitting has to silence the device while the host itself keeps running.
  EXPECT_FALSE(host->sounds());
  killPanel();

  // The tone must come from the project file alone, as nothing is added to the second panel.
  ASSERT_NO_FATAL_FAILURE(startPanel(folder.path() + "/Tone.kmp"));
  run(0.5);
  EXPECT_TRUE(editor("Qz05_SineOsc"));
  EXPECT_TRUE(host->sounds());
}

TEST_F(DevicePanel, FindsNothingOfOneThatDied) {
  ASSERT_NO_FATAL_FAILURE(startPanel());
  addTone();
  program->editControllerSetup();
  run(0.5);
  ASSERT_TRUE(program->remoteSetupCtlr());
  rack().insertModuleWithRef("Qz05_DualLfo", -1, 0);  // the answer is on its way
  program->finishPass();
  // One exchange and one turn of the host carry the request over, but the panel dies before it
  // reads the answer. Neither that answer nor the old modules may turn up in the next panel.
  panel->exchange();
  hostTurn();
  killPanel();

  // The question comes up while the next panel starts, so its answer has to be waiting.
  hand.pressInDialog("Don't Recover");
  ASSERT_NO_FATAL_FAILURE(startPanel());
  add("Qz05_MonoNote");
  EXPECT_FALSE(host->sounds());
  EXPECT_FALSE(editor("Qz05_DualLfo"));
  const std::string file = saveAs("New");
  EXPECT_NE(file.find("Qz05_MonoNote"), std::string::npos);
  EXPECT_EQ(file.find("Qz05_SineOsc"), std::string::npos);
}

TEST_F(DevicePanel, RecoversWhatOneThatDiedHadNotSaved) {
  ASSERT_NO_FATAL_FAILURE(startPanel());
  addTone();
  // The tone was never saved, so what sounds further down can come only from the recovery.
  killPanel();

  hand.pressInDialog("Recover");
  ASSERT_NO_FATAL_FAILURE(startPanel());
  run(0.5);
  EXPECT_TRUE(host->sounds());
  saveAs("Tone");  // so that it is not offered again
}

TEST_F(DevicePanel, IsNotEndedByTheFarewellOfOneThatWasNeverGreeted) {
  {
    // The channel lives just for this block and closes after a single idle call of the host. The
    // farewell that follows must not be taken by the next panel as its own end.
    const auto impatient = platform::PanelChannel::attach(quarlo_model::EventPipe::kSignature);
    host->idle();
  }
  hostTurn();
  ASSERT_NO_FATAL_FAILURE(startPanel());
  EXPECT_EQ(numEnds, 0);
}

TEST_F(DevicePanel, IsTheOnlyOne) {
  ASSERT_NO_FATAL_FAILURE(startPanel());
  // A second panel gets null while the first is attached, and the first must still work
  // afterwards.
  EXPECT_FALSE(PanelApplication::attach([this] { hostTurn(); }));
  add("Qz05_MonoNote");
}

TEST_F(DevicePanel, AsksBeforeItQuitsForTheHost) {
  ASSERT_NO_FATAL_FAILURE(startPanel());
  add("Qz05_MonoNote");
  // Cancel leaves the panel running, so the same one can be asked again and then ends without
  // saving.
  for (const auto& [answer, ends] : {std::pair{"Cancel", 0}, {"Don't Save", 1}}) {
    hand.pressInDialog(answer);
    host->call<int32_t()>("RWDEFQuitPanelApp")();
    settle();
    run(0.5);
    EXPECT_EQ(numEnds, ends);
  }
}

TEST_F(DevicePanel, EndsWithTheHostAndOffersNoSave) {
  ASSERT_NO_FATAL_FAILURE(startPanel());
  add("Qz05_MonoNote");
  host.reset();
  hand.inNextDialog([&](ui::Window& dialog) {
    // There is an unsaved module, so the title shows that the notice of the lost device came up
    // and not a question about saving.
    EXPECT_EQ(dialog.title(), "ReWire");
    savePicture(dialog, "device-gone");
    hand.pressButton(dialog, "Ok");
  });
  settle();
  settle();
  EXPECT_EQ(numEnds, 1);
}

TEST_F(DevicePanel, RefusesADeviceOfAnotherBuild) {
  // The test plays the device itself and opens the channel under the same signature, so the real
  // host has to be gone first.
  host.reset();
  constexpr unsigned kPipes[] = {1000};
  const auto other = platform::PanelChannel::create(quarlo_model::EventPipe::kSignature, kPipes);
  quarlo_model::EventPipe pipe(*other);
  panel = PanelApplication::attach([&] {
    // The callback also runs before the panel is connected, when there is nobody to send to.
    if (other->state() != platform::ChannelState::connected) return;
    quarlo_base::MemoryManager memory;
    quarlo_base::Domain domain(memory, quarlo_base::kDispatcherDomain);
    const quarlo_base::DomainScope inside(domain);
    // The version is one above the panel's own build, the smallest difference that has to be
    // refused.
    pipe.send(quarlo_event::StandardMessage::newStandardMsg(
        &memory, quarlo_event::kPanelVersion, {}, {}, nullptr,
        quarlo_base::Float::newFloat(&memory, quarlo_model::FileHeader::kBuildVersion + 1)));
    pipe.flush();
  });
  ASSERT_TRUE(panel);
  hand.pressInDialog("Ok");
  makeWindows();
  settle();
  EXPECT_EQ(numEnds, 1);
  uint8_t message[1000];
  // After the refusal the panel must have sent the device nothing at all.
  EXPECT_EQ(other->read(quarlo_model::EventPipe::kPipe, message), 0u);
}

TEST_F(DevicePanel, KeepsTheAudioPreferences) {
  const platform::Settings settings;
  settings.set({{"AudioInputDevice", "In"}, {"AudioOutputDevice", "Out"}, {"AudioBufferSize", 128}});
  ASSERT_NO_FATAL_FAILURE(startPanel());
  hand.inNextDialog([&](ui::Window& dialog) {
    savePicture(dialog, "device-preferences");
    hand.pressButton(dialog, "Save");
  });
  program->menuChosen(kPreferences);
  settle();
  // A stored control rate proves that the dialog did save, without which the unchanged audio
  // settings below would mean nothing.
  EXPECT_TRUE(settings.number("ControlRate"));
  EXPECT_EQ(settings.text("AudioInputDevice"), "In");
  EXPECT_EQ(settings.text("AudioOutputDevice"), "Out");
  EXPECT_EQ(settings.number("AudioBufferSize"), 128);
}

TEST_F(DevicePanel, DrawsASamplersWaveform) {
  writeSoundFile(folder / "a.wav", std::vector(50000, 0.5f), 44100);
  ASSERT_NO_FATAL_FAILURE(startPanel());
  ASSERT_NO_FATAL_FAILURE(add("Qz05_LiveSampler"));
  auto& sampler = as<KCMultiSamplerCtlr>(*editor("Qz05_LiveSampler"));
  // Buffers are reported by the device, so the sampler has none right after its editor opens.
  for (int i = 0; i < 100 && !sampler.numBuffers(); ++i) settle();
  KVAudioWaveView& wave = sampler.ctlrForBufferNum(0)->audioWaveView();
  wave.delegate()->viewChangedIndexDraggedFilesFromBrowser(wave.tag(), 0, {folder / "a.wav"}, false);
  // The columns are worked out by drawing, so the view is drawn to a recording canvas before the
  // last of them is read.
  const auto peak = [&] { return ui::RecordCanvas::of(wave), wave.columns().back().high; };
  for (int i = 0; i < 500 && peak() == 0; ++i) settle();
  EXPECT_NEAR(peak(), 0.5, 0.001);
}

TEST_F(DevicePanel, HostsAnLv2EffectAndBringsItBackSlow) {
  constexpr const char* kAmplifier = "aufx_vssx_pj2f";
  installAmplifier();
  const auto plays = [&] {
    return within(60, [&] {
      settle();
      // Three things have to come together: the editor is there, its preset button is shown, and
      // the host hears the tone.
      return editor(kAmplifier) && !editor(kAmplifier)->out<KVButton>("_loadPresetBtn").hidden() && host->sounds();
    });
  };
  ASSERT_NO_FATAL_FAILURE(startPanel());
  addTone();
  testing::internal::CaptureStdout();
  rack().insertModuleWithRef(kAmplifier, -1, 0);
  EXPECT_TRUE(plays());
  rack().insertModuleWithRef("Qz05_DlsSynth", -1, 0);
  EXPECT_TRUE(within(60, [&] { return settle(), editor("Qz05_DlsSynth"); }));
  run(0.5);
  savePicture("device-lv2");
  saveAs("Amplified");
  // The panel is ended before the log is taken, so errors during shutdown count as well.
  killPanel();
  const std::string log = testing::internal::GetCapturedStdout();
  EXPECT_EQ(log.find("ERR"), log.npos) << log;
  ASSERT_NO_FATAL_FAILURE(startPanel(folder.path() + "/Amplified.kmp"));
  ASSERT_TRUE(plays());
  // Sound alone could reach the host past the effect, so the connection from its output is checked
  // too.
  const auto ports = stack().routingCtlr().getModuleCtlrForRefString(kAmplifier);
  EXPECT_FALSE(ports->connectionsOf(quarlo_module::GenericAuModule::kAudioOut).empty());
}

TEST_F(DevicePanel, SlowEditsAPlugInThatPlaysInTheDevice) {
  constexpr const char* kAmplifier = "aufx_vssx_pj2f";
  constexpr unsigned kGain = 10000;
  installAmplifier();
  const auto waitFor = [&](auto done) { return within(60, [&] { return settle(), done(); }); };
  const auto openWindow = [&]() -> ui::Window* {
    // Null is returned if the editor or the window never comes, and the callers assert on it.
    if (!waitFor([&] { return editor(kAmplifier); })) return nullptr;
    settle();
    hand.click(editor(kAmplifier)->out<KVButton>("_editBtn"));
    const std::string title = "Kaleidorum : Stack 1 : Simple Amplifier";
    return waitFor([&] { return Hand::window(title); }) ? Hand::window(title) : nullptr;
  };
  const auto gainIn = [](ui::Window& window) { return allIn<KVNumberBox>(*window.contentView()).at(0); };

  ASSERT_NO_FATAL_FAILURE(startPanel());
  rack().insertModuleWithRef(kAmplifier, -1, 0);
  ui::Window* window = openWindow();
  ASSERT_TRUE(window);
  editor(kAmplifier)->setParam(3.f, kGain);
  // The value set in the rack has to travel to the plug-in in the device and back to its window.
  EXPECT_TRUE(waitFor([&] { return gainIn(*window)->floatValue() == 3; }));
  // The change to 3 may already have marked the project as edited. Clearing the mark means that
  // the wait below can be ended only by what is typed in the plug-in's window.
  session().setDocEdited(false);
  hand.click(*gainIn(*window));
  for (const char* key : {"-", "6", "Return"}) hand.key(*window, key);
  EXPECT_TRUE(waitFor([&] { return session().edited(); }));
  saveAs("Quiet");
  killPanel();

  ASSERT_NO_FATAL_FAILURE(startPanel(folder.path() + "/Quiet.kmp"));
  ASSERT_TRUE(window = openWindow());
  // The value typed in the window must have been saved with the project, not the 3 set before it.
  EXPECT_EQ(gainIn(*window)->floatValue(), -6);
  savePicture(*window, "device-unit-window");
  // The window may be gone once the module is deleted, so its title is kept to look for it.
  const std::string title = window->title();
  stack().deleteModule(editor(kAmplifier)->moduleEid());
  EXPECT_TRUE(waitFor([&] { return !Hand::window(title); }));
}

// An object that can't be written, or read, would only show as a control that stays empty.
TEST_F(DevicePanel, EveryModuleAndWindowIsUnderstoodAtBothEnds) {
  testing::internal::CaptureStdout();
  startPanel();
  host->input.playing = 1;
  for (const std::string& type : offeredModuleTypes()) {
    add(type);
    // A failed ASSERT in add ends only add, so the missing editor is skipped here and the other
    // types still get their turn.
    if (!editor(type)) continue;
    // Opening the details brings up controls that would otherwise never ask the device for
    // anything.
    editor(type)->setDetailVisible(true);
    run(0.5);
    stack().deleteModule(editor(type)->moduleEid());
    program->finishPass();
    settle();
  }
  for (const int command : {kControllerSetup, kAutomation, kSyncSetup, kDuplicateStack}) {
    program->menuChosen(command);
    run(0.5);
  }
  // The patchbay command opens a dialog, so the answer must be in place before it is chosen.
  hand.inNextDialog([&](ui::Window& dialog) { hand.pressButton(dialog, "Cancel"); });
  program->menuChosen(kPatchbaySetup);
  run(0.5);
  // Both ends are searched: the panel reports to standard output, the device to its log file.
  const std::string logs = testing::internal::GetCapturedStdout() +
                           platform::readFile(quarlo_model::KaleiFileUtils::getRWDLogfileBaseDir(), 1 << 26).value();
  // Without its comma, "MEM ERR" also tells an ordinary user that memory could not be locked.
  for (const char* trouble : {"can't be read", "K4RWD ERR", "K3_RWD", "no paramMeta", "MEM ERR,", "OOS:"})
    if (const size_t at = logs.find(trouble); at != std::string::npos) ADD_FAILURE() << logs.substr(at, 200);
}

}  // namespace
