// The program itself, as a musician starts it: on a display and a sound server, worked from outside by keys, and heard
// by another client.
#include <gmock/gmock.h>

#include <cmath>

#include "model/modules/audio/sine_osc.h"
#include "model/modules/midi/inserts/quantizers.h"
#include "model/rack/device/audio_unit_meta.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/support/studio.h"
#include "support/child_process.h"
#include "support/jack_listener.h"
#include "support/jack_server.h"
#include "support/lv2_folder.h"
#include "support/mixing_host.h"
#include "support/own_display.h"
#include "support/test_data.h"
#include "support/within.h"

namespace {

// Builds a song with the program inside the test, then starts the real program on that song as a
// child process. Members are destroyed in reverse order, so the child goes before the listener,
// the display and the server it uses.
class ProgramOverJack : public Studio {
 protected:
  using Message = JackListener::Message;
  static constexpr double kPatience = 30;  // seconds

  // Ends the inner program too, so the launched one has the song to itself.
  void saveSong() {
    saveProjectAs(song);
    endProgram();
  }
  // May be called again in the same test. The home folder is then kept, so what one run leaves
  // there is found by the next. A failure leaves only this function, which is why callers wrap it
  // in ASSERT_NO_FATAL_FAILURE.
  void launch(const std::string& firstWindow = "Song") {
    const std::string path = builtFile("kaleidorum"), home = folder.path() + "/home";
    std::filesystem::create_directory(home);
    running.emplace([&] {
      // Asks the kernel to kill the child if the test dies, so no program stays behind. The
      // setting survives the exec.
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      setenv("HOME", home.c_str(), 1);
      setenv("QT_QPA_PLATFORM", "xcb", 1);
      execl(path.c_str(), path.c_str(), song.c_str(), nullptr);
      // Reached only if the exec fails. _exit ends the child without running the exit handlers it
      // copied from the test.
      _exit(127);
    });
    if (within(kPatience, [&] { return onWindow(firstWindow, "windowfocus --sync"); })) return;
    const std::string log = "tail -n 30 '" + home + "'/.local/share/quarlo/Logs/*";
    FAIL() << "no window came" << (std::system(log.c_str()) == 0 ? "; its log is above" : ", and no log");
  }
  // The commands act on the window found, and the result is true only if the whole line succeeds.
  // Keys sent by press() go to whatever has the focus, so focus the right window here first.
  static bool onWindow(const std::string& title, const std::string& commands) {
    const std::string search = "xdotool search --onlyvisible --name '" + title + "'";
    return std::system((search + " " + commands + " >/dev/null 2>&1").c_str()) == 0;
  }
  static void press(const std::string& keys) { EXPECT_EQ(std::system(("xdotool key " + keys).c_str()), 0); }

