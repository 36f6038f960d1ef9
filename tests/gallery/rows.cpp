/*
 * Draws the rows of a step sequencer: labels, sliders, gates, cells, notes, and the backgrounds
 * behind them, as three sheets. fill() gives slider rows a curve and the same marks, so that
 * pictures of different modes can be compared. Steps count from 0 in the code and from 1 in the
 * captions. Settings that change the columns or the range of a row come before its values, since
 * the values are computed from them.
 */
#include <cmath>

#include "gallery/sheet.h"
#include "views/kv_image_manager.h"
#include "views/kv_matrix_row.h"
#include "views/kv_note_view.h"
#include "views/kv_routing_cable_view.h"
#include "views/kv_slider_row.h"
#include "views/kv_slider_row2.h"
#include "views/kv_step_label_row.h"
#include "views/kv_timing_scale.h"

namespace {

// Lays a sine over the range that the row reports: step 0 falls in the middle and step 2 near the
// top, at 0.5 + 0.5 * sin(1.4) = 0.99 of the range. It reads the columns, range and tag from the
// row, so these must be set before the call.
void fill(KVSliderRow2& row) {
  for (int step = 0; step < row.numCols(); ++step)
    row.setFloatValueIndexForTag(
        row.minValue() + (row.maxValue() - row.minValue()) * float(0.5 + 0.5 * std::sin(step * 0.7)), step, row.tag());
  row.setStartStep(2);
  row.setEndStep(12);
  row.setCurrStep(6);
  row.setSkip(4, true);
}

// Gives drawRowBackground(), a free function, a view to draw in, as a sheet takes nothing but
// views. `row` is set in the callback of Sheet::add.
struct Background : KVView {
  using KVView::KVView;
  RowBackground row;
  void drawRect(ui::Canvas& canvas, ui::Rect) override { drawRowBackground(canvas, row, bounds().size()); }
};

struct Roll : ViewDelegate {
  int numberOfStepsInSeq() override { return 16; }
  float lengthOfStepInTicks(int) override { return 210; }
  // Steps 0, 3, 6, 9, 12 and 15 have two notes.
  int numNotesForStep(int step) override { return step % 3 == 0 ? 2 : 1; }
  std::optional<RollNote> paramsForStep(int step, int note) override {
    // The pitch moves by 5 within an octave, and a second note lies 4 above the first: step 3
    // gives 5 + 15 % 12 = 8, and 12 for its second note. The pitches stay between 5 and 18, low
    // enough for the part that rowSheet() shows. Step 4 alone has the last flag set.
    return RollNote{5 + step * 5 % 12 + 4 * note, 0.4f + 0.05f * step, 0, 210, step == 4};
  }
};

}  // namespace

Sheet rowSheet() {
  Sheet sheet("rows");
  // `prepare` runs after the defaults, so it can change the gutter, and before fill(), which needs
  // the final range.
  const auto slider = [&](const char* caption, const std::function<void(KVSliderRow2&)>& prepare) {
    sheet.add<KVSliderRow2>({512, 60}, caption, [&](KVSliderRow2& row) {
      row.setDrawVertStripes(true);
      row.setGutterWidth(0);
      prepare(row);
      fill(row);
    });
  };
  sheet.row("Step labels");
  sheet.add<KVStepLabelRow>({512, 16}, "start 3, end 13, now 7, skip 5, cursor 9", [](KVStepLabelRow& row) {
    row.setStartStep(2);
    row.setEndStep(12);
    row.setCurrStep(6);
    row.setSkip(4, true);
    row.setShowCursor(true);
    row.setCursorTag(9);
    // The value 8 is the ninth step, the cursor 9 of the caption; the 9 in this call is the tag
    // set above it.
    row.setIntValueForTag(8, 9);
  });
  sheet.row("Sliders");
  slider("semitones", [](KVSliderRow2&) {});
  slider("0 to 1, joined", [](KVSliderRow2& row) {
    row.setRangeMode(KVSliderRow2::Unipolar);
    row.setDrawMode(KVRow::Lines);
  });
  slider("note names", [](KVSliderRow2& row) { row.setLabelMode(KVSliderRow2::NoteNames); });
  slider("intervals, gutters", [](KVSliderRow2& row) {
    row.setLabelMode(KVSliderRow2::IntervalNames);
    row.setGutterWidth(1);
  });
  sheet.add<KVSliderRow2>({768, 60}, "32 steps", [](KVSliderRow2& row) {
    // The columns are set before fill(), which loops over them; the other way round the added
    // steps would get no value from it.
    row.setNumColsNumRows(32, 1);
    row.setRangeMode(KVSliderRow2::Bipolar);
    fill(row);
  });
  sheet.row("Gates");
  sheet.add<KVGateRow2>({512, 60}, "lengths", [](KVGateRow2& row) {
    row.setDrawVertStripes(true);
    fill(row);
    // Comes after fill(), which would overwrite it: step 3 shows a gate of length zero.
    row.setFloatValueIndexForTag(0, 3, 0);
  });
  sheet.row("Cells");
  sheet.add<KVMatrixRow>({512, 16}, "skips", [](KVMatrixRow& row) {
    for (int step : {2, 3, 7, 12}) row.setIntValueIndexForTag(1, step, 0);
    // The last step is 11, so the cell set at 12 lies beyond the end.
    row.setEndStep(11);
  });
  sheet.add<KVMatrixRow>({512, 150}, "pitches", [](KVMatrixRow& row) {
    row.setNumColsNumRows(16, 12);
    row.setCurrStep(5);
    // The value of a column is a set of bits, one for each of the 12 rows. Step 1 sets bits 5 and
    // 7; steps 0, 6 and 12 give the same bit twice and so show one cell.
    for (int step = 0; step < 16; ++step) row.setIntValueIndexForTag(1 << step * 5 % 12 | 1 << step * 7 % 12, step, 0);
  });
  static Roll roll;
  sheet.row("Notes");
  // The note view is far taller than the picture should be, so it sits in a clip of 240. Both
  // start at the lower left corner, which leaves the lowest notes in sight.
  auto clip = ui::make<ui::View>(ui::Rect{0, 0, 512, 240});
  auto notes = ui::make<KVNoteView>(ui::Rect{0, 0, 512, 1664});
  notes->setDelegate(&roll);
  clip->addSubview(notes);
  sheet.add(clip, "piano roll, its lowest notes");
  return sheet;
}

