/*
 * Tests a slider row whose upper strip holds the start, end and skip marks. The fixture gives the
 * row and each kind of mark its own tag, so a line in the log tells which was touched. Pictures
 * are compared as recorded drawing calls, mouse actions by what the delegate was told.
 */
#include <gmock/gmock.h>

#include "support/mouse.h"
#include "support/qt_app.h"
#include "support/record_canvas.h"
#include "support/report_log.h"
#include "views/kv_slider_row.h"

namespace {

class ThumbRow : public ui::QtTest {
 protected:
  ThumbRow() {
    row->setTag(1);
    row->setStartStepTag(2);
    row->setEndStepTag(3);
    row->setSkipStepTag(4);
    row->setDelegate(&log);
  }
  // 84 of 90 is inside the strip. Steps are 31 apart, so step 5 is at x = 175, the x used below
  // for clicks under the strip.
  static ui::Point inStrip(int step) { return {step * 31 + 20., 84}; }
  using Lines = std::vector<std::string>;

  ReportLog log;
  const ui::Ref<KVSliderRow> row = ui::make<KVSliderRow>(ui::Rect{0, 0, 520, 90});
  ui::TestWindow window{row};
};

TEST_F(ThumbRow, ThumbsFollowValueRangeAndSize) {
  row->setSliderValue(12.9f, 1);
  EXPECT_EQ(row->thumbRectForSlider(0), (ui::Rect{15, 41, 16, 7}));
  EXPECT_EQ(row->thumbRectForSlider(1).y, 69);
  row->setLabelDisplayMode(KVSliderRow::MidiRange);
  EXPECT_EQ(row->thumbRectForSlider(0).y, 14);
  row->setLabelDisplayMode(KVSliderRow::TwoOctaves);
  row->setNumVisibleSliders(24);
  row->setFrame({0, 0, 520, 100});
  EXPECT_EQ(row->thumbRectForSlider(1), (ui::Rect{29, 60, 12, 10}));
  EXPECT_EQ(row->thumbRectForSlider(23).x, 491);
}

TEST_F(ThumbRow, StepsThatItLacksChangeNothing) {
  const Lines before = ui::RecordCanvas::of(*row).lines();
  // Just below the range, just above it, and far outside.
  for (const int step : {-1, 32, 1 << 30}) {
    row->setFloatValueIndexForTag(3, step, 1);
    row->setSliderSkipValue(step, true);
    row->setStartStep(step);
    row->setEndStep(step);
    row->setCurrStep(step);
  }
  // The loop also moved the current step; it is put at 0 so that the comparison is about the other
  // setters.
  row->setCurrStep(0);
  EXPECT_EQ(ui::RecordCanvas::of(*row).lines(), before);
}

TEST_F(ThumbRow, ShowsWhatIsOffAndWhatDoesNotPlay) {
  row->setMinLabelIsOff(true);
  row->setSliderValue(-13, 0);
  row->setSliderValue(-12, 1);
  row->setStartStep(12);
  row->setEndStep(3);
  const ui::RecordCanvas drawn = ui::RecordCanvas::of(*row);
  EXPECT_THAT(drawn.lines("text"), testing::IsSupersetOf({"text 21 0 \"--\"", "text 47 0 \"-12\""}));
  std::string grey;
  // Fills 7 high are the thumbs. The zone 12 to 3 wraps, which leaves steps 4 to 11 grey.
  for (const auto& fill : drawn.all("fill"))
    if (fill.rect.h == 7) grey += fill.color == ui::Color::white(0.65) ? 'x' : '.';
  EXPECT_EQ(grey, "....xxxxxxxx....");
}

TEST_F(ThumbRow, TheMouseWorksInTheStripAlone) {
  window.click(*row, inStrip(5));
  window.click(*row, {175, 40}, 0, 2);
  EXPECT_TRUE(log.take().empty());
  window.click(*row, inStrip(5), 0, 2);
  window.click(*row, inStrip(5), ui::Option);
  EXPECT_EQ(log.take(), (Lines{"4[5] = 1", "4[5] = 0"}));

  window.press(*row, inStrip(15));
  // The second 13 changes nothing and 16 is no step, so neither is reported, nor is the release.
  for (const int step : {13, 13, 14, 16}) window.drag(*row, inStrip(step));
  window.release();
  EXPECT_EQ(log.take(), (Lines{"3[0] = 13", "3[0] = 14"}));

  for (const ui::Point at : {ui::Point{175, 40}, inStrip(0), inStrip(14), inStrip(5)})
    window.click(*row, at, ui::Control);
  // A Control click names what lies under the mouse, including the end mark where the drag left
  // it, at 14.
  EXPECT_EQ(log.take(),
            (Lines{"1[5] = 0f mods 40000", "2[0] = 0 mods 40000", "3[0] = 0 mods 40000", "4[5] = 0 mods 40000"}));
}

}  // namespace
