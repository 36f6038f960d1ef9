/*
 * Paints what lies behind a step row, using a table that gives the row type its colour and slider
 * area. drawRowBackground sends the matrix to a painter of its own; for other rows it fills the
 * ground, adds the stripes of control or gate rows, then goes through the steps with gutters and
 * numbers. Later paint covers earlier paint, so this order decides what shows.
 */
#include "views/row_backgrounds.h"

#include <cmath>
#include <string>
#include <vector>

#include "views/fonts.h"
#include "views/kv_slider_row.h"
#include "views/palette.h"

using ui::Canvas;
using ui::Color;
using ui::Rect;
using ui::Size;

namespace {

struct RowType {
  const char* color;
  double origY, less;  // the sliders are this much lower than the picture
  bool labels;
};
// Indexed by rowType, so the order is fixed and there must be as many entries as kMatrix says. Of
// the 28 points in the first entry, 13 lie before the sliders and the other 15 hold the step
// numbers.
constexpr RowType kTypes[] = {{"SeqBlueClr", 13, 28, true}, {"SeqGreenClr", 13, 28, true},
                              {"SeqTanClr", 4, 18, true},   {"SeqTanClr", 4, 6, false},
                              {"SeqCyanClr", 13, 28, true}, {"SeqCyanClr", 13, 16, false}};

struct StepLayout {
  double width, first, gutter;
};
// Picks the step width, the x of the first step and the gutter's place within a step. With 16
// steps, step 2 starts at 2 * 31 + 15 = 77 and its gutter covers 83 to 86.
StepLayout layoutOf(int steps) {
  return steps >= 32 ? StepLayout{16, 3, 5} : steps >= 24 ? StepLayout{21, 8, 6} : StepLayout{31, 15, 8};
}

// Adds to the brightness and stops at 1, whereas scaled multiplies it.
Color brighter(Color color, double by) {
  return Color::hsb(color.hue(), color.saturation(), std::min(color.brightness() + by, 1.0));
}
Color scaled(Color color, double by) { return Color::hsb(color.hue(), color.saturation(), color.brightness() * by); }

void drawStepLabel(Canvas& canvas, int step, int numSliders, double origX, double y) {
  drawStepNumber(canvas, step, numSliders, {origX, y + 1}, namedFont("SuperWhite"));
}

// Six bars, one pitch apart, thicker towards the last. In a row 100 high the slider area is 72 and
// the pitch 12, so the last bar starts at 13 + 60 + 5 - 5 = 73 and is 11 high.
void drawGateStripes(Canvas& canvas, Size size, double origY, double height) {
  struct Bar {
    double below, height;
  };
  constexpr Bar kSmall[] = {{0, 1}, {0, 1}, {1, 3}, {1, 3}, {2, 5}},
                kLarge[] = {{1, 3}, {2, 5}, {3, 7}, {4, 9}, {5, 11}};
  const Color fill = brighter(paletteColor("SeqGreenClr"), 0.07), frame = brighter(paletteColor("SeqGreenClr"), 0.17);
  const bool large = size.h >= 100;
  const double middle = large ? 5 : 3, pitch = std::trunc(height / 6);
  const auto bar = [&](double y, double barHeight) {
    canvas.fill(Rect{4, y, size.w - 6, barHeight}, fill);
    canvas.frame(Rect{4, y, size.w - 6, barHeight}, frame);
  };
  bar(origY + middle, 1);
  for (int k = 1; k <= 5; ++k) {
    const Bar& shape = (large ? kLarge : kSmall)[k - 1];
    // shape.below is half the bar's height without the fraction, so bars of different heights stay
    // centred on evenly spaced lines.
    bar(origY + k * pitch + middle - shape.below, shape.height);
  }
}

// Stripes at the values that count: the middle, the quarters of the travel, and notes between them.
void drawControlStripes(Canvas& canvas, Size size, double origY, double height, int labelMode) {
  struct Stripe {
    double y, height;
  };
  const bool large = size.h >= 100;
  const double thumb = large ? 10 : 7, thick = large ? 7 : 5, medium = large ? 5 : 3, thin = large ? 3 : 1;
  const double f = std::trunc(height / 2 + origY) + !large;  // the middle
  // The thumb's own height is no part of its travel: in a row 100 high that leaves 72 - 10 = 62,
  // which makes u 15.
  const double u = std::trunc((height - thumb) / 4);         // a quarter of the travel
  // A 24th of the travel, which is a semitone where the travel spans two octaves. Modes with a
  // wider span use fractions of it.
  const float semitone = float((height - thumb) / 24);
  std::vector<Stripe> stripes;
  const auto add = [&](double stripeHeight, std::initializer_list<double> places) {
    for (const double y : places) stripes.push_back({y, stripeHeight});
  };
  // Above each of the four quarters.
  const auto quarters = [&](double by, double stripeHeight) {
    add(stripeHeight, {f + by, f - 2 * u + by, f + u + by, f - u + by});
  };

  // Relies on the order of KVSliderRow's modes. A mode that no branch takes leaves the list empty,
  // and the row gets no stripes.
  if (labelMode >= KVSliderRow::OneTo16 && labelMode <= KVSliderRow::MidiRange) {
    add(thick, {f - (large ? 4 : 2), f + 2 * u - (large ? 4 : 3), f - 2 * u - (large ? 4 : 3)});
    add(medium, {f + u - 2, f - u - 2});
    // Halfway through a quarter: with f at 49 and u at 15, one stripe covers 55 to 58, around the
    // 56.5 between 49 and 64.
    quarters(std::trunc(u / 2) - large, thin);
  } else if (labelMode == KVSliderRow::OneOctave) {
    const double fifth = std::trunc(7 * semitone), third = std::trunc(4 * semitone);
    if (large) {
      add(1, {f - 1, f + 2 * u - 1, f - 2 * u - 1});
      for (const auto& [notes, by] : {std::pair(7, -1), {4, -1}, {5, 0}, {3, 0}, {9, 1}})
        add(1, {f + std::trunc(notes * semitone) + by, f - 2 * u + std::trunc(notes * semitone) + by});
    } else {
      add(thick, {f - 2});
      add(medium, {f + 2 * u - 2, f - 2 * u - 2, f + fifth - 2, f - 2 * u + fifth - 2});
      add(1, {f + third - 1, f - 2 * u + third - 1});
    }
  } else if (labelMode == KVSliderRow::TwoOctaves) {
    // A quarter of the travel is 6 of these semitones, so 3.5 of them are 7/12 of it: a fifth,
    // where the quarter stands for an octave.
    const double a = std::trunc(3.5f * semitone), b = std::trunc(2 * semitone);
    const double low = large ? 4 : 2;
    add(thick, {f - low, f + 2 * u - low, f - 2 * u - low});
    add(large ? medium : thin, {f + u - (large ? 2 : 1), f - u - (large ? 2 : 1)});
    quarters(a - large, large ? thin : 1);
    if (large) quarters(b, 1);
  } else if (labelMode == KVSliderRow::FourOctaves) {
    // Here a quarter stands for two octaves, so a is an octave and b a fifth.
    const double a = std::trunc(3 * semitone), b = std::trunc(1.75f * semitone);
    add(thick, {f - (large ? 4 : 2), f + 2 * u - (large ? 4 : 3), f - 2 * u - (large ? 4 : 3)});
    add(medium, {f + u - 2, f - u - 2});
    quarters(a, thin);
    if (large) {
      quarters(b, 1);
      quarters(a + b, 1);
    }
  }
  const Color color = brighter(paletteColor("SeqBlueClr"), 0.2);
  for (const Stripe& stripe : stripes) canvas.fill(Rect{4, stripe.y, size.w - 4, stripe.height}, color);
}

void drawMatrix(Canvas& canvas, Size size) {
  // The last 14 points are for the numbers. Cells are cut to whole points, so the grid can end
  // short of the right edge: a width of 520 gives columns of 16, or 512 together.
  const double height = size.h - 14, row = std::trunc(height / 12), column = std::trunc(size.w / 32);
  const Color base = paletteColor("SeqMauveClr"), dark = scaled(base, 0.2), light = brighter(dark, 0.17);
  for (int band = 0; band < 8; ++band)
    canvas.fill(Rect{4 * column * band, 0, 4 * column, height}, scaled(base, band % 2 ? 1 : 0.85));
  for (int line = 0; line <= 12; ++line) canvas.fill(Rect{0, line * row, size.w, 1}, line % 3 ? dark : light);
  for (int line = 0; line <= 32; ++line) canvas.fill(Rect{line * column, 0, 1, height}, dark);
  for (int step = 0; step < 32; ++step) drawStepLabel(canvas, step, 32, step * column + (step < 9 ? 2 : 3), 1 + height);
}

}  // namespace

