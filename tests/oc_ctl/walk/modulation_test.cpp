// A parameter that another module moves.
#include <set>

#include "model/modules/cv/sources/fader_box.h"
#include "oc_ctl/editors/sequencers/kc_control_seq_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_slider_row2.h"

namespace {

class Modulation : public Studio {};

TEST_F(Modulation, ASequenceTurnsAKnob) {
  startProgram();
  auto& gateAdjust = addModule("Qz05_MonoNote").out<KVKnob>("_gateAdjKnob");
  // Has to be set up before the menu item is chosen: the dialog runs inside that call, and this
  // function answers it.
  hand.inNextDialog([&](ui::Window& window) {
    auto* type = findIn<KVMenuButton>(*window.contentView(), -100);
    ASSERT_TRUE(type);
    type->selectItemWithTitle("Sequencer");
    if (!pictures().empty()) window.picture()->save(pictures() + "/add-modulation.png");
    hand.pressInDialog("OK");
  });
  hand.chooseInContextualMenu(gateAdjust, "Add Modulation ...");
  settle();
  auto* const sequencer = editor("Qz05_ModSeq");
  ASSERT_TRUE(sequencer);
  EXPECT_EQ(sequencer->out<KVMenuButton>("_module1Menu").selectedItemTitle(), "MonoNote");
  EXPECT_EQ(sequencer->out<KVMenuButton>("_param1Menu").selectedItemTitle(), "Gate Adjust");
  EXPECT_NE(sequencer->out<KVLabel>("_moduleTitleLbl").stringValue().find("Modulate MonoNote : Gate Adjust"),
            std::string::npos);
  // The modulation takes its upper limit from the target parameter and not from a fixed range.
  EXPECT_EQ(sequencer->out<KVNumberBox>("_maxValue1NBox").floatValue(), 2) << "as far as the knob goes";

  auto& steps = sequencer->out<KVSliderRow2>("_controlRow");
  // Gives the middle of a step's column, at a share of its height. A larger share gives a higher
  // value: 0.9 must end above 0.5.
  const auto at = [&](int step, double height) {
    const ui::Rect column = steps.columnRect(step);
    return ui::Point{column.x + column.w / 2, column.h * height};
  };
  // Three steps at different heights, so that the knob has clearly different values to pass
  // through.
  for (const auto& [step, height] : {std::pair{2, 0.9}, {6, 0.2}, {10, 0.7}}) hand.click(steps, at(step, height));
  EXPECT_GT(steps.stepValueAt(2), 0.5f);
  hand.key(session().window(), "Space");
  // A set keeps each value once, so a knob that stands still leaves one entry however often it is
  // read. At least four are asked for, one more than the steps that were clicked.
  std::set<float> turned;
  for (int i = 0; i < 20; ++i) {
    run(0.1);
    turned.insert(gateAdjust.floatValue());
  }
  EXPECT_GT(turned.size(), 3u);
  savePicture("modulation-sequence");
}

TEST_F(Modulation, AFaderBringsItsOwnRange) {
  startProgram();
  session().window().setSize({1280, 1400});  // all panels are in reach
  // Index 2 is the third fader, which the panels below call 3.
  addModule("Qz05_FaderBox").setParam(127.f, quarlo_module::FaderBox::kMax, 2);
  // The three modulators name the box of their highest value differently, so the name comes with
  // the type.
  for (const auto& [type, highest] : {std::pair{"Qz05_Lfo", "_maxValueNumBox"},
                                      {"Qz05_ParamMod", "_maxValue1NBox"},
                                      {"Qz05_ModSeq", "_maxValue1NBox"}}) {
    KCModuleCtlr& panel = addModule(type);
    panel.setDetailVisible(true);
    hand.choose(panel.out<KVMenuButton>("_module1Menu"), "FaderBox");
    // The parameter menu depends on the chosen module, so that choice has to arrive before a
    // parameter is picked.
    settle();
    hand.choose(panel.out<KVMenuButton>("_param1Menu"), "Targ Value");
    hand.click(panel.out<KVNumberBox>("_paramIndex1NBox"));
    // The click puts the box into typing, and Return commits the digit. The range must then come
    // from the indexed fader, whose maximum was set to 127.
    for (const char* key : {"3", "Return"}) hand.key(session().window(), key);
    settle();
    const auto& box = panel.out<KVNumberBox>(highest);
    EXPECT_EQ(box.floatValue(), 127) << type;
    EXPECT_EQ(box.maxValue(), 127) << type << ", what can be typed";
  }
}

}  // namespace
