/*
 * Checks that a panel's controls reach other modules and the MIDI output, and that its layout
 * survives files and copies. The fixture cables a button box to the panel and the panel to a
 * listener, so notes must get through the panel before they are heard. The tests edit the spec of
 * a single knob; two of them then set the knob's value on the panel and look at the target module
 * or at what the listener received.
 */
#include "model/modules/hosted/panel/custom_panel.h"

#include "model/modules/hosted/wrapped_effects.h"
#include "model/modules/midi/button_box.h"
#include "support/sound_fixture.h"

using namespace quarlo_module;

class CustomPanels : public SoundFixture {
 protected:
  CustomPanels() {
    buttons = add<ButtonBox>(~0u, false);
    panel = add<CustomPanel>(~0u, false);
    listener = add<Listener>(~0u, false);
    cable(buttons, ButtonBox::kMidiOut, panel, CustomPanel::kMidiIn);
    cable(panel, CustomPanel::kMidiOut, listener, CustomPanel::kMidiIn);
  }
  ControlSpec& knob() { return *panel->getPanelSpec()->getControlSpecWithParam(kKnob); }
  void aimAt(const StandardModule* target, unsigned id, int index = -1) {
    knob().targetModuleId = int(target->getModuleId());
    knob().targetParamId = int(id);
    knob().targetParamIndex = index;
  }
  static constexpr unsigned kKnob = 20003;
  ButtonBox* buttons;
  CustomPanel* panel;
  Listener* listener;
};

TEST_F(CustomPanels, AControlSetsOnlyAFloatThatIsThereAndWithinItsRange) {
  auto* shifter = add<PitchAu>(~0u, false);
  const auto mixAfter = [&](float value) {
    panel->setFloatParamById(kKnob, value);
    return shifter->floatValue(PitchAu::kDryWet);
  };
  aimAt(shifter, PitchAu::kDryWet);
  EXPECT_EQ(mixAfter(170), 100);
  EXPECT_EQ(mixAfter(NAN), 0);
  // Nothing has this index, so 30 must not arrive and the 0 from the line before stays.
  aimAt(shifter, PitchAu::kDryWet, 1'000'000);
  EXPECT_EQ(mixAfter(30), 0);
  // Bypass is no float parameter, so the knob must leave it alone.
  aimAt(shifter, PitchAu::kBypass);
  mixAfter(1);
  EXPECT_FALSE(shifter->bypassed());
  // The knob still holds the id of the removed module, and setting it must do no harm.
  remove(shifter);
  panel->setFloatParamById(kKnob, 1);
}

TEST_F(CustomPanels, ControllersWaitForTheEndOfABypassWhichEndsTheNotesThatPassed) {
  knob().midiAssnType = ControlSpec::kController;
  knob().midiAssnNum = 74;
  knob().midiAssnChannel = 16;
  // With a maximum of 0, the value -30 lies at (-30 + 120) / 120 = 0.75 of the range, which is the
  // controller value expected below. Channel 16 of the spec is heard as 15, counted from zero.
  knob().minValue = -120;
  buttons->setIntParamById(ButtonBox::kMessage, 0, ButtonBox::kSendsNote);
  buttons->setIntParamById(ButtonBox::kState, 0, 1);
  panel->setIntParamById(CustomPanel::kBypass, 1);
  panel->setFloatParamById(kKnob, -30);
  pass();
  ASSERT_EQ(listener->heard.size(), 1u);
  EXPECT_EQ(listener->take(quarlo_event::kNoteOn).size(), 1u);

  panel->setIntParamById(CustomPanel::kBypass, 0);
  pass();
  pass();
  ASSERT_EQ(listener->heard.size(), 2u);
  EXPECT_EQ(listener->heard[0].type, quarlo_event::kNoteOff);
  const Listener::Heard& controller = listener->heard[1];
  EXPECT_EQ(std::tuple(controller.type, controller.channel, controller.data2, controller.data3),
            std::tuple(unsigned(quarlo_event::kControlChange), 15u, 74.f, 0.75f));
}

TEST_F(CustomPanels, TheLayoutComesBackFromAFileAndCopiesShareNothing) {
  aimAt(buttons, 7, 2);
  knob().midiAssnString = String::newFromCString(mm(), "F0 F7");
  const Ref<CustomPanel> read = fromFile(panel);
  const Ref<CustomPanel> copy = cloneOf(panel);
  for (CustomPanel* other : {read.get(), copy.get()}) {
    ASSERT_EQ(other->getPanelSpec()->numControlSpecs(), 24u);
    const ControlSpec& control = *other->getPanelSpec()->getControlSpecWithParam(kKnob);
    EXPECT_EQ(std::tuple(control.x, control.targetParamId, control.targetParamIndex), std::tuple(293.f, 7, 2));
    EXPECT_EQ(control.label->view(), "Knob 4");
    EXPECT_NE(control.label.get(), knob().label.get());
    EXPECT_EQ(control.midiAssnString->view(), "F0 F7");
    other->removeFromDomain();
  }
  // Once its control is gone, the parameter number can be given out again.
  panel->getPanelSpec()->removeControlSpec(&knob());
  EXPECT_EQ(panel->getPanelSpec()->freeCustomParam(), kKnob);
}
