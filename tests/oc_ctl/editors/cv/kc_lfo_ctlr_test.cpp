/*
 * Checks the panel of the LFO in both directions: values reported by the module must appear in the
 * controls, and what the mouse does must reach the module as commands. The fixture adds a module
 * named "LFO-1" and shows its editor. The tests then press, drag and click in the window and read
 * the sent commands back, including the reference numbers by which the panel knows the echo of its
 * own changes.
 */
#include "oc_ctl/editors/cv/kc_lfo_ctlr.h"

#include <cmath>

#include "support/editor_fixture.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_multi_button.h"

using namespace quarlo_model;
using namespace quarlo_module;

namespace {

class LfoEditor : public EditorFixture {
 protected:
  LfoEditor() {
    describeLibrary();
    addModule("Qz05_Lfo", "LFO-1");
    show();
  }
  template <class T>
  T& control(const char* outlet) {
    return editor->out<T>(outlet);
  }
  // In the view's own coordinates, as the window's mouse calls take them, so the position of the
  // frame is left out.
  static ui::Point middle(const ui::View& view) { return {view.frame().w / 2, view.frame().h / 2}; }
};

TEST_F(LfoEditor, ShowsWhatTheModuleTells) {
  EXPECT_EQ(control<KVButton>("_bypassBtn").tag(), 1);
  EXPECT_EQ(control<KVLabel>("_voiceALabel").tag(), 2);
  EXPECT_EQ(control<KVLabel>("_moduleNameLbl").stringValue(), "LFO-1");
  // The level is bound to a knob and a number box, and a single report must move both.
  report({{DualLfo::kWaveform, 0, 3},
          {DualLfo::kBaseUnit, 0, 2},
          {DualLfo::kFrequency, 0, 16.f},
          {DualLfo::kLevel, 0, 0.25f},
          {kModMin, 0, 0.2f},
          {kModMax, 0, 0.8f}});
  EXPECT_EQ(control<KVMultiButton>("_waveformAMultiBtn").intValue(), 3);
  EXPECT_FLOAT_EQ(control<KVKnob>("_levelAKnob").floatValue(), 0.25f);
  EXPECT_FLOAT_EQ(control<KVNumberBox>("_levelANumBox").floatValue(), 0.25f);
  EXPECT_FLOAT_EQ(control<KVNumberBox>("_maxValueNumBox").floatValue(), 0.8f);
  savePicture("lfo");
}

TEST_F(LfoEditor, SendsWhatTheUserDoesAndIgnoresTheEcho) {
  report({{DualLfo::kLevel, 0, 0.5f}});
  auto& knob = control<KVKnob>("_levelAKnob");
  window->press(knob, middle(knob));
  window->drag(knob, middle(knob) + ui::Point{0, 20});
  const float turned = knob.floatValue();
  EXPECT_GT(turned, 0.5f);
  // Read while the button is still held: the box follows the knob directly and waits for no
  // report.
  EXPECT_FLOAT_EQ(control<KVNumberBox>("_levelANumBox").floatValue(), turned) << "at once, without the engine";
  window->release();
  const auto sent = sets();
  ASSERT_FALSE(sent.empty());
  EXPECT_EQ(sent.back()->paramId, unsigned(DualLfo::kLevel));
  EXPECT_FLOAT_EQ(ParamValue(sent.back()->value).asFloat(), turned);
  const int64_t own = sent.back()->getRefNum();
  EXPECT_GT(own, 1000) << "modules mark their own changes with 1";

  // The echo carries the number of the change just sent, so its 0.1 is dropped. Otherwise a late
  // echo would pull the knob back while the user turns it. The same value marked with 1 comes from
  // the module and is taken.
  report({{DualLfo::kLevel, 0, 0.1f, own}});
  EXPECT_FLOAT_EQ(knob.floatValue(), turned);
  report({{DualLfo::kLevel, 0, 0.1f, 1}});
  EXPECT_FLOAT_EQ(knob.floatValue(), 0.1f);
}

TEST_F(LfoEditor, CountsPeriodsInWholeUnitsButHertz) {
  auto& slider = control<KVSlider>("_frequencyASlider");
  auto& unit = control<KVMultiButton>("_baseUnitAMultiBtn");
  // Clicks at a share x of the slider's width, halfway down, and returns the value of the last
  // command sent by it.
  const auto chosen = [&](float x) {
    window->click(slider, {slider.frame().w * x, slider.frame().h / 2});
    return ParamValue(sets().back()->value).asFloat();
  };
  report({{DualLfo::kBaseUnit, 0, 2}});
  const float whole = chosen(0.33f);
  EXPECT_EQ(whole, std::round(whole));
  // Near the left edge, where the first segment with value 0 lies.
  window->click(unit, {2, 5});  // "Hertz"
  EXPECT_EQ(sets().back()->paramId, unsigned(DualLfo::kBaseUnit));
  EXPECT_EQ(ParamValue(sets().back()->value).asInt(), 0);
  const float free = chosen(0.66f);
  EXPECT_NE(free, std::round(free));
}

TEST_F(LfoEditor, APushSendsOnceAndClosingTheBodyIsTold) {
  auto& reset = control<KVButton>("_resetABtn");
  window->click(reset, middle(reset));
  std::vector<int> values;
  for (const auto* set : sets())
    if (set->paramId == DualLfo::kResetVoice) values.push_back(ParamValue(set->value).asInt());
  // One click makes two commands, 1 on pressing and 0 on releasing. A further 1 would reset the
  // voice twice.
  EXPECT_EQ(values, (std::vector<int>{1, 0}));

  const double height = editor->totalVisibleHeight();
  auto& minimize = control<KVButton>("_minimizeBtn");
  window->click(minimize, middle(minimize));
  // Closing the body leaves a strip of 20, and a second click must bring back the exact height
  // from before.
  EXPECT_EQ(editor->totalVisibleHeight(), 20);
  settle();
  const auto told = module->all<quarlo_event::PropertyCommand>(quarlo_event::kSetProperty);
  ASSERT_FALSE(told.empty());
  EXPECT_EQ(told.back()->propertyId, unsigned(quarlo_event::kPropMinimized));
  EXPECT_EQ(intOf(told.back()->getValue()), 1);
  window->click(minimize, middle(minimize));
  EXPECT_EQ(editor->totalVisibleHeight(), height);
}

}  // namespace
