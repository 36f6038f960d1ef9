// A custom panel is laid out, aimed and played.
#include "model/modules/hosted/panel/custom_panel.h"

#include <gmock/gmock.h>

#include "oc_ctl/editors/hosted/panel/kc_custom_panel_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "platform/ui/text_field.h"
#include "views/kv_knob.h"
#include "views/kv_slider.h"

namespace {

class PanelBuilding : public Studio {
 protected:
  PanelBuilding() {
    // The setting is written before the program starts, so that the panel module is there to be
    // added.
    platform::Settings(folder.path() + "/settings").set("EnableCustomPanel", true);
    startProgram();
    session().window().setSize({1280, 1050});
    addModule("Qz05_Cu_aufx_tmpt_appl");
    addModule("Qz05_CustomPanel");
    hand.click(panel().out<KVView>("_showDetailBtn"));
  }
  // Looked up on each call, because reopening the project replaces the panel.
  KCCustomPanelCtlr& panel() { return as<KCCustomPanelCtlr>(*editor("Qz05_CustomPanel")); }
  const quarlo_model::ControlSpec& control(size_t index) { return *panel().panelSpec()->getControlSpecAtIndex(index); }
  void drag(const ui::View& view, ui::Point by) {
    const ui::Point from = Hand::middle(view);
    hand.press(view, from);
    hand.moveTo(view, from + by);
    hand.release();
    settle();
  }
  // Sends one key for each character. Return at the end makes the typed number count.
  void type(const char* box, const char* keys) {
    hand.click(panel().out<KVView>(box));
    for (; *keys; ++keys) hand.key(session().window(), std::string(1, *keys));
    hand.key(session().window(), "Return");
  }
};

TEST_F(PanelBuilding, ANewKnobMovesItsTargetAndSendsItsController) {
  hand.chooseInContextualMenu(panel().out<KVView>("bgView"), "Add Knob", {20, 180});
  EXPECT_EQ(control(24).customParamId, 20016u);
  KCModuleCtlr& shifter = *editor("Qz05_Cu_aufx_tmpt_appl");
  hand.choose(panel().out<KVView>("targModuleMenu"), shifter.moduleName());
  hand.choose(panel().out<KVView>("targParamMenu"), "Pitch");
  hand.choose(panel().out<KVView>("midiAssnType"), "CC");
  type("midiAssnNumBox", "74");
  type("yNumBox", "140");
  savePicture("custom_panel_edited");
  // While the panel is being edited, a drag moves the control, as the next test uses. Editing has
  // to end before the drag can turn the knob.
  hand.click(panel().out<KVView>("editBtn"));

  const quarlo_model::Group& group = *application->getEngine().getSession(0)->getGroup(1);
  const auto* module = group.getModuleByModId(unsigned(panel().moduleId()));
  // Takes the last module of the group as the output, so nothing may be added behind it.
  const auto* output = group.getModule(group.getNumModules() - 1);
  const auto* midiIn = output->getPort(quarlo_model::kMidiPort, quarlo_model::kInputPort, 0);
  // Connects the panel's MIDI output to that input; without this the controller messages would
  // have no way out.
  panel().sendCommand(quarlo_event::ParamChangeCommand::newParamChangeCmd(
      panel().mm(), quarlo_event::kAddPortRef, panel().eid(), module->getEntityId(),
      quarlo_module::CustomPanel::kMidiOut, 0, midiIn->getPortRef(), 0));
  // The drag takes the knob to the end of its range, so the pitch is 1200 and the last message is
  // B0 4A 7F: controller 74 at 127 on the first channel. Values sent on the way there aren't
  // compared.
  drag(*panel().viewOfControl(24), {0, 300});
  EXPECT_EQ(shifter.out<KVSlider>("pitchSlider").floatValue(), 1200);
  const auto sent = midi->sent(midi->destinations()[0].address);
  ASSERT_FALSE(sent.empty());
  EXPECT_THAT(sent.back().bytes, testing::ElementsAre(0xB0, 0x4A, 0x7F));
}

TEST_F(PanelBuilding, OnlyTheLabelThatWasDraggedHasMovedAfterReopening) {
  constexpr size_t kFifth = 4;
  drag(*panel().viewOfControl(kFifth), {10, 40});
  // The drag before has also selected the control, so the field names the fifth one. The quotes
  // have to survive being written to the file and read back.
  panel().out<ui::TextField>("labelField").typed("A \"wet\" one");
  saveAndOpen();
  for (size_t i = 0; i < 8; ++i) {
    const ui::Rect frame = panel().viewOfControl(i)->frame();
    // Controls stand 72 apart, beginning at 72. The fifth, at index 4, belongs at 360 and is now
    // at 370; its y went from 100 to 140.
    EXPECT_EQ(frame.x, 72 * (i + 1) + (i == kFifth ? 10 : 0));
    EXPECT_EQ(frame.y, i == kFifth ? 140 : 100);
  }
  EXPECT_EQ(panel().viewOfControl(kFifth)->label(), "A \"wet\" one");
  savePicture("custom_panel");
}

}  // namespace