// True for the matrix too, which has no entry in the table but draws its numbers itself.
bool rowBackgroundHasStepNumbers(int rowType) {
  return rowType < 0 || rowType >= int(std::size(kTypes)) || kTypes[rowType].labels;
}

void drawStepNumber(Canvas& canvas, int step, int numSliders, ui::Point at, const ui::FontAttrs& font) {
  // step counts from 0, so 8 prints as 9, the last number with one digit. One digit is moved
  // further right than two, which keeps both near the middle of the step.
  const double dx = step <= 8 ? (numSliders < 32 ? 5 : 3) : (numSliders < 32 ? 3 : 0);
  canvas.text(std::to_string(step + 1), {at.x + dx, at.y}, font);
}

void drawRowBackground(Canvas& canvas, const RowBackground& row, Size size) {
  if (row.rowType == row.kMatrix) return drawMatrix(canvas, size);
  // The matrix has returned by now, so the index below is 0 to 5.
  if (row.rowType < 0 || row.rowType > row.kMatrix) return;
  const RowType& type = kTypes[row.rowType];
  const double height = std::round(size.h - type.less);
  canvas.fill(Rect{0, 0, size.w, size.h}, paletteColor(type.color));
  if (row.rowType == row.kControlRow) drawControlStripes(canvas, size, type.origY, height, row.labelDisplayMode);
  if (row.rowType == row.kGateRow) drawGateStripes(canvas, size, type.origY, height);
  const StepLayout layout = layoutOf(row.numSliders);
  for (int step = 0; step < row.numSliders; ++step) {
    const double x = step * layout.width + layout.first;
    canvas.fill(Rect{x + layout.gutter - 2, type.origY, 3, height},
                row.clockDivMode == row.kInThrees ? tripletGutterColor(step) : quartalGutterColor(step));
    if (type.labels) drawStepLabel(canvas, step, row.numSliders, x, type.origY + height);
  }
}