  const std::string song = folder.path() + "/Song.kmp";
  JackServer server;
  OwnDisplay display;
  JackListener other;
  std::optional<ChildProcess> running;
};

TEST_F(ProgramOverJack, OpensPlaysSavesAndQuits) {
  startProgram();
  addModule("Qz05_MonoNote");
  // Prepared for the dialog that the new stack brings up.
  hand.pressInDialog("OK");
  program->menuChosen(kNewStack);
  program->finishPass();
  settle();
  addModule("Qz05_MonoNote");
  const std::string tone = folder.path() + "/tone.wav";
  ASSERT_EQ(std::system(("sox -n -r 48000 -c 1 '" + tone + "' synth 1 sine 440").c_str()), 0);
  KCModuleCtlr& synth = addModule("Qz05_AudioPlayer");
  hand.nameFileInDialog(tone);
  hand.click(synth.out<KVView>("loadSampleBtn"));
  saveSong();
  // The time of the test's own save, against which the save by the launched program is told apart.
  const auto written = std::filesystem::last_write_time(song);

  ASSERT_NO_FATAL_FAILURE(launch());
  ASSERT_TRUE(within(kPatience, [&] { return other.listenTo("Kaleidorum"); }));
  EXPECT_THAT(other.notes(), testing::IsEmpty());
  press("space");
  // Waits for notes and sound together, as the sequencers and the audio player must both be heard.
  ASSERT_TRUE(within(kPatience, [&] { return other.notes().size() >= 6 && other.peak() > 0.05f; }));
  // 0x90 is a note-on on the first channel, 0x3C is note 60 and 0x40 a velocity of 64.
  EXPECT_EQ(other.notes()[0], (Message{0x90, 0x3C, 0x40}));

  press("ctrl+s");
  EXPECT_TRUE(within(kPatience, [&] { return std::filesystem::last_write_time(song) != written; }));
  press("ctrl+q");
  EXPECT_TRUE(running->succeeds());
  // Read after quitting, so notes ended by the shutdown are counted. With 4 note-ons there must be
  // 8 messages in all.
  const auto notes = other.notes();
  EXPECT_EQ(std::ranges::count(notes, 0x90, [](auto& m) { return m[0]; }) * 2, std::ssize(notes)) << "each has ended";
}

// The server goes on without us, so that our device seems lost.
TEST_F(ProgramOverJack, SlowAPluginThatHangsCostsItsSoundNotTheWork) {
  const Lv2Folder units;
  units.addOwnPlugin("own");
  units.setFault("own", "hang in run");
  const std::string hangsNow = units.bundle("own") + "/now";
  makeUnits = [&] { return std::make_unique<platform::Lv2Catalogue>(units.setup()); };
  startProgram();
  const platform::UnitId unit = platform::lv2UnitId(platform::kInstrumentUnit, Lv2Folder::uriOf("own"));
  const std::string own = quarlo_model::AudioUnitMeta::getRefStringForCompDesc({unit.kind, unit.subtype, unit.maker});
  rack().insertModuleWithRef(own, -1, 0);
  ASSERT_TRUE(stepUntil([&] { return editor(own); }, [this] { settle(); }, kPatience));
  saveSong();
  // Opens the song in the test itself to count its stacks, and ends that program again so that a
  // launched one can follow.
  const auto numStacks = [this] {
    startProgram(song);
    const unsigned count = application->getEngine().getSession(0)->getNumGroups();
    endProgram();
    return count;
  };
  makeUnits = nullptr;
  const unsigned before = numStacks();
  // LV2_PATH has to be set already, as a string can't be made from a null pointer.
  const std::string others = std::getenv("LV2_PATH");
  // The launched program inherits this and so finds the plug-in by itself.
  setenv("LV2_PATH", std::filesystem::path(units.bundle("own")).parent_path().c_str(), 1);
  // A shared_ptr calls its deleter even for a null pointer, so the path is put back however the
  // test ends, including after a failed assertion.
  const std::shared_ptr<void> atTheEnd(nullptr, [&](void*) { setenv("LV2_PATH", others.c_str(), 1); });

  ASSERT_NO_FATAL_FAILURE(launch());
  // This stack is added after the song was saved, so it exists only as unsaved work.
  press("ctrl+t");
  ASSERT_TRUE(within(kPatience, [] { return onWindow("New Stack", "windowfocus --sync"); }));
  press("Return");
  // Gives the program time to take in the new stack before the plug-in hangs.
  std::this_thread::sleep_for(std::chrono::seconds(1));
  platform::writeFile(hangsNow, "");
  ASSERT_TRUE(within(kPatience, [] { return onWindow("Kaleidorum Error", "windowfocus --sync"); }));
  press("Return");
  ASSERT_TRUE(within(kPatience, [] { return onWindow("Song", "windowfocus --sync"); }));
  press("ctrl+q");
  EXPECT_TRUE(running->succeeds());

  // Otherwise the plug-in would hang again in the recovered project.
  platform::removeFile(hangsNow);
  ASSERT_NO_FATAL_FAILURE(launch("Recover Project"));
  press("Return");
  ASSERT_TRUE(within(kPatience, [] { return onWindow("Song", "windowfocus --sync"); }));
  press("ctrl+s");
  press("ctrl+q");
  EXPECT_TRUE(running->succeeds());
  // The one stack more is the unsaved one, recovered and then saved.
  EXPECT_EQ(numStacks(), before + 1);
}

// The device in a host that plays when it is asked to.
class PlayingHost {
 public:
  // Atomic, because turn() writes them on the host's thread while the test reads them.
  std::atomic<int> playRequests{0};
  std::atomic<bool> hasPanel{false}, sounds{false};

