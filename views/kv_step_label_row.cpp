/*
 * Draws the step numbers with their markers and turns mouse gestures into changes of start, end,
 * skips and cursor. mouseDown() decides what a press means and notes a held marker in _drag;
 * mouseDragged() moves that marker and reports each new step as a change in progress; mouseUp()
 * reports the final step once. The delegate hears of a change after the row's own state was set.
 */
#include "views/kv_step_label_row.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "views/fonts.h"
#include "views/palette.h"

using ui::Path;
using ui::Rect;

namespace {
const ui::Color kStart = ui::Color::hsb(123 / 360.0, 0.93, 0.66), kEnd = ui::Color::hsb(359 / 360.0, 0.85, 0.9);
}

KVStepLabelRow::KVStepLabelRow(Rect frame) : KVRow(frame) { _fontAttrs = namedFont("SuperWhite"); }

void KVStepLabelRow::setShowCursor(bool show) {
  _showCursor = show;
  setNeedsDisplay();
}

void KVStepLabelRow::setCursor(int step) {
  if (step == _cursor) return;
  // Only the column that loses the cursor and the one that gets it are redrawn, which is why both
  // steps must be known before _cursor changes.
  redrawColumn(_cursor);
  redrawColumn(step);
  _cursor = step;
}

void KVStepLabelRow::drawRect(ui::Canvas& canvas, Rect dirty) {
  drawColumns(canvas, dirty);
  const double height = bounds().h, textHeight = ui::textSize("0", _fontAttrs).h;
  const auto [first, end] = columnsIn(dirty);
  for (int step = first; step < end; ++step) {
    const Rect column = columnRect(step);
    // The badge leaves 2 of the column free but is never wider than 18: a column of 12 gives 10,
    // one of 30 gives 18. Rows higher than 14 also get a margin of 1 above and below.
    const double width = std::min(column.w - 2, 18.0), inset = height > 14 ? 1 : 0;
    const Rect badge{std::floor(column.midX() - width / 2), inset, width, height - 2 * inset};
    const bool isStart = step == _startStep, isEnd = step == _endStep;
    // Both markers on one step share the badge. The clip gives the two plain rectangles, start at
    // the left and end at the right, the common rounded outline.
    if (isStart && isEnd) {
      canvas.save();
      canvas.clip(Path::roundRect(badge, badge.h / 2));
      canvas.fill(Rect{badge.x, badge.y, badge.w / 2, badge.h}, kStart);
      canvas.fill(Rect{badge.midX(), badge.y, badge.w / 2, badge.h}, kEnd);
      canvas.restore();
    } else if (isStart || isEnd) {
      canvas.fill(Path::roundRect(badge, badge.h / 2), isStart ? kStart : kEnd);
    } else if (step == _currStep && _mainColor) {
      canvas.fill(Path::roundRect(badge, 3), _mainColor->withAlpha(0.7));
    }
    const bool plays = stepInActiveZone(step) && !skipped(step);
    ui::FontAttrs font = _fontAttrs;
    font.color = _textColor.value_or(_fontAttrs.color).withAlpha(plays ? 1 : 0.4);
    const std::string number = std::to_string(step + 1);
    const double textWidth = ui::textSize(number, font).w;
    canvas.text(number, {std::round(column.midX() - textWidth / 2), std::round((height - textHeight) / 2)}, font);
    if (skipped(step)) canvas.fill(Rect{column.midX() - 6, std::floor(height / 2), 12, 1}, font.color);
    if (_showCursor && step == _cursor) canvas.fill(Rect{column.x, 0, column.w, 2}, ui::Color{1, 0.2f, 0.2f});
  }
  drawBorder(canvas, bounds());
}

void KVStepLabelRow::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVRow::mouseDown(event);
  const int step = subItemIndexAt(convert(event));
  // Cleared before the checks below, so that a press that is ignored leaves no marker for
  // mouseDragged() to move.
  _drag = NoDrag;
  if (step < 0 || !_enabled || !_mouseable) return;
  if (step == _endStep || step == _startStep) {  // on one step the end marker lies on top
    _drag = step == _endStep ? EndMarker : StartMarker;
    _stepBefore = step;
  } else if (event.has(ui::Option) || (event.clicks > 0 && event.clicks % 2 == 0)) {
    // Only even click counts toggle: a double-click skips the step and a fourth click brings it
    // back. Presses on a marker were taken by the branch above and don't get here.
    setSkip(step, !skipped(step));
    _delegate->viewChangedIndexIntValueModFlags(_skipStepTag, step, skipped(step), 0);
  } else if (_showCursor) {
    setCursor(step);
    _delegate->viewChangedIndexIntValueModFlags(_cursorTag, 0, step, 0);
  }
}

void KVStepLabelRow::mouseDragged(const ui::Event& event) {
  const int step = subItemIndexAt(convert(event));
  if (_drag == NoDrag || step < 0) return;
  // Moves within the marker's present column are not reported again.
  if (step == (_drag == EndMarker ? _endStep : _startStep)) return;
  _drag == EndMarker ? setEndStep(step) : setStartStep(step);
  _delegate->viewIsChanging(_drag == EndMarker ? _endStepTag : _startStepTag, 0, step, 0);
}

void KVStepLabelRow::mouseUp(const ui::Event& event) {
  // The drag ends before the delegate is called. A marker that came back to the step where it was
  // picked up counts as unchanged.
  const Drag drag = std::exchange(_drag, NoDrag);
  const int step = drag == EndMarker ? _endStep : _startStep;
  if (drag != NoDrag && step != _stepBefore)
    _delegate->viewChangedIndexIntValueModFlags(drag == EndMarker ? _endStepTag : _startStepTag, 0, step, 0);
  KVView::mouseUp(event);
}
