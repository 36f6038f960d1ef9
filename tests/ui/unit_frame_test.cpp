// A plug-in's own editor on a real display: the equaliser of Debian's x42-plugins.
#include "platform/ui/unit_frame.h"

#include <cmath>
#include <future>

#include "platform/ui/app.h"
#include "platform/ui/responder.h"
#include "platform/ui/timer.h"
#include "platform/ui/window.h"
#include "platform/units/lv2/lv2_unit.h"
#include "support/own_display.h"
#include "support/qt_app.h"

namespace ui {
namespace {

// A plain run skips the OwnEditor tests because of their DISABLED_ prefix; they are run from here,
// on a display of their own.
TEST(UnitFrames, PassOnARealDisplaySlow) { EXPECT_TRUE(passOnOwnDisplay("OwnEditor.*")); }

struct OwnEditor : QtTest {
  // The unit plays meanwhile, as the editor's windows are served.
  bool run(const std::string& script) {
    // The script gets its own thread because std::system blocks until the script ends, and the
    // editor could not answer the mouse if this thread stood still.
    auto done = std::async(std::launch::async, [&] { return std::system(script.c_str()); });
    Timer blocks(0.01, true, [this] {
      std::vector<float> in(480), out(480);
      // Each block holds 480 samples, 10 ms at 48000 a second, and the timer asks for one every
      // 0.01 s. The frame count goes on from block to block, so the 440 Hz sine has no jump
      // between them.
      for (float& sample : in) sample = 0.5f * float(std::sin(2 * M_PI * 440 * double(frames++) / 48000));
      const float* inputs[] = {in.data()};
      float* outputs[] = {out.data()};
      unit->process(inputs, outputs, unsigned(in.size()), {});
    });
    while (done.wait_for(std::chrono::seconds(0)) != std::future_status::ready) App::pump();
    return done.get() == 0;
  }
  bool hand(const std::string& moves) { return run("xdotool " + moves + " sleep 0.2"); }
  template <class Done>
  bool repeat(const std::string& moves, Done done) {  // the editor wakes when it will
    // The condition is asked before each try, so the gesture isn't sent again once it has worked.
    // With 0.2 s of sleep in each, 50 tries give the editor at least 10 s.
    for (int tries = 0; tries < 50 && !done(); ++tries) hand(moves);
    return done();
  }

  const std::shared_ptr<platform::Unit> unit =
      platform::openLv2Unit({"http://gareus.org/oss/lv2/fil4#mono", "", "/usr/lib/lv2/fil4.lv2"}, {}, {48000});
  long frames = 0;
};

TEST_F(OwnEditor, DISABLED_FillsItsWindowAndReachesItsUnitEachTimeItOpens) {
  ASSERT_TRUE(unit);
  const uint32_t gain = std::ranges::find(unit->facts().params, "Gain", &platform::UnitParam::name)->id;
  for (int opening = 0; opening < 2; ++opening) {
    // Set anew for each opening, since the wheel has moved it in the round before. The edits are
    // counted from after this, so that the editor alone can raise them.
    unit->setParam(gain, -12);
    const uint32_t edits = unit->edits();
    const auto frame = UnitFrame::open(*unit, "Own editor");
    ASSERT_TRUE(frame);
    frame->bringToFront();
    // The window goes to the corner of the screen because the mouse is sent to fixed places on the
    // screen below.
    ASSERT_TRUE(hand("search --sync --onlyvisible --name 'Own editor' windowmove 0 0"));
    EXPECT_EQ(unit->edits(), edits) << "looking is no edit";

    ASSERT_TRUE(repeat("mousemove 48 296 click 4", [&] { return unit->edits() != edits; })) << "the wheel on Output";
    EXPECT_GT(unit->param(gain), -12);
    // The wheel stops at the first edit, so the gain is still near -12. A knob that had begun at 0
    // would have gone up from there and ended above -1.
    EXPECT_LT(unit->param(gain), -1) << "the knob began at the unit's value";

    // The kind of spectrum, at the right edge, is no parameter: a message takes it into the unit's state.
    const auto state = unit->stateText("");
    EXPECT_TRUE(repeat("mousemove 786 285 click 1", [&] { return unit->stateText("") != state; }));
  }
}

TEST_F(OwnEditor, DISABLED_FollowsAStateThatIsRestoredUnderIt) {
  ASSERT_TRUE(unit);
  const uint32_t gain = std::ranges::find(unit->facts().params, "Gain", &platform::UnitParam::name)->id;
  unit->setParam(gain, -12);
  const auto state = unit->state("");
  // The editor opens on 6 and the state saved at -12 is restored beneath it, so the two values
  // tell whether the knob followed.
  unit->setParam(gain, 6);
  const auto frame = UnitFrame::open(*unit, "Restored editor");
  ASSERT_TRUE(frame);
  frame->bringToFront();
  ASSERT_TRUE(hand("search --sync --onlyvisible --name 'Restored editor' windowmove 0 0"));
  ASSERT_TRUE(unit->restore(*state));
  ASSERT_TRUE(hand("mousemove 40 290"));
  // Each test has a unit of its own, so the count starts fresh: neither setParam nor restore may
  // have raised it.
  EXPECT_EQ(unit->edits(), 0u);
  ASSERT_TRUE(repeat("mousemove 48 296 click 4", [&] { return unit->edits() > 0; }));
  EXPECT_LT(unit->param(gain), -1) << "the knob went on from the restored value";
}

// Collects the keys that the editor's window doesn't keep for itself.
struct Project : Responder {
  void keyDown(const Event& event) override { heard += event.keys; }
  std::u32string heard;
};

TEST_F(OwnEditor, DISABLED_LeavesTheProjectItsKeys) {
  ASSERT_TRUE(unit);
  const auto project = std::make_shared<Project>();
  App::passKeysTo(project);
  constexpr int kSave = 7;
  MenuEntry menu{"Project"}, save{"Save"};
  save.tag = kSave;
  save.keys = "Ctrl+S";
  menu.sub = {save};
  int chosen = 0;
  const auto window = Window::open({200, 100}, "Project");
  window->setMenuBar({menu}, [&](int tag) { chosen = tag; });
  window->show();
  const auto frame = UnitFrame::open(*unit, "Keys");
  ASSERT_TRUE(frame);
  frame->bringToFront();
  ASSERT_TRUE(hand("search --sync --onlyvisible --name 'Keys' windowmove 0 0 windowfocus --sync mousemove 400 200"));
  // The space is in no menu and comes to the project as a key. Ctrl+S is the shortcut of Save, so
  // it arrives as the tag 7 and must not be heard as a key too.
  hand("key space key ctrl+s");
  EXPECT_EQ(project->heard, U" ");
  EXPECT_EQ(chosen, kSave);
  // No menu entry of the project has this key: the editor's own window closes on it.
  hand("key ctrl+w");
  EXPECT_FALSE(frame->isOpen());
}

}  // namespace
}  // namespace ui
