// A sequence that changes by itself, as its musician wants it.
#include "oc_ctl/editors/sequencers/kc_evolve_edit_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "platform/ui/panel.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_slider_row2.h"

namespace {

// Each run needs startProgram() first, since modules, windows and the engine belong to the started
// program.
class Evolution : public Studio {};

TEST_F(Evolution, IsSetUpInItsWindowAndHeard) {
  startProgram();
  KCModuleCtlr& sequencer = addModule("Qz05_MonoNote");
  hand.click(sequencer.out<ui::View>("_evolveEditBtn"));
  settle();
  KCEvolveEditCtlr& evolve = *sequencer.evolveEditCtlr();
  ui::Window& window = *evolve.out<ui::Panel>("panel").panel();
  ASSERT_TRUE(window.visible());
  EXPECT_EQ(window.title(), "Evolve Edit: Stack 1 : MonoNote");
  if (!pictures().empty()) window.picture()->save(pictures() + "/evolve.png");

  ui::View& x = evolve.out<ui::View>("xBlock");
  // Index 0 among the block's menu buttons is no slot, so slots one to four have their menus at 1
  // to 4 and their chances at 0 to 3.
  auto *period = &evolve.out<KVMenuButton>("autoXMenuBtn"), *first = allIn<KVMenuButton>(x).at(1),
       *fourth = allIn<KVMenuButton>(x).at(4);
  auto *firstChance = allIn<KVNumberBox>(x).at(0), *fourthChance = allIn<KVNumberBox>(x).at(3);
  EXPECT_EQ(period->selectedItemTitle(), "Off");
  EXPECT_EQ(first->selectedItemTitle(), "Swap Two Pitch Values");
  EXPECT_EQ(firstChance->intValue(), 50);
  EXPECT_EQ(fourth->selectedItemTitle(), "None") << "the module has three";
  EXPECT_EQ(fourthChance->intValue(), 100);

  // Switched on without a period, all three dimensions take one: the window follows.
  hand.click(sequencer.out<ui::View>("_evolveAutoBtn"));
  settle();
  EXPECT_EQ(period->selectedItemTitle(), "Every Bar");
  hand.choose(*period, "Every Beat");
  // Swapping two equal pitches would show nothing, so the empty fourth slot gets an operation that
  // changes a single step.
  hand.choose(*fourth, "Move a Pitch by an Octave");
  hand.key(session().window(), "Space");
  run(4);
  const auto& pitches = sequencer.out<KVSliderRow2>("_pitchRow");
  int moved = 0;
  // A step counts once its interval is not 0. Two such steps are asked for, so one change is not
  // enough.
  for (int step = 0; step < 16; ++step) moved += pitches.stepValueAt(step) != 0;
  EXPECT_GT(moved, 1);

  window.close();
  EXPECT_FALSE(window.visible());
  // The pointers found before closing are used again below, which works because the button brings
  // back the same window.
  hand.click(sequencer.out<ui::View>("_evolveEditBtn"));
  settle();
  EXPECT_TRUE(window.visible()) << "the same window";
  EXPECT_EQ(fourth->selectedItemTitle(), "Move a Pitch by an Octave");

  // Held weakly, so that the test does not keep the controller alive itself. After the deletion
  // evolve, window and the pointers into them must not be touched.
  const std::weak_ptr<KCEvolveEditCtlr> open = sequencer.evolveEditCtlr();
  stack().deleteModule(sequencer.moduleEid());
  program->finishPass();
  settle();
  EXPECT_TRUE(open.expired()) << "it goes with its module";
}

}  // namespace
