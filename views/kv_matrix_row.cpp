/*
 * Draws a grid of on/off cells and lets the mouse switch them. Each step keeps its rows as the
 * bits of one mask, so a step travels as a single int, both when set from outside and when
 * reported to the delegate. A press starts a gesture in mouseDown, and toggleAt then carries it
 * from cell to cell. The gesture's state lies in _lastStep, _lastRow and _switchesOn, which hold
 * until the next press.
 */
#include "views/kv_matrix_row.h"

#include <algorithm>
#include <cmath>

#include "views/fitted_text.h"
#include "views/fonts.h"

using ui::Point;
using ui::Rect;

namespace {
// Rows from 32 up have no bit in a mask: they get colour, lines and label, but no cell, and can't
// be switched.
constexpr int kMaskBits = 32;
}

KVMatrixRow::KVMatrixRow(Rect frame) : KVRow(frame) { _fontAttrs = namedFont("SuperWhite"); }

void KVMatrixRow::setNumColsNumRows(int cols, int rows) {
  KVRow::setNumColsNumRows(cols, rows);
  // Sized after the base call, from the counts it leaves. Added steps start with all rows off;
  // masks past the new end are lost.
  _masks.resize(_numCols);
  _rows.resize(_numRows);
}

void KVMatrixRow::setIntValueIndexForTag(int value, int index, int tag) {
  if (tag != _tag) return KVRow::setIntValueIndexForTag(value, index, tag);
  // An equal mask ends here without a redraw. The value is taken as bits, so -1 turns on all 32
  // rows.
  if (index < 0 || index >= _numCols || _masks[index] == uint32_t(value)) return;
  _masks[index] = uint32_t(value);
  redrawColumn(index);
}

void KVMatrixRow::setRowColorIndex(Color color, int row) {
  if (row < 0 || row >= _numRows) return;
  _rows[row].color = color;
  setNeedsDisplay();
}

void KVMatrixRow::setMainLabelIndex(std::string label, int row) {
  if (row < 0 || row >= _numRows) return;
  _rows[row].label = std::move(label);
  setNeedsDisplay();
}

void KVMatrixRow::setLabelMode(int mode) {
  _labelMode = mode;
  setNeedsDisplay();
}

void KVMatrixRow::setPelgramScale(bool pelgram) {
  _pelgramScale = pelgram;
  setNeedsDisplay();
}

void KVMatrixRow::drawRect(ui::Canvas& canvas, Rect dirty) {
  drawColumns(canvas, dirty);
  const double height = rowHeight();
  // Just the rows that the dirty area touches: with rows 10 high, y 25 to 41 gives rows 2 to 4.
  const int low = std::max(int(dirty.y / height), 0), high = std::min(int(std::ceil(dirty.maxY() / height)), _numRows);
  const auto rowRect = [&](int row) {
    // Both edges are rounded the same way, so neighbours meet without a gap: at height 10.4, row 0
    // spans 0 to 10 and row 1 spans 10 to 21.
    const double y = std::round(row * height);
    return Rect{0, y, bounds().w, std::round((row + 1) * height) - y};
  };
  for (int row = low; row < high; ++row) {
    const Rect place = rowRect(row);
    if (_rows[row].color) canvas.fill(place.intersection(dirty), *_rows[row].color);
    // Counted over the whole stack: with _firstRowNumber 8 and groups of 12, row 4 gets the strong
    // line.
    const bool group = (_firstRowNumber + row) % (_pelgramScale ? 16 : 12) == 0;
    if (_firstRowNumber + row > 0)
      canvas.fill(Rect{dirty.x, place.y, dirty.w, 1}, ui::Color::white(0, group ? 0.6 : 0.2));
  }
  const auto [first, end] = columnsIn(dirty);
  const ui::Color lit = _mainColor.value_or(ui::Color::white(1)), bright = lit.blended(0.55, ui::Color::white(1));
  for (int step = first; step < end; ++step) {
    const Rect column = columnRect(step);
    const bool plays = stepInActiveZone(step);
    if (_numRows > 1)
      canvas.fill(Rect{column.maxX() - 1, dirty.y, 1, dirty.h}, ui::Color::white(0, step % 4 == 3 ? 0.5 : 0.2));
    for (int row = low; row < std::min(high, kMaskBits); ++row) {
      const Rect cell = Rect{column.x, rowRect(row).y, column.w, rowRect(row).h}.inset(2);
      if (_masks[step] >> row & 1)
        canvas.fill(cell, step == _currStep ? bright : plays ? lit : lit.withAlpha(0.4));
      else if (_numRows == 1)
        canvas.fill(cell, ui::Color::white(0, plays ? 0.3 : 0.15));
    }
  }
  for (int row = low; row < high && _labelMode != NoLabels; ++row) {
    if (_rows[row].label.empty()) continue;
    const FittedText text = fitText(_rows[row].label, _fontAttrs, bounds().w - 4);
    const double y = rowRect(row).midY() - ui::textSize(text.text, text.font).h / 2;
    drawString(canvas, text.text, {3, std::round(y)}, text.font);
  }
  drawBorder(canvas, bounds());
}

void KVMatrixRow::toggleAt(Point at) {
  // Rounded down, not cut off: a point just below 0 gives row -1 and is rejected, where a plain
  // cast would make it row 0.
  const int step = subItemIndexAt(at), row = int(std::floor(at.y / rowHeight()));
  if (step < 0 || row < 0 || row >= std::min(_numRows, kMaskBits) || (step == _lastStep && row == _lastRow)) return;
  const uint32_t bit = uint32_t(1) << row;
  if (_lastStep < 0) _switchesOn = !(_masks[step] & bit);  // a drag does to all cells what it did to the first
  _lastStep = step;
  _lastRow = row;
  if (bool(_masks[step] & bit) == _switchesOn) return;
  // Kept before the flip, so that prevIntValueAtIndex gives the old mask during the report. Row 1
  // on mask 5 (binary 101) reports 7 and keeps 5.
  _prevMask = _masks[step];
  _masks[step] ^= bit;
  redrawColumn(step);
  _delegate->viewChangedIndexIntValueModFlags(_tag, step, int(_masks[step]), 0);
}

void KVMatrixRow::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVRow::mouseDown(event);
  if (!_enabled || !_mouseable) return;
  // -1 marks a gesture without a first cell. If the press hits none it stays so, and mouseDragged
  // does nothing.
  _lastStep = _lastRow = -1;
  toggleAt(convert(event));
}

void KVMatrixRow::mouseDragged(const ui::Event& event) {
  if (_enabled && _mouseable && _lastStep >= 0) toggleAt(convert(event));
}