 private:
  // One round of the host, repeated with pauses of 5 ms. A play request sets the input that the
  // next round runs with, and the panel counts as open for as long as the device refuses to be
  // closed.
  void turn() {
    host_.idle();
    host_.run();
    for (const RwEvent& event : std::span(host_.events, host_.output.eventCount))
      if (event.type == RW_PLAY_REQUEST) host_.input.playing = 1, ++playRequests;
    sounds = host_.output.servedChannels[0] && host_.sounds();
    hasPanel = !host_.isCloseOk();
  }
  MixingHost host_;
  // Declared last, so the thread starts when the other members are ready and is gone before they
  // are.
  quarlo_model::PassThread thread_{std::chrono::milliseconds(5), [this] { turn(); }};
};

TEST_F(ProgramOverJack, IsThePanelOfItsDeviceWhileAHostRunsThat) {
  platform::Settings(folder.path() + "/settings").set("EnableExtras", true);
  startProgram();
  playToOutput(addModule("Qz05_SineOsc"), quarlo_module::SineOsc::kAudioOut);
  saveSong();
  const auto written = std::filesystem::last_write_time(song);
  setenv("XDG_CACHE_HOME", folder.path().c_str(), 1);  // the two meet there, whatever their homes are
  const std::shared_ptr<void> atTheEnd(nullptr, [](void*) { unsetenv("XDG_CACHE_HOME"); });
  // Built in place, since atomics can't be copied or moved. It runs before the launch, so that the
  // program finds a host waiting.
  std::optional<PlayingHost> host(std::in_place);

  ASSERT_NO_FATAL_FAILURE(launch());
  EXPECT_TRUE(host->hasPanel);
  EXPECT_FALSE(other.listenTo("Kaleidorum")) << "it has opened an audio device";
  // Killed outright, the program can't sign off, so the device has to notice by itself that its
  // panel is gone.
  running->killNow();
  ASSERT_TRUE(within(kPatience, [&] { return !host->hasPanel; }));

  ASSERT_NO_FATAL_FAILURE(launch());
  press("space");
  EXPECT_TRUE(within(kPatience, [&] { return host->playRequests && host->sounds; }));
  press("ctrl+s");
  EXPECT_TRUE(within(kPatience, [&] { return std::filesystem::last_write_time(song) != written; }));
  // One press of the space bar must lead to one request, not one for each round of the host.
  EXPECT_EQ(host->playRequests, 1);

  // With the host gone the program tells the user in a window, and quits properly once that is
  // answered.
  host.reset();
  ASSERT_TRUE(within(kPatience, [] { return onWindow("ReWire", "windowfocus --sync"); }));
  press("Return");
  EXPECT_TRUE(running->succeeds());
}

TEST_F(ProgramOverJack, QuantizesWhatAnotherProgramPlays) {
  constexpr int kMajor = 1;
  startProgram();
  hand.choose(editor("Qz05_GroupIn")->out<ui::View>("_midiInMenu"), "Keys");  // the first source, whatever its name
  addModule("Qz05_NoteQuantizer").setParam(kMajor, quarlo_module::Quantizer::kScale, 0);
  program->finishPass();
  settle();
  saveSong();

  // Plays note 61 over and over. C sharp isn't in C major, so the quantizer should turn it into
  // 62, which is 0x3E.
  const ChildProcess player([] { execlp("jack_midiseq", "jack_midiseq", "sq", "24000", "0", "61", "12000", nullptr); });
  // The player must be on the server before the launch, so that it is there as a source when the
  // program starts.
  ASSERT_TRUE(within(kPatience, [] { return std::system("jack_lsp | grep -q ^sq:") == 0; }));
  ASSERT_NO_FATAL_FAILURE(launch());
  ASSERT_TRUE(within(kPatience, [&] { return other.notes().size() >= 7; }));
  const auto notes = other.notes();
  // Messages must alternate strictly: note-on at even places, note-off at odd ones, both with the
  // quantized note, so that no note is left sounding.
  for (size_t i = 0; i < notes.size(); ++i)
    EXPECT_EQ(notes[i], (Message{uint8_t(i % 2 ? 0x80 : 0x90), 0x3E, 0x40})) << i;
  press("ctrl+q");
  EXPECT_TRUE(running->succeeds());
}

}  // namespace
