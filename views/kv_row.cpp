/*
 * Keeps the state of a row of step columns, takes it in through tags and draws the columns'
 * background. A value under the row's own tag goes with its index to setStepValue(), which
 * subclasses can override; the further tags lead to the setters for the rest. Columns share the
 * width of the view, and columnRect() gives the edges for both drawing and redrawing.
 */
#include "views/kv_row.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "views/numbers.h"
#include "views/palette.h"

using ui::Rect;

KVRow::KVRow(Rect frame) : KVView(frame) {
  _viewStyle = Flat;
  _bgColor = paletteColor("SeqBlueClr");
  _bg2Color = _bgColor->blended(0.12, ui::Color::white(1));
}

void KVRow::setNumColsNumRows(int cols, int rows) {
  _numCols = std::clamp(cols, 1, 4096);
  _numRows = std::max(rows, 1);
  // Remaining columns keep their skips, and new ones start without.
  _skips.resize(_numCols);
  setNeedsDisplay();
}

// Values

int KVRow::getTagAtIndex(int index) const {
  const int tags[] = {_tag, _skipStepTag, _startStepTag, _endStepTag, _currStepTag, _cursorTag, _stripePatternTag};
  return index >= 0 && index < int(std::size(tags)) ? tags[index] : 0;
}

void KVRow::setIntValueForTag(int value, int tag) {
  // Tags that nobody has set are 0, so a 0 would match the start step's.
  if (tag == 0) return;
  if (tag == _startStepTag)
    setStartStep(value);
  else if (tag == _endStepTag)
    setEndStep(value);
  else if (tag == _currStepTag)
    setCurrStep(value);
  else if (tag == _cursorTag)
    setCursor(value);
  else if (tag == _stripePatternTag)
    setStripePattern(value);
}

void KVRow::setIntValueIndexForTag(int value, int index, int tag) {
  // A skip needs its index, so it is caught here, before the index is dropped for the further
  // tags. If the skip tag equals the row's own, the value counts as a step's value.
  if (tag == _skipStepTag && tag != _tag)
    setSkip(index, value != 0);
  else
    setFloatValueIndexForTag(float(value), index, tag);
}

void KVRow::setFloatValueForTag(float value, int tag) { setIntValueForTag(toInt(value), tag); }

void KVRow::setFloatValueIndexForTag(float value, int index, int tag) {
  if (tag != _tag)
    setFloatValueForTag(value, tag);
  else if (index >= 0 && index < _numCols)
    setStepValue(index, value);
}

void KVRow::setStartStep(int step) {
  if (step == _startStep) return;
  _startStep = step;
  setNeedsDisplay();
}

void KVRow::setEndStep(int step) {
  if (step == _endStep) return;
  _endStep = step;
  setNeedsDisplay();
}

void KVRow::setCurrStep(int step) {
  if (step == _currStep) return;
  if (_redrawOnSetCurrStep) {
    // Both columns, to wipe the old mark and show the new one.
    redrawColumn(_currStep);
    redrawColumn(step);
  }
  _currStep = step;
}

void KVRow::setSkip(int step, bool skip) {
  if (step < 0 || step >= _numCols || _skips[step] == skip) return;
  _skips[step] = skip;
  redrawColumn(step);
}

bool KVRow::stepInActiveZone(int step) const {
  if (_startStep <= _endStep) return step >= _startStep && step <= _endStep;
  // With a zone from 12 to 3, steps 14 and 2 are in it and 7 is not.
  return step >= _startStep || step <= _endStep;
}

// Look

void KVRow::setDrawVertStripes(bool draw) {
  _drawVertStripes = draw;
  setNeedsDisplay();
}

void KVRow::setStripePattern(int pattern) {
  _stripePattern = pattern;
  setNeedsDisplay();
}

void KVRow::setGutterWidth(double width) {
  _gutterWidth = width;
  setNeedsDisplay();
}

void KVRow::setDrawMode(int mode) {
  _drawMode = mode;
  setNeedsDisplay();
}

double KVRow::cellWidthForSeqOfSize(int steps) const {
  return _fixedCellWidth > 0 ? _fixedCellWidth : steps <= 15 ? 64 : steps == 16 ? 32 : 24;
}

Rect KVRow::columnRect(int col) const {
  // The edges are rounded, not the width, so neighbours meet without a gap: 16 columns in 100 are
  // 6.25 each, and column 1 runs from 6 to 13, where column 2 begins.
  const double left = std::round(col * cellWidth());
  return {left, 0, std::round((col + 1) * cellWidth()) - left, bounds().h};
}

std::pair<int, int> KVRow::columnsIn(Rect dirty) const {
  // With cells of 6.25, a dirty part from 10 to 30 gives 1 and 5, so columns 1 to 4.
  return {limitIntValue(int(std::floor(dirty.x / cellWidth())), 0, _numCols),
          limitIntValue(int(std::ceil(dirty.maxX() / cellWidth())), 0, _numCols)};
}

void KVRow::drawColumns(ui::Canvas& canvas, Rect dirty) {
  if (_bgColor) canvas.fill(dirty, *_bgColor);
  if (_drawVertStripes && _bg2Color) {
    constexpr std::array<std::pair<int, int>, 11> kGroups{
        {{1, 1}, {2, 2}, {3, 3}, {4, 4}, {5, 5}, {2, 3}, {3, 4}, {4, 5}, {3, 2}, {4, 3}, {5, 4}}};
    const auto [dark, light] = kGroups[limitIntValue(_stripePattern, 0, int(kGroups.size()) - 1)];
    // Starts behind the first dark group. Pattern 5, which is 2+3, lightens columns 2 to 4, 7 to 9
    // and 12 to 14 of 16; a group that passes the end is cut at the last column.
    for (int col = dark; col < _numCols; col += dark + light) {
      const double left = columnRect(col).x, right = columnRect(std::min(col + light, _numCols) - 1).maxX();
      const Rect stripe = Rect{left, 0, right - left, bounds().h}.intersection(dirty);
      if (!stripe.empty()) canvas.fill(stripe, *_bg2Color);
    }
  }
  if (_gutterWidth <= 0) return;
  for (auto [col, end] = columnsIn(dirty); col < end; ++col)
    canvas.fill(Rect{columnRect(col).maxX() - _gutterWidth, 0, _gutterWidth, bounds().h}, ui::Color::white(0, 0.25));
}

// Mouse

int KVRow::subItemIndexAt(ui::Point at) const {
  // A plain cast would turn a point just left of the row into column 0; floor makes it -1.
  const int col = int(std::floor(at.x / cellWidth()));
  return col >= 0 && col < _numCols ? col : -1;
}

void KVRow::mouseDown(const ui::Event& event) {
  // Noted before the base class acts on the press, so that contextIndex() already answers for it;
  // beside the columns it is 0.
  _contextColumn = std::max(subItemIndexAt(convert(event)), 0);
  KVView::mouseDown(event);
}

void KVRow::rightMouseDown(const ui::Event& event) {
  _contextColumn = std::max(subItemIndexAt(convert(event)), 0);
  KVView::rightMouseDown(event);
}