Sheet thumbRowSheet() {
  Sheet sheet("thumb_rows");
  struct Case {
    const char* caption;
    double height;
    int steps, mode;
    float lowest, highest;
    int start, end, type = 0;
  };
  sheet.row("Now 7, skip 5");
  // A start of 18 with an end of 9 makes the zone run past the last step and on from the first.
  // Equal start and end, 10 and 10, make a zone of one step.
  for (const Case& c : {Case{"semitones, with off", 90, 16, KVSliderRow::OneOctave, -13, 12, 2, 12},
                        Case{"large, the zone wraps", 120, 24, KVSliderRow::Bipolar, -1, 1, 18, 9},
                        Case{"gates, one step", 90, 32, KVSliderRow::Unipolar, 0, 1, 10, 10, 1}})
    sheet.add<KVSliderRow>({520, c.height}, c.caption, [&](KVSliderRow& row) {
      row.setType(c.type);
      row.setNumVisibleSliders(c.steps);
      row.setMinLabelIsOff(c.mode == KVSliderRow::OneOctave);
      row.setLabelDisplayMode(c.mode);
      // Nine steps climb from the lowest to the highest value, then the climb starts again: in the
      // first case step 0 is -13, step 8 is 12 and step 9 is -13.
      for (int step = 0; step < c.steps; ++step)
        row.setSliderValue(std::lerp(c.lowest, c.highest, float(step % 9) / 8), step);
      row.setStartStep(c.start);
      row.setEndStep(c.end);
      row.setCurrStep(6);
      row.setSliderSkipValue(4, true);
    });
  sheet.row("Cables");
  sheet.add<KVRoutingCableView>({200, 70}, "");
  return sheet;
}

Sheet rowBackgroundSheet() {
  Sheet sheet("row_backgrounds");
  for (const double height : {90, 120})
    for (int type = 0; type < 6; ++type) {
      if (type == 0) sheet.row(height < 100 ? "Small" : "Large");
      // Type 0 is drawn in modes 0 to 3 and the others in mode 0, so each height has 4 + 5 = 9
      // pictures.
      for (int mode = 0; mode <= (type == 0 ? 3 : 0); ++mode)
        sheet.add<Background>({370, height}, "type " + std::to_string(type) + " mode " + std::to_string(mode),
                              [&](Background& view) {
                                view.row = {type, type % 2, mode, type < 4 ? 16 : 24};
                              });
    }
  sheet.row("Matrix");
  sheet.add<Background>({512, 134}, "type 6", [](Background& view) { view.row.rowType = 6; });
  sheet.row("Timing");
  sheet.add<KVTimingScale>({300, 90}, "first beats", [](KVTimingScale& scale) {
    scale.setFirstStepFixed(true);
    // The offset comes first, then the index: index 2 moves by 30 and index 3 by -20.
    scale.setTimingOffsetAtIndex(30, 2);
    scale.setTimingOffsetAtIndex(-20, 3);
  });
  sheet.add<KVTimingScale>({300, 90}, "from beat 3", [](KVTimingScale& scale) {
    scale.setStartingStepLabelNum(3);
    scale.setGrooveLength(4);
  });
  return sheet;
}
