/*
 * Draws a bar for each step, from the zero line to its value, and lets the pointer paint new
 * values across the row. The limits come from a table by range mode, or from tags of their own
 * when the range is custom. Mouse handlers pass the pointer to setStepFrom, which turns its height
 * into a value, stores it through setStepValue and tells the delegate. setStepValue alone only
 * stores and redraws, so values from the model aren't reported back. yOfValue turns values into
 * heights for drawing.
 */
#include "views/kv_slider_row2.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "model/runtime/notes.h"
#include "views/kv_view_manager.h"
#include "views/numbers.h"

using ui::Point;
using ui::Rect;

namespace {

// kCap is the thickness of the line that marks a value at the end of its bar.
constexpr double kLabelHeight = 13, kCap = 2;

// Indexed by RangeMode, so the order counts. The entries with false keep fractions.
constexpr KVSliderRow2::Range kRanges[] = {{-12, 12}, {-24, 24}, {-48, 48}, {1, 16}, {-1, 1, false}, {0, 1, false},
                                           {1, 4},    {1, 8},    {1, 32},   {1, 64}, {0, 127}};

}  // namespace

KVSliderRow2::KVSliderRow2(Rect frame) : KVRow(frame) {
  _fontAttrs = namedFont("KSliderRowSmallFont");
  _ledOffColor = ui::Color::white(0.45);
}

void KVSliderRow2::setNumColsNumRows(int cols, int rows) {
  KVRow::setNumColsNumRows(cols, rows);
  // Follows the base call because it reads _numCols. Columns that remain keep their values.
  _values.resize(_numCols);
}

// Values

void KVSliderRow2::setStepValue(int step, float value) {
  // The step must be a valid index, as it isn't checked here. NaN is refused because it would pass
  // as a change each time.
  if (std::isnan(value) || _values[step] == value) return;
  _values[step] = value;
  redrawColumn(step);
  // The joined line runs into the neighbouring columns, so one column isn't enough.
  if (_drawMode == Lines) setNeedsDisplay();
}

KVSliderRow2::Range KVSliderRow2::rangeOf(RangeMode mode, bool minLabelIsOff) {
  Range range = kRanges[mode];
  // Makes room for the off position: 1 to 16 becomes 0 to 16, and -12 to 12 becomes -13 to 12.
  // Other ranges, such as 0 to 127, stay as they are.
  if (minLabelIsOff && (mode <= TwoOctaves || range.min == 1)) --range.min;
  return range;
}

void KVSliderRow2::setRangeMode(int mode) {
  _rangeMode = mode;
  // A mode outside the table is remembered but leaves the limits alone.
  if (mode < 0 || mode >= int(std::size(kRanges))) return;
  const Range range = rangeOf(RangeMode(mode), _minLabelIsOff);
  setMinValueMaxValueQuantizeNeedsDisplay(range.min, range.max, range.quantize, true);
}

void KVSliderRow2::setMinValueMaxValueQuantizeNeedsDisplay(float min, float max, bool quantize, bool needsDisplay) {
  _minValue = min;
  _maxValue = max;
  _quantize = quantize;
  if (needsDisplay) setNeedsDisplay();
}

void KVSliderRow2::setQuantizeMode(int mode) { _quantize = mode != 0; }

void KVSliderRow2::setMinLabelIsOff(bool off) {
  _minLabelIsOff = off;
  // Starts from the table again, so repeated calls don't lower the minimum further.
  setRangeMode(_rangeMode);
}

void KVSliderRow2::setLabelMode(int mode) {
  _labelMode = mode;
  setNeedsDisplay();
}

void KVSliderRow2::setDrawStripes(bool draw) {
  _drawStripes = draw;
  setNeedsDisplay();
}

void KVSliderRow2::showValueLabels(bool show) {
  _showValueLabels = show;
  setNeedsDisplay();
}

void KVSliderRow2::drawGateLabels(bool draw) {
  _drawGateLabels = draw;
  setNeedsDisplay();
}

void KVSliderRow2::setLedOffColor(Color color) {
  _ledOffColor = color;
  setNeedsDisplay();
}

