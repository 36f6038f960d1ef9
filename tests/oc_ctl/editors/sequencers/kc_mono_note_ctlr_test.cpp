/*
 * Tests a step sequencer's panel from both sides. In one direction reported parameter values go in
 * and the rows, labels and controls are read; in the other, rows and buttons are pressed and the
 * messages sent to the module are examined. The module's state carries over from one report to the
 * next within a test, so a later report may name only what changes.
 */
#include "oc_ctl/editors/sequencers/kc_mono_note_ctlr.h"

#include "oc_ctl/editors/sequencers/mono_note_controls.h"
#include "platform/ui/scroll_view.h"
#include "support/editor_fixture.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_module_bg_view.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"

using namespace mono_note;

namespace {

class MonoNoteEditor : public EditorFixture {
 protected:
  // The library must be described before the module is added, and the module added before its
  // panel is shown.
  MonoNoteEditor() {
    describeLibrary();
    addModule("Qz05_MonoNote", "MonoNote");
    show();
  }
  template <class T = KVView>
  T& control(const char* outlet) {
    return editor->out<T>(outlet);
  }
  // Presses a step of a row at that height, from 0 to 1.
  void touch(KVRow& row, int step, double height) {
    // Aims at the middle of the step's column, so rounding at its edges can't hit a neighbour.
    const ui::Rect column = row.columnRect(step);
    window->click(row, {column.x + column.w / 2, column.h * height});
  }
};

TEST_F(MonoNoteEditor, ARowShowsOneLaneAndEditsIt) {
  auto& timing = control<KVSliderRow2>("_gateRow");
  for (unsigned lane = 0; lane < std::size(kTimingLanes); ++lane) {
    // The chosen lane gets 1 at step 2, while the gate length gets 0.25 for every lane but the
    // first. A row that still showed the gate length would read 0.25 instead of 1.
    report({{kNsTimingEditModeID, 0, int(lane)},
            {int(kTimingLanes[lane].paramId), 2, 1.f},
            {kNsGateLenID, 2, lane ? 0.25f : 1.f}});
    EXPECT_EQ(timing.stepValueAt(2), 1) << "other lanes don't reach the row: " << kTimingLanes[lane].tab;
    touch(timing, 3, 0.9);
    const auto sent = sets();
    ASSERT_FALSE(sent.empty());
    EXPECT_EQ(sent.back()->paramId, kTimingLanes[lane].paramId);
    EXPECT_EQ(sent.back()->index, 3u);
  }
  auto& timbre = control<KVSliderRow2>("_controlRow");
  report({{kNsTimbreEditModeID, 0, 7}, {kMnPitchGlideID, 0, 0.75f}});
  EXPECT_EQ(timbre.stepValueAt(0), 0.75f);
}

TEST_F(MonoNoteEditor, TheStepAreaFollowsTheSequencesSize) {
  const ui::View& steps = *control<ui::ScrollView>("_seqScrollView").documentView();
  // A step is 24 wide, but the area is never narrower than 512. So 32 steps take 768 and 128 take
  // 3072, while 16 would need only 384 and get 512.
  for (const auto& [size, width] : {std::pair{8, 512}, {16, 512}, {32, 768}, {128, 3072}}) {
    report({{kSeqSizeID, 0, size}});
    EXPECT_EQ(steps.frame().w, width) << size;
    EXPECT_EQ(control<KVRow>("_selRow").numCols(), size);
    EXPECT_EQ(control<KVRow>("_pitchRow").frame().w, width);
  }
  EXPECT_EQ(editor->numIndexedItemsToDisplayForParamMeta(*editor->paramMetaForParamId(kNsVelocityID)), 128)
      << "velocities can be mapped";
  // Both start at 5, so a call that left them untouched would fail the check.
  float min = 5, max = 5;
  editor->getMinMaxValuesForParamId(kSeqEndStepID, 0, min, max);
  EXPECT_EQ(std::pair(min, max), std::pair(0.f, 127.f));
  report({{kSeqRangeID, 0, 1}});
  editor->getMinMaxValuesForParamId(kSeqStepValueID, 0, min, max);
  EXPECT_EQ(std::pair(min, max), std::pair(-24.f, 24.f));
}

TEST_F(MonoNoteEditor, OneSetOfRateControlsShows) {
  // Gives one character for each control, in the order listed, so a single comparison also catches
  // controls that should be hidden.
  const auto shown = [&] {
    std::string all;
    for (const char* outlet : {"_clockDivMenu", "_divNmrMenu", "_divDnrMenu", "_percentNumBox", "_speedNumBox"})
      all += control(outlet).hidden() ? '-' : 'x';
    return all;
  };
  // Mode 9 lies beyond the listed ones and shows the same control as mode 3.
  for (const auto& [mode, expected] : {std::pair{0, "x----"}, {1, "-xx--"}, {2, "---x-"}, {3, "----x"}, {9, "----x"}}) {
    report({{kSeqExpertDivModeID, 0, mode}});
    EXPECT_EQ(shown(), expected) << mode;
  }
}

TEST_F(MonoNoteEditor, SignsTellHowItRunsAndRecords) {
  const auto& plays = control<KVLabel>("_playModeValueLbl");
  const auto& records = control<KVLabel>("_recModeValueLbl");
  report({{kSeqRunModeID, 0, 0}, {kSeqRecOnID, 0, 0}, {kSeqRecModeID, 0, 0}});
  EXPECT_TRUE(plays.hidden());
  EXPECT_TRUE(records.hidden());
  // The record mode is still 0 from the first report, hence "STEP".
  report({{kSeqRunModeID, 0, 3}, {kSeqRecOnID, 0, 1}});
  EXPECT_FALSE(plays.hidden());
  EXPECT_EQ(plays.stringValue(), "CvGTE");
  EXPECT_EQ(records.stringValue(), "STEP");
  report({{kSeqRecModeID, 0, 1}});
  EXPECT_EQ(records.stringValue(), "RT");
}

TEST_F(MonoNoteEditor, ActionsAndButtonsSendTheirEvents) {
  // Events still on their way are let through and dropped before the action. The whole list is
  // returned, so an additional or repeated event fails the comparison too.
  const auto eventsAfter = [&](const std::function<void()>& act) {
    settle();
    module->told.clear();
    act();
    settle();
    std::vector<unsigned> types;
    for (const auto& event : module->told) types.push_back(event->getEventType());
    return types;
  };
  for (const auto& [outlet, item, event] :
       {std::tuple{"_muteActionMenu", 6, 5155u}, {"_skipActionMenu", 1, 5050u}, {"_selectActionMenu", 11, 5110u}}) {
    auto& menu = control<KVMenuButton>(outlet);
    EXPECT_EQ(eventsAfter([&] { menu.chooseItem(*menu.getKVMenu()->itemWithTag(item)); }), std::vector{event})
        << outlet;
  }
  auto& left = control<KVButton>("_shiftLeftBtn");
  EXPECT_EQ(eventsAfter([&] { window->click(left, {5, 5}); }), std::vector{5002u}) << "once a press";
}

TEST_F(MonoNoteEditor, TakesMidiFiles) {
  auto& body = control<KVModuleBgView>("_bodyView");
  // The ending counts in either case, but it needs its dot: a file called just "mid" is refused.
  for (const auto& [path, takes] :
       {std::pair{"/a/Song.mid", true}, {"/a/Song.MID", true}, {"/a/Song.wav", false}, {"mid", false}})
    EXPECT_EQ(editor->moduleCanLoadMidiFile(path, body), takes) << path;
}

}  // namespace
