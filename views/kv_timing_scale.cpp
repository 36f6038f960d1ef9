/*
 * Shows the timing offset of each step as a diamond beside the step's line and lets the mouse drag
 * it. Offsets are percentages of a step's width. drawRect() also stores the left edge of every
 * diamond it draws in _diamondXLocations, and the mouse methods test against these, so hits follow
 * the last drawing. Outside this view steps are numbered from _baseIndex, inside from 0.
 */
#include "views/kv_timing_scale.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "views/fonts.h"

using ui::Path;
using ui::Point;
using ui::Rect;

namespace {

constexpr double kDiamond = 15, kValueHeight = 20, kDivisionLabelHeight = 20;
constexpr float kPercentPerPixel = 0.5f, kMinPercent = -40, kMaxPercent = 50;

Path polygon(std::initializer_list<Point> corners, Point at) {
  Path path;
  for (const Point& corner : corners) path.lineTo(corner + at);
  path.close();
  return path;
}

}  // namespace

KVTimingScale::KVTimingScale(Rect frame) : KVView(frame) {
  _mainColor = ui::Color::hsb(47 / 360.0, 1, 0.9);
  _bgColor = ui::Color::white(0.2);
  _fontAttrs = namedFont("SuperWhite");
  // Until the first drawing all diamonds count as lying just left of the view, where no press
  // inside it can hit them.
  _diamondXLocations.fill(-kDiamond - 1);
}

// Diamonds are 15 high and drawn from 1 above this line. Being 7 below the middle, it centres them
// roughly: a height of 100 puts the line at 43 and the diamonds from 44 to 59.
void KVTimingScale::init() { _horizonY = std::trunc(bounds().h / 2) - 7; }

// Values

void KVTimingScale::setGrooveLength(int beats) {
  _grooveLength = beats;
  setNeedsDisplay();
}

void KVTimingScale::setTimingOffsetAtIndex(float percent, int step) {
  if (step < 0 || step >= kMaxSteps) return;
  _timingOffsets[step] = percent;
  setNeedsDisplay();
}

void KVTimingScale::setAllTimingValues(const std::array<float, kMaxSteps>& offsets) {
  _timingOffsets = offsets;
  setNeedsDisplay();
}

void KVTimingScale::setIntValueForTag(int value, int tag) {
  debug("KVTimingScale setIntValue: %d tag: %d", value, tag);
  if (tag == _grooveLenTag) setGrooveLength(value);
}

void KVTimingScale::setFloatValueIndexForTag(float value, int index, int) {
  // Undoes the shift that mouseDragged() adds: with a _baseIndex of 16, index 18 is step 2 here.
  // An index that belongs to no step is dropped by the setter.
  setTimingOffsetAtIndex(value, index - _baseIndex);
}

// Look

// A beat's first step has a downward mark, its third an upward one, those between a hollow centre.
void KVTimingScale::drawDiamond(ui::Canvas& canvas, Point at, Mark mark) {
  const ui::Color white = ui::Color::white(1), grey = ui::Color::white(0.5);
  canvas.fill(polygon({{7.5, 0}, {0, 7.5}, {7.5, 15}, {15, 7.5}}, at), mark == Off ? grey : _mainColor.value_or(grey));
  if (mark == Up) canvas.fill(polygon({{3.75, 11.25}, {11.25, 11.25}, {7.5, 15}}, at), white);
  if (mark == Down) canvas.fill(polygon({{3.75, 3.75}, {11.25, 3.75}, {7.5, 0}}, at), white);
  if (mark == Mid) canvas.fill(polygon({{7.5, 3.75}, {3.75, 7.5}, {7.5, 11.25}, {11.25, 7.5}}, at), white);
}