int KVSliderRow2::getTagAtIndex(int index) const {
  // The base class's tags come first, and this class's own follow from there.
  const int own = index - KVRow::getNumTags();
  const int tags[] = {_rangeModeTag, _labelModeTag, _baseNoteNumTag, _minValueTag, _maxValueTag, _quantizeModeTag};
  return own < 0 ? KVRow::getTagAtIndex(index) : own < int(std::size(tags)) ? tags[own] : 0;
}

void KVSliderRow2::setFloatValueForTag(float value, int tag) {
  // 0 is what getTagAtIndex returns for no tag, so it mustn't match a setting whose tag is 0.
  if (tag == 0) return;
  if (tag == _rangeModeTag)
    setRangeMode(toInt(value));
  else if (tag == _labelModeTag)
    setLabelMode(toInt(value));
  else if (tag == _baseNoteNumTag)
    _baseNoteNum = toInt(value), setNeedsDisplay();
  else if (tag == _minValueTag)
    _rangeMode == CustomRange ? setMinValue(value) : void();
  else if (tag == _maxValueTag)
    _rangeMode == CustomRange ? setMaxValue(value) : void();
  else if (tag == _quantizeModeTag)
    setQuantizeMode(toInt(value));
  else
    KVRow::setIntValueForTag(toInt(value), tag);
}

// Look

void KVSliderRow2::setupStyles() {
  readStyles(
      {style::MainColor, style::BgColor, style::Bg2Color, style::BorderColor, style::TextColor, style::BorderStyle});
}

Rect KVSliderRow2::barArea() const {
  const double low = _showValueLabels ? kLabelHeight : 2;
  // A view 60 high with labels has bars from 13 up, 45 high. The floor of 1 keeps setStepFrom from
  // dividing by zero in a very low view.
  return {0, low, bounds().w, std::max(bounds().h - low - 2, 1.0)};
}

double KVSliderRow2::yOfValue(float value) const {
  const Rect area = barArea();
  const double share =
      _maxValue > _minValue ? std::clamp((value - _minValue) / (_maxValue - _minValue), 0.0f, 1.0f) : 0;
  // The cap's thickness is taken off so that it stays inside at the maximum. For 0.5 in a range of
  // 0 to 1 and an area 45 high from 13, 43 * 0.5 rounds to 22, which gives 35.
  return area.y + std::round((area.h - kCap) * share);
}

std::string KVSliderRow2::labelFor(float value) const {
  char text[24];
  if ((_drawGateLabels && value == 0) || (_minLabelIsOff && value <= _minValue)) return "  --";
  const float base = float(_baseNoteNum);
  // Rounding down makes -0.5 the interval -1; with base note 60 that is note 59.
  const int whole = toInt(std::floor(base + value) - base);  // what sounds: the note is cut, not its interval
  switch (_labelMode) {
    case IntervalNumerals:
      return quarlo_model::K2IntervalINameFromNum(whole);
    case IntervalNames:
      return quarlo_model::K2IntervalMNameFromNum(whole);
    case NoteNames:
      return quarlo_model::K2NoteNameFromNum(_baseNoteNum + whole);
    case Divisions: {
      static const auto menu = KVViewManager::instance().getMenu("ClockDiv");
      const auto item = menu->itemAtIndex(whole);
      return item ? item->title() : "";
    }
    default:
      break;
  }
  if (_quantize)
    std::snprintf(text, sizeof text, "%d", whole);
  else
    std::snprintf(text, sizeof text, cellWidth() < 28 ? "%1.1f" : "%3.2f", value);
  return text;
}

