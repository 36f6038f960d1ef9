// The library's editor in a host without a toolkit, worked from outside. Such a test starts itself again below a
// display of its own.
#include <gmock/gmock.h>
#include <malloc.h>

#include <clocale>
#include <random>

#include "hosts/au_host.h"
#include "hosts/vst_host.h"
#include "support/host_window.h"
#include "support/own_display.h"
#include "support/realtime_guard.h"
#include "support/test_data.h"

namespace {

struct HostWithWindow : VstHost {
  explicit HostWithWindow(int x = 0, int y = 0)
      : VstHost(builtFile("plugins/KaleidorumVST.so")), window(989, 655, x, y) {
    // Grants each size the library asks for by resizing the window at once.
    onResize = [this](int width, int height) {
      askedOn = std::this_thread::get_id();
      window.resize(width, height);
      return true;
    };
  }
  ~HostWithWindow() { close(); }  // before its window goes

  // The window's id itself travels in the pointer argument, not the address of a variable that
  // holds it.
  bool openEditor() { return call(vst::kOpenEditor, reinterpret_cast<void*>(window.id())); }
  // Takes right and bottom as width and height, which holds for a rectangle that begins at 0, 0.
  std::pair<int, int> editorSize() {
    vst::Rect* rect = nullptr;
    call(vst::kGetEditorRect, &rect);
    return {rect->right, rect->bottom};
  }
  // Counts rounds, not time: each renders 64 frames, gives the editor an idle call and sleeps for
  // at least a millisecond, so the real limit is longer. The condition is asked once more after
  // the last round.
  bool idleUntil(const std::function<bool()>& holds, int milliseconds = 20000) {
    for (int i = 0; i < milliseconds && !holds(); ++i) {
      render(64);
      call(vst::kEditorIdle);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return holds();
  }
  void idle(int milliseconds) {
    idleUntil([] { return false; }, milliseconds);
  }
  // The chunk is empty until the new stack exists. The extra half second gives the editor time to
  // show it before a test clicks at fixed places.
  void openOnNewStack() {
    ASSERT_TRUE(openEditor());
    ASSERT_TRUE(idleUntil([this] { return !getChunk().empty(); }));
    idle(500);
  }
  // Again and again: on a busy machine the library may not be there yet.
  void dragSequencerIn(const HostWindow& editor, const std::function<size_t()>& sizeOfState) {
    // The size is noted once, before the first drag, and a state more than 1000 bytes larger
    // counts as the sequencer's arrival. As this is asked before each further drag, one that came
    // late does not get a second one beside it.
    const auto arrived = [&, before = sizeOfState()] { return sizeOfState() > before + 1000; };
    for (int tries = 0; tries < 5 && !arrived(); ++tries) {
      editor.drag(90, 90, 500, 300);
      idleUntil(arrived, 3000);
    }
    ASSERT_TRUE(arrived());
    idle(300);
  }
  void dragSequencerIn() {
    dragSequencerIn(window, [this] { return getChunk().size(); });
  }

  HostWindow window;
  std::atomic<std::thread::id> askedOn;
};

// The stack is switched off inside a note.
template <class Host>
void expectNoNoteAfterPower(Host& host, const HostWindow& editor) {
  host.play();
  host.run(1024);
  ASSERT_EQ(notesLeftOn(host.played), 1);
  editor.hand(228, 69, "click 1");
  // Renders only one frame each 10 ms. 1024 + 1500 = 2524 frames stay below the 3000 or so that a
  // note lasts, so it cannot have ended by itself.
  for (int i = 0; i < 1500 && notesLeftOn(host.played); ++i) {
    host.render(1);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  EXPECT_EQ(notesLeftOn(host.played), 0);
}

// Linux keeps one entry for each thread in this folder.
size_t numThreadsOfProcess() {
  const std::filesystem::directory_iterator tasks("/proc/self/task");
  return size_t(std::distance(begin(tasks), end(tasks)));
}

// The tests named here are marked DISABLED_, so a plain run, which may have no display, passes
// over them.
TEST(EditorOnDisplay, PassesSlow) { EXPECT_TRUE(passOnOwnDisplay("EditorOnOwnDisplay.*")); }

TEST(EditorOnDisplay, KeepsToItsOwnToolkit) { EXPECT_TRUE(passOnOwnDisplay("EditorBesideOtherToolkit.*")); }

TEST(EditorOnDisplay, WithoutOneTheHostGoesOn) {
  unsetenv("DISPLAY");
  VstHost host(builtFile("plugins/KaleidorumVST.so"));
  // The call has to answer 0, and a host that goes on to idle, close and render regardless must
  // still be served.
  EXPECT_EQ(host.call(vst::kOpenEditor, reinterpret_cast<void*>(1)), 0);
  host.call(vst::kEditorIdle);
  host.call(vst::kCloseEditor);
  host.render(256);
  EXPECT_EQ(host.out[0][0], 0);
}

// The host's own symbols come first wherever a library asks for one of that name.
TEST(EditorBesideOtherToolkit, DISABLED_ShowsAFileDialog) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "the sanitizer allows no library to keep to its own symbols";
#endif
  // RTLD_GLOBAL and the place before the host both matter: the other toolkit's symbols have to be
  // there already when the plugin is loaded.
  ASSERT_TRUE(dlopen(builtFile("tests/other_toolkit.so").c_str(), RTLD_NOW | RTLD_GLOBAL)) << dlerror();
  HostWithWindow host;
  host.openOnNewStack();
  host.dragSequencerIn();
  // The keys count entries from the lower end of the menu, so a change there moves the target.
  host.window.hand(30, 15, "click 1 sleep 0.3 key Up Up Up Up Up Return");  // Import Module...
  host.idle(500);
  EXPECT_EQ(std::system("xdotool search --name 'Choose A Module File'"), 0);
  // One of its windows may be gone before the key is up.
  [[maybe_unused]] const int ignored = std::system("xdotool search --name 'Choose A Module File' key Escape");
  host.idle(200);
  host.dragSequencerIn();
}

TEST(EditorOnOwnDisplay, DISABLED_ASequencerDraggedInPlaysInTime) {
  constexpr int kBeat = 24000;
  setenv("LC_ALL", "C.UTF-8", true);  // which the toolkit would make the process's
  // Captures from before the library is loaded until the sequencer is in, since a plugin has no
  // business writing to its host's output.
  testing::internal::CaptureStdout();
  HostWithWindow host;
  host.openOnNewStack();
  EXPECT_EQ(host.editNotices, 0);
  host.dragSequencerIn();
  EXPECT_TRUE(host.idleUntil([&] { return host.editNotices > 0; }));
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
  // With a null pointer setlocale only tells the current locale, which must still be the one a
  // process starts with, despite LC_ALL.
  EXPECT_STREQ(std::setlocale(LC_ALL, nullptr), "C");

  std::mt19937 random(1);
  // The 0 stands for blocks of changing length, 0 to 1499 frames, the same on each run because the
  // seed is fixed.
  for (const int blockSize : {512, 441, 100, 7, 1, 4096, 0}) {
    host.play();
    while (host.frame < 3.5 * kBeat) host.render(blockSize ? blockSize : int(random() % 1500));
    const auto ons = framesOf(host.played, 0x90), offs = framesOf(host.played, 0x80);
    ASSERT_EQ(ons.size(), 4u) << blockSize;
    ASSERT_EQ(offs.size(), 4u) << blockSize;
    for (size_t i = 0; i < 4; ++i) {
      // A note may begin up to 16 frames after its beat, so the second one lies between 24000 and
      // 24016. Its end comes 3000 frames later, with up to 32 to spare.
      EXPECT_NEAR(double(ons[i] - int64_t(i) * kBeat), 8, 8) << blockSize;
      EXPECT_NEAR(double(offs[i] - int64_t(i) * kBeat - 3000), 16, 16) << blockSize;
    }
    host.stop();
    host.idle(20);
  }

  // From beat 7.5 the next beat is 12000 frames away, and the run ends at 12100, inside the note.
  // The note-off must come with the first frame after the stop.
  host.play(7.5);
  host.run(kBeat / 2 + 100);
  host.stop();  // inside the note
  host.render(1);
  EXPECT_THAT(framesOf(host.played, 0x90), testing::ElementsAre(testing::AnyOf(12000, 12008, 12016)));
  EXPECT_THAT(framesOf(host.played, 0x80), testing::ElementsAre(12100));

  // While it tells the editor of steps and meters
  host.play();
  host.idle(300);
  RealtimeFaults faults;
  // The scope surrounds just the call into the plugin, so what the host around it does is not
  // counted as a fault.
  host.watch = [&](const std::function<void()>& call) {
    const RealtimeScope realtime(faults);
    call();
  };
  host.send({{3, {0x90, 60, 100}}, {50, {0x80, 60, 0}}});
  host.idle(1000);
  host.watch = nullptr;
  EXPECT_EQ(faults.total(), 0);
  expectNoNoteAfterPower(host, host.window);
}

TEST(EditorOnOwnDisplay, DISABLED_TheSizeGoesBothWaysAndTheSpaceBarToTheHost) {
  HostWithWindow host;
  host.openOnNewStack();
  host.window.hand(928, 15, "click 1");  // wider
  EXPECT_TRUE(host.idleUntil([&] { return host.editorSize() == std::pair(1139, 655); }));
  host.idle(200);
  host.window.resize(1200, 700);
  EXPECT_TRUE(host.idleUntil([&] { return host.editorSize() == std::pair(1200, 700); }));
  host.window.hand(800, 400, "click 1 sleep 0.1 key space");
  // The captured count adds up what each round brings, until one press has reached the host's
  // window.
  EXPECT_TRUE(host.idleUntil([&, presses = 0]() mutable { return (presses += host.window.takeKeyPresses()) == 1; }));
  host.idle(100);

  HostWithWindow other;
  other.setChunk(host.getChunk());
  other.openEditor();
  EXPECT_TRUE(other.idleUntil([&] { return other.editorSize() == std::pair(1200, 700); }));
}

TEST(EditorOnOwnDisplay, DISABLED_AnInstanceEndsInItsMenuOrDialogAndTheOtherGoesOn) {
  // Stands at 600, 340, which leaves free the corner where the menu of the others is clicked.
  HostWithWindow other(600, 340);
  other.openOnNewStack();
  // The first instance ends with its menu open, the second with the dialog that the menu's second
  // entry brings up.
  for (const char* actions : {"click 1", "click 1 sleep 0.3 key Down Down Return"}) {
    HostWithWindow doomed;
    doomed.openOnNewStack();
    doomed.window.hand(30, 15, actions);
    doomed.idle(200);
  }
  other.dragSequencerIn();
}

// Each library has its own copy of our code, and all share the one thread.
TEST(EditorOnOwnDisplay, DISABLED_AllLibrariesShowEditorsInOneProcess) {
  constexpr uint32_t kController = 10008, kTopView = 10009;
  for (const std::string name : {"KaleidorumAU", "KaleidorumAUMX"}) {
    HostWithWindow vst(600, 340);
    vst.openOnNewStack();
    HostWindow window(989, 655);
    AuHost unit(builtFile("plugins/" + name + ".so"), name);
    ASSERT_EQ(unit.call(au::kInitialize), au::kOk);
    unit.set(kTopView, window.id());
    ASSERT_TRUE(unit.get<void*>(kController).value_or(nullptr));
    // Only the VST host gives idle calls here, and they have to serve the unit's editor as well.
    ASSERT_TRUE(vst.idleUntil([&] { return !unit.save().empty(); }));
    vst.idle(500);
    vst.dragSequencerIn(window, [&] { return unit.save().size(); });
    expectNoNoteAfterPower(unit, window);

    window.hand(30, 15, "click 1 sleep 0.3 key Down Down Return");  // a dialog
    unit.close();
    // The window overlaps the VST host's and would otherwise catch part of the drag that follows.
    window.hide();
    vst.dragSequencerIn();
  }
}

TEST(EditorOnOwnDisplay, DISABLED_ManyRoundsLeaveThreadsAndMemoryLevel) {
  HostWithWindow first;  // it keeps the dispatcher, and with it all that the others might leave there
  first.openOnNewStack();
  first.dragSequencerIn();
  const std::vector<uint8_t> state = first.getChunk();
  const auto rounds = [&](int count) {
    for (int i = 0; i < count; ++i) {
      HostWithWindow host;
      host.setChunk(state);
      ASSERT_TRUE(host.openEditor());
      host.idle(i % 10 * 10);  // it closes at every stage of its opening
      host.call(vst::kCloseEditor);
    }
  };
  // Adds the large blocks that are mapped on their own to those in the heap, so that big buffers
  // are not missed.
  const auto inUse = [] { return double(mallinfo2().uordblks + mallinfo2().hblkhd); };
  // The first 20 rounds fill what is set up once and then kept, so the measuring starts after
  // them.
  rounds(20);
  const size_t threads = numThreadsOfProcess();
  const double bytes = inUse();
  rounds(200);
  std::printf("threads %zu -> %zu, heap %.0f -> %.0f KB\n", threads, numThreadsOfProcess(), bytes / 1024,
              inUse() / 1024);
  EXPECT_LE(numThreadsOfProcess(), threads + 2);  // the toolkit's workers come and go
  // Over 200 rounds this allows about 5000 bytes for each.
  EXPECT_LT(inUse() - bytes, 1e6);
}

}  // namespace
