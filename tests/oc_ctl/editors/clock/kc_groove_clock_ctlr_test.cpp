/*
 * Checks how the panel of the groove clock follows its module: which controls are hidden, locked
 * or disabled, and which ranges they take. The fixture adds the module and shows its editor, then
 * each test plays the engine by sending reports or a property change and looks at the controls.
 * The commands sent back are watched as well, since a report must not cause any, whereas a click
 * must.
 */
#include "oc_ctl/editors/clock/kc_groove_clock_ctlr.h"

#include "model/modules/clock/groove_clock.h"
#include "support/editor_fixture.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"
#include "views/kv_timing_scale.h"

namespace {

using quarlo_module::GrooveClock;

class GrooveClockEditor : public EditorFixture {
 protected:
  GrooveClockEditor() {
    describeLibrary();
    addModule("Qz05_GrvClk", "Clock");
    show();
  }
  template <class T = KVView>
  T& control(const char* outlet) {
    return editor->out<T>(outlet);
  }
  // Whether a clock is the master comes as a property and not as a parameter, so report() can't
  // tell it. The message is sent within the engine, and settle() waits until the panel has taken
  // it in.
  void tellWhetherMaster(bool is) {
    inEngine([&] {
      auto* mm = engine.getMemoryManager();
      engine.sendMessage(quarlo_event::PropertyChangedMessage::newMsg(mm, module->getEntityId(), editor->eid(),
                                                                      GrooveClock::kIsMasterClock, nullptr,
                                                                      quarlo_base::Integer::newInteger(mm, is)));
      engine.finishPass();
    });
    settle();
  }
};

TEST_F(GrooveClockEditor, OnlyTheMasterSyncs) {
  const double height = editor->totalVisibleHeight();
  tellWhetherMaster(true);
  EXPECT_TRUE(control("_lockToMasterBtn").hidden());
  EXPECT_FALSE(control("_syncBlock").hidden());
  // The height stays the same because the panel already opens in the form for a master.
  EXPECT_EQ(editor->totalVisibleHeight(), height);
}

TEST_F(GrooveClockEditor, ItsPlaceIsOnlyTold) {
  for (const char* outlet : {"_barNumBox", "_beatNumBox"}) EXPECT_TRUE(control(outlet).readonly()) << outlet;
  EXPECT_FALSE(control("_tempoNumBox").readonly());
}

TEST_F(GrooveClockEditor, OthersMayFollowTheMaster) {
  const double height = editor->totalVisibleHeight();
  tellWhetherMaster(false);
  EXPECT_FALSE(control("_lockToMasterBtn").hidden());
  EXPECT_TRUE(control("_syncBlock").hidden());
  EXPECT_LT(editor->totalVisibleHeight(), height);
  savePicture("another clock", editor->panel());
}

TEST_F(GrooveClockEditor, TheTempoIsBentAsFarAsItsRangeAllows) {
  const auto& slider = control<KVSlider>("_fineAdjustSlider");
  // A range of 20 makes the slider run from -20 to 20, and with the latch on the adjustment of 12
  // stays.
  report({{GrooveClock::kAdjustLatch, 0, 1}, {GrooveClock::kAdjustRange, 0, 20}, {GrooveClock::kBpmAdjust, 0, 12.f}});
  EXPECT_EQ(std::pair(slider.minValue(), slider.maxValue()), std::pair(-20.f, 20.f));
  EXPECT_EQ(slider.floatValue(), 12);
  EXPECT_TRUE(sets().empty());
  // The latch goes off and on again by report. If the panel let the slider spring back here as it
  // does for a click, it would overwrite what the module has just told.
  report({{GrooveClock::kAdjustLatch, 0, 0}, {GrooveClock::kAdjustRange, 0, 20}, {GrooveClock::kAdjustLatch, 0, 1}});
  EXPECT_TRUE(sets().empty()) << "a report is no order";
  editor->viewChangedIntValue(editor->tagOf("_fineLatchBtn"), 0);
  ASSERT_EQ(sets().size(), 2u) << "the latch, and without it the adjustment springs back";
  // The adjustment is set to 0 before the latch itself is sent.
  EXPECT_EQ(sets()[0]->paramId, unsigned(GrooveClock::kBpmAdjust));
  EXPECT_EQ(ParamValue(sets()[0]->value).asFloat(), 0);
  EXPECT_EQ(slider.floatValue(), 0);
}

TEST_F(GrooveClockEditor, TheGrooveMayGoBothWays) {
  const auto& amount = control<KVKnob>("_grooveScaleKnob");
  // Offset 9 lands at place 1 of the second scale, since the first one takes offsets 0 to 7 and 9
  // - 8 = 1. Place 1 of the first scale must stay at 0.
  report({{GrooveClock::kGrooveRange, 0, 1},
          {GrooveClock::kGrooveAmount, 0, -40.f},
          {GrooveClock::kGrooveLength, 0, 2},
          {GrooveClock::kTimingOffsets, 9, 25.f}});
  EXPECT_EQ(amount.minValue(), -100);
  EXPECT_EQ(amount.floatValue(), -40);
  EXPECT_EQ(control<KVTimingScale>("_timingScale2").timingOffset(1), 25) << "the ninth sixteenth";
  EXPECT_EQ(control<KVTimingScale>("_timingScale1").timingOffset(1), 0);
  // With the range back at 0 the knob loses its negative half.
  report({{GrooveClock::kGrooveRange, 0, 0}});
  EXPECT_EQ(amount.minValue(), 0);
}

TEST_F(GrooveClockEditor, WhoFollowsCantStart) {
  // The status without restrictions comes last, so that the controls must also be enabled again
  // after they were disabled.
  const struct {
    int status;
    bool starts, setsTempo;
  } kCases[] = {{1, false, false}, {2, false, true}, {0, true, true}};
  for (const auto& c : kCases) {
    report({{GrooveClock::kExtSyncStatus, 0, c.status}});
    EXPECT_EQ(control("_transMBtn").enabled(), c.starts) << c.status;
    EXPECT_EQ(control("_resetBtn").enabled(), c.starts) << c.status;
    EXPECT_EQ(control("_tempoNumBox").enabled(), c.setsTempo) << c.status;
  }
}

}  // namespace
