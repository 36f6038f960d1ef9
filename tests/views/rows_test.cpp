// Step rows, the timing scale and the cached pictures.
#include <gmock/gmock.h>

#include "support/mouse.h"
#include "support/record_canvas.h"
#include "support/report_log.h"
#include "views/kv_matrix_row.h"
#include "views/kv_note_view.h"
#include "views/kv_scroller.h"
#include "views/kv_slider_row2.h"
#include "views/kv_step_label_row.h"
#include "views/kv_timing_scale.h"
#include "views/row_backgrounds.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using ui::make;
using ui::Rect;

namespace {

template <class Row>
struct Rows {
  // The members are built in the order log, row, test, so the window gets a finished row. They are
  // destroyed in reverse, so the log outlives the window and this reference to the row, which was
  // handed the log's address. Keep log first.
  explicit Rows(Rect frame = {0, 0, 512, 60}) : row(make<Row>(frame)), test(row) {
    row->setTag(1);
    row->setDelegate(&log);
  }
  ReportLog log;
  ui::Ref<Row> row;
  ui::TestWindow test;
};

// A start after the end is a valid zone, not an empty one: with 12 and 3, steps 12 to 15 and 0 to
// 3 are active and 4 to 11 are not.
TEST(KVRow, ZoneWrapsRound) {
  KVRow row;
  row.setStartStep(12);
  row.setEndStep(3);
  for (int step = 0; step < 16; ++step) EXPECT_EQ(row.stepInActiveZone(step), step >= 12 || step <= 3) << step;
  EXPECT_EQ(row.cellWidthForSeqOfSize(15), 64);
  EXPECT_EQ(row.cellWidthForSeqOfSize(16), 32);
  EXPECT_EQ(row.cellWidthForSeqOfSize(17), 24);
}

TEST(KVSliderRow2, TakesValuesForItsTagsOnly) {
  Rows<KVSliderRow2> rows;
  rows.row->setSkipStepTag(2);
  rows.row->setEndStepTag(3);
  // The arguments are value, step and tag. The 7 sent to the unknown tag 9 must not reach step 4,
  // which keeps its 5.
  rows.row->setFloatValueIndexForTag(5, 4, 1);
  rows.row->setFloatValueIndexForTag(7, 16, 1);
  rows.row->setFloatValueIndexForTag(7, 4, 9);
  rows.row->setIntValueIndexForTag(1, 6, 2);
  rows.row->setIntValueForTag(9, 3);
  EXPECT_EQ(rows.row->stepValueAt(4), 5);
  EXPECT_TRUE(rows.row->skipped(6));
  EXPECT_EQ(rows.row->endStep(), 9);
  rows.row->setMinLabelIsOff(true);
  for (const auto& [mode, min] : {std::pair(0, -13), {2, -48}, {3, 0}, {5, 0}, {10, 0}}) {
    rows.row->setRangeMode(mode);
    EXPECT_EQ(rows.row->minValue(), min) << mode;
  }
}

// Cells are 32 wide, so the press is on step 0 and the drag lands on step 3 (110 / 32). That
// single jump must also set steps 1 and 2. An Option click reports a request for the default
// instead of a value.
TEST(KVSliderRow2, IsDrawnWithoutGaps) {
  Rows<KVSliderRow2> rows;
  rows.row->setRangeMode(KVSliderRow2::Unipolar);
  rows.test.press(*rows.row, {10, 59});
  rows.test.drag(*rows.row, {110, 59});
  rows.test.release();
  EXPECT_THAT(rows.log.take(), ElementsAre("1[0] = 1f", "1[1] = 1f", "1[2] = 1f", "1[3] = 1f"));
  rows.test.click(*rows.row, {170, 30}, ui::Option);
  EXPECT_THAT(rows.log.take(), ElementsAre("1[5] default"));
}

// An arrow in the log is a value still being dragged, an equals sign the final one. The end marker
// goes from step 15 to 12 (400 / 32) and 11 (370 / 32); x = -40 adds no report, so the release
// confirms 11. A single click is silent and a double click sets the skip mark of step 3.
TEST(KVStepLabelRow, ReportsMarkersWhileAndAfterTheyAreDragged) {
  Rows<KVStepLabelRow> rows({0, 0, 512, 16});
  rows.row->setSkipStepTag(2);
  rows.row->setEndStepTag(3);
  rows.test.press(*rows.row, {500, 8});
  rows.test.drag(*rows.row, {400, 8});
  rows.test.drag(*rows.row, {370, 8});
  rows.test.drag(*rows.row, {-40, 8});
  rows.test.release();
  EXPECT_THAT(rows.log.take(), ElementsAre("3[0] -> 12", "3[0] -> 11", "3[0] = 11"));
  EXPECT_EQ(rows.row->endStepRect(), (Rect{352, 0, 32, 16}));
  rows.test.click(*rows.row, {100, 8});
  rows.test.click(*rows.row, {100, 8}, 0, 2);
  EXPECT_THAT(rows.log.take(), ElementsAre("2[3] = 1"));
}

// Rows are 10 high and bit n of a step's mask is row n. Step 1 starts as binary 100; the press on
// row 0 makes it 101, which is 5. Step 2 was empty and gets bit 2 alone, which is 4.
TEST(KVMatrixRow, ReportsAStepsWholeMask) {
  Rows<KVMatrixRow> rows({0, 0, 512, 120});
  rows.row->setNumColsNumRows(16, 12);
  rows.row->setIntValueIndexForTag(0b100, 1, 1);
  rows.test.press(*rows.row, {40, 5});
  rows.test.drag(*rows.row, {40, 25});  // on already
  rows.test.drag(*rows.row, {70, 25});
  rows.test.release();
  EXPECT_THAT(rows.log.take(), ElementsAre("1[1] = 5", "1[2] = 4"));
}

// Steps last 210, 420 and 630 ticks, so a position can't be divided by one fixed width. x = 33 is
// already in step 1, while 400 lies past the end of the last step and reports nothing. Notes are
// 13 high.
TEST(KVNoteView, FindsStepsOfDifferentLengths) {
  struct Roll : ReportLog {
    int numberOfStepsInSeq() override { return 3; }
    float lengthOfStepInTicks(int step) override { return 210 * (step + 1); }
    void toggleActionAtStep(int step, int note) override { add("toggle %d %d", step, note); }
  } roll;
  auto view = make<KVNoteView>(Rect{0, 0, 512, 1664});
  view->setDelegate(&roll);
  ui::TestWindow test(view);
  test.click(*view, {33, 60 * 13 + 5});
  test.click(*view, {400, 5});
  EXPECT_THAT(roll.take(), ElementsAre("toggle 1 60"));
}

TEST(KVTimingScale, MovesDiamonds) {
  Rows<KVTimingScale> scale({0, 0, 200, 100});
  scale.row->setBaseIndex(8);
  // Middle of an unmoved diamond: 25 pixels a step, the first at 12.
  const auto place = [&](int step) { return ui::Point{12.0 + 25 * step, 50}; };
  ui::RecordCanvas::of(*scale.row);
  scale.test.press(*scale.row, place(2));
  scale.test.drag(*scale.row, {72, 90});
  scale.test.drag(*scale.row, {400, 90});
  scale.test.release();
  // Reports carry the base index, so step 2 is 10. Ten pixels to the right make an offset of 5,
  // and the long drag stops at 50.
  EXPECT_THAT(scale.log.take(), ElementsAre("1[10] = 5f", "1[10] = 50f"));
  scale.row->setTimingOffsetAtIndex(99, 8);  // no such step
  // Unlike setTimingOffsetAtIndex, this counts from the base index: 11 is step 3.
  scale.row->setFloatValueIndexForTag(-20, 11, 1);
  EXPECT_EQ(scale.row->timingOffset(3), -20);
  ui::RecordCanvas::of(*scale.row);  // steps 2 and 3 overlap now
  scale.test.click(*scale.row, {80, 50}, ui::Option);
  EXPECT_THAT(scale.log.take(), ElementsAre("1[10] default", "1[11] default"));
  scale.row->setFirstStepFixed(true);
  scale.test.press(*scale.row, place(0));
  scale.test.drag(*scale.row, {40, 50});
  EXPECT_THAT(scale.log.take(), IsEmpty());
  EXPECT_THAT(ui::RecordCanvas::of(*scale.row).texts(), Contains("Fixed"));
}

TEST(KVTimingScale, ItsMenuActsOnTheStepUnderTheMouse) {
  Rows<KVTimingScale> scale({0, 0, 200, 100});
  scale.row->setBaseIndex(8);
  const auto menu = std::make_shared<KVMenu>();
  menu->addItemWithTitle("Learn", 7);
  scale.row->setContextualMenu(menu);
  scale.row->setTimingOffsetAtIndex(50, 2);
  ui::RecordCanvas::of(*scale.row);
  // At 78 the mouse is nearer to where step 3 stands (87) than to the old place of step 2 (62),
  // yet the moved diamond of step 2 must win.
  for (const double x : {12, 78, 90, 187}) {  // the second and third: a diamond that was moved, and its neighbour
    scale.test.rightClick(*scale.row, {x, 50});
    scale.test.surface->choose({0});
  }
  EXPECT_THAT(scale.log.take(), ElementsAre("1[8] menu  7", "1[10] menu  7", "1[11] menu  7", "1[15] menu  7"));
}

TEST(RowBackgrounds, StandWhereTheSlidersAre) {
  const auto drawn = [](RowBackground row, ui::Size size) {
    ui::RecordCanvas canvas;
    drawRowBackground(canvas, row, size);
    return canvas;
  };
  const auto control = drawn({0, 0, 9, 16}, {512, 90}).all("fill");
  // The first fill isn't a slider's, hence the 1 added to the index.
  for (int step = 0; step < 16; ++step) EXPECT_EQ(control[1 + step].rect, (Rect{31.0 * step + 21, 13, 3, 62}));
  std::vector<double> bars;
  for (const auto& call : drawn({1, 0, 0, 16}, {512, 90}).all("frame")) bars.push_back(call.rect.y);
  EXPECT_THAT(bars, ElementsAre(16, 26, 36, 45, 55, 64));
  const auto matrix = drawn({6}, {320, 134});
  EXPECT_EQ(matrix.all("text")[0].rect.origin(), (ui::Point{5, 122}));
  EXPECT_THAT(drawn({3, 0, 0, 16}, {512, 90}).texts(), IsEmpty());
}

TEST(KVScroller, AndItsViewFollowEachOther) {
  auto root = make<KVView>(Rect{0, 0, 220, 120});
  auto view = make<ui::ScrollView>(Rect{0, 20, 200, 100});
  auto scroller = make<KVScroller>(Rect{0, 0, 200, 16});
  root->addSubview(view);
  root->addSubview(scroller);
  view->setDocumentView(make<ui::View>(Rect{0, 0, 800, 100}));
  scroller->setupForScrollView(view);
  // 200 visible pixels of 800 give a quarter. The scroll range is the remaining 600, so 300 is the
  // middle.
  EXPECT_EQ(scroller->thumbRatio(), 0.25f);
  view->scrollTo({300, 0});
  EXPECT_FLOAT_EQ(scroller->floatValue(), 0.5);
  ui::TestWindow test(root);
  test.click(*scroller, {199, 5});
  EXPECT_EQ(view->documentVisibleRect().x, 600);
  view->documentView()->setFrame({0, 0, 100, 100});
  // The document is now narrower than the view; 200 / 100 is held to 1.
  scroller->updateForScrolledView();
  EXPECT_EQ(scroller->thumbRatio(), 1);
}

}  // namespace