void KVSliderRow2::drawRect(ui::Canvas& canvas, Rect dirty) {
  drawColumns(canvas, dirty);
  const Rect area = barArea();
  // Clamped like other values: in a range of 1 to 16 the zero line lies at the bottom, and bars
  // grow from there.
  const double zero = yOfValue(0);
  const auto across = [&](double y, double alpha) {
    const Rect line = Rect{0, y, bounds().w, 1}.intersection(dirty);
    if (!line.empty()) canvas.fill(line, ui::Color::white(1, alpha));
  };
  if (_drawStripes) {
    for (int quarter = 1; quarter < 4; ++quarter) across(area.y + std::round(area.h * quarter / 4), 0.06);
    if (_minValue < 0) across(zero, 0.22);
  }

  const ui::Color lit = _mainColor.value_or(ui::Color::white(1)), off = _ledOffColor.value_or(ui::Color::white(0.45));
  const ui::Color bright = lit.blended(0.55, ui::Color::white(1)), textColor = _textColor.value_or(_fontAttrs.color);
  ui::FontAttrs font = _fontAttrs;
  ui::Path joined;
  const auto [first, end] = columnsIn(dirty);
  for (int step = first; step < end; ++step) {
    const Rect column = columnRect(step);
    const bool plays = stepInActiveZone(step) && !skipped(step), now = plays && step == _currStep;
    const ui::Color color = now ? bright : plays ? lit : off;
    const double y = yOfValue(_values[step]), x = column.x + 2, width = column.w - 4 - (_gutterWidth > 0);
    // Negative values hang below the zero line, so the bar's ends are put in order first.
    const double low = std::min(y, zero), high = std::max(y, zero);
    if (high > low) canvas.fill(Rect{x, low, width, high - low}, color.withAlpha(now ? 0.6 : 0.35));
    canvas.fill(Rect{x, y, width, kCap}, color);
    if (_drawMode == Lines) joined.lineTo({column.midX(), y + 1});
    if (!_showValueLabels || dirty.y > kLabelHeight) continue;
    const std::string text = labelFor(_values[step]);
    font.color = plays ? textColor : textColor.withAlpha(0.45);
    canvas.text(text, {std::round(column.x + (column.w - ui::textSize(text, font).w) / 2), 0}, font);
  }
  if (_drawMode == Lines) canvas.stroke(joined, bright.withAlpha(0.7), 1);
  drawBorder(canvas, bounds());
}

// Mouse

void KVSliderRow2::setStepFrom(Point at, int step) {
  const Rect area = barArea();
  // The way back from yOfValue: a third of the way up a range of 1 to 16 gives 6. Points beyond
  // the area give the limits.
  const float share = std::clamp((at.y - area.y) / area.h, 0.0, 1.0),
              value = _minValue + (_maxValue - _minValue) * share;
  const float wanted = _quantize ? std::round(value) : value;
  // Saved only when the drag enters a step, so _prevValue is the value from before the drag
  // reached it, not the last one in between.
  if (step != _draggedStep) _prevValue = _values[step];
  // Set before the early return, because the loop in mouseDragged relies on it to advance.
  _draggedStep = step;
  if (wanted == _values[step]) return;
  setStepValue(step, wanted);
  _delegate->viewChangedIndexFloatValueModFlags(_tag, step, wanted, 0);
}

void KVSliderRow2::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVRow::mouseDown(event);
  const Point at = convert(event);
  const int step = subItemIndexAt(at);
  if (step < 0 || !_enabled || !_mouseable) return;
  if (event.has(ui::Option)) return _delegate->setDefaultValueForViewIndex(_tag, step);
  // Makes setStepFrom save _prevValue afresh for this press.
  _draggedStep = -1;
  setStepFrom(at, step);
}

void KVSliderRow2::mouseDragged(const ui::Event& event) {
  if (_draggedStep < 0 || isContextualMenuEvent(event)) return;
  const Point at = convert(event);
  // Keeps x within the view, so a drag past a side goes on at the edge.
  const int step = subItemIndexAt({std::clamp(at.x, 0.0, bounds().w - 1), at.y});
  if (event.has(ui::Shift)) return setStepFrom(at, _draggedStep);  // stays on its step
  const int way = step < _draggedStep ? -1 : 1;                    // a quick pointer leaves no step out
  while (_draggedStep != step) setStepFrom(at, _draggedStep + way);
  // Also covers movement within one step, where the loop doesn't run. From step 2 to 5, steps 3, 4
  // and 5 all take the pointer's present height.
  setStepFrom(at, step);
}

void KVSliderRow2::mouseUp(const ui::Event& event) {
  // From here on mouseDragged ignores events until the next press on a step.
  _draggedStep = -1;
  KVView::mouseUp(event);
}

// A row whose values run from 0 to 1 with fractions, where 0 is labelled with dashes. The second
// background is a lighter blend of the first, so _bgColor has to be set before it.
KVGateRow2::KVGateRow2(Rect frame) : KVSliderRow2(frame) {
  _bgColor = paletteColor("SeqGreenClr");
  _bg2Color = _bgColor->blended(0.12, ui::Color::white(1));
  _drawGateLabels = true;
  setRangeMode(Unipolar);
}