void KVTimingScale::drawRect(ui::Canvas& canvas, Rect) {
  const Rect area = bounds();
  const double width = stepWidth(), centre = std::trunc(width / 2);
  if (_bgColor) canvas.fill(area, *_bgColor);
  canvas.fill(Rect{area.x, _horizonY, area.w, 1}, ui::Color::white(0.7));
  for (int step = 0; step < _numTimeDivisions; ++step) {
    const double x = centre + step * width;
    canvas.fill(Rect{x, kValueHeight, 1, area.h - kValueHeight - kDivisionLabelHeight}, ui::Color::white(0.6));
    constexpr const char* kBetween[] = {"", "e", "+", "a"};
    // Four steps make a beat and only its first shows a number. Starting from 5, the labels run 5
    // e + a 6 e + a.
    const std::string label = step % 4 ? kBetween[step % 4] : std::to_string(_startingStepLabelNum + step / 4);
    drawString(canvas, label, {x - 3, area.h + 1 - kDivisionLabelHeight});
  }
  // Steps beyond the groove are grey. The groove's length counts from beat 1, while this view may
  // start later: a length of 6 in a view that starts at beat 5 colours 4 * 2 = 8 steps.
  const int coloured = 4 * (_grooveLength - _startingStepLabelNum + 1);
  for (int step = 0; step < _numTimeDivisions; ++step) {
    const double x = centre + step * width;
    // The 7 centres the diamond on the step's line. At a step width of 40, an offset of 50 percent
    // moves it 20 to the right, halfway to the next step.
    _diamondXLocations[step] = x - 7 + width * _timingOffsets[step] * 0.01;
    const Mark mark = step >= coloured ? Off : step % 2 ? Mid : step % 4 ? Up : Down;
    drawDiamond(canvas, {_diamondXLocations[step], _horizonY + 1}, mark);
    if (!canMove(step)) {
      drawString(canvas, "Fixed", {x - 13, 4});
      continue;
    }
    char text[24];
    std::snprintf(text, sizeof text, "%3.2f", _timingOffsets[step]);
    drawString(canvas, text, {x - 10, 4});
  }
}

// Mouse

void KVTimingScale::mouseDown(const ui::Event& event) {
  const Point at = convert(event);
  _trackingDiamond = -1;
  // Only the band where the diamonds are drawn takes presses. Since tracking was reset above,
  // dragging from elsewhere does nothing.
  if (at.y < _horizonY || at.y > _horizonY + 16) return;
  for (int step = 0; step < _numTimeDivisions; ++step) {
    const double left = _diamondXLocations[step];
    if (!canMove(step) || at.x < left || at.x > left + kDiamond) continue;
    // With the option key the delegate is asked for the default value and no drag begins.
    if (event.has(ui::Option))
      _delegate->setDefaultValueForViewIndex(_tag, _baseIndex + step);
    else
      _trackingDiamond = step;  // the later one lies on top
  }
  _mouseDownX = at.x;
}

void KVTimingScale::mouseDragged(const ui::Event& event) {
  if (_trackingDiamond < 0) return;
  const double x = convert(event).x;
  float& offset = _timingOffsets[_trackingDiamond];
  // Adds the movement since the last event: 10 pixels to the right make 5 percent, whatever the
  // step's width. The start point moves along even at a limit, so turning back takes effect at
  // once.
  offset = std::clamp(offset + kPercentPerPixel * float(x - _mouseDownX), kMinPercent, kMaxPercent);
  _mouseDownX = x;
  setNeedsDisplay();
  _delegate->viewChangedIndexFloatValueModFlags(_tag, _baseIndex + _trackingDiamond, offset, 0);
}

void KVTimingScale::rightMouseDown(const ui::Event& event) {
  // Set before the base class handles the press, so that the step is known to whatever follows
  // from it.
  _contextStep = subItemIndexAt(convert(event));
  KVView::rightMouseDown(event);
}

// Whose diamond is there, wherever it was dragged; between them the column counts.
int KVTimingScale::subItemIndexAt(Point at) const {
  // Counts down because a later diamond covers an earlier one, which agrees with the choice in
  // mouseDown(). Only x matters here, not the height.
  for (int step = _numTimeDivisions - 1; step >= 0; --step)
    if (at.x >= _diamondXLocations[step] && at.x <= _diamondXLocations[step] + kDiamond) return step;
  // At a step width of 40, x = 95 falls into column 2. Points beyond the ends give the first or
  // last step, so the result is never -1 while there are steps.
  return limitIntValue(int(at.x / stepWidth()), 0, _numTimeDivisions - 1);
}
