/*
 * Draws a rotary control as an arc and turns vertical mouse movement into values. A value set from
 * outside is converted to the view's own scale and checked against the bounds; a drag changes the
 * stored value directly and reports it to the delegate. The stored value gives an angle, and the
 * angle gives the arc to stroke. The paths depend on the size, so a new frame requests a layout,
 * which drawRect carries out before painting.
 */
#include "views/kv_knob.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "views/file_values.h"
#include "views/kv_view_manager.h"
#include "views/numbers.h"

using ui::Canvas;
using ui::Event;
using ui::Path;
using ui::Rect;

namespace {

// The scale sweeps 290 degrees clockwise over the top; the middle of the range lands at 235 - 145
// = 90, straight up.
constexpr float kMinAngle = 235, kMaxAngle = -55;
constexpr float kPixelsForRange = 100, kFinePixelsForRange = 1000;

// The fraction is dropped, so a width of 30.9 takes the face for 30.
int knobImage(double width) {
  switch (int(width)) {
    case 22:
      return imageNamed("EmbossKnob22");
    case 30:
      return imageNamed("EmbossKnob30");
    case 35:
      return imageNamed("EmbossKnob35");
    case 40:
      return imageNamed("EmbossKnob40");
    case 46:
      return imageNamed("EmbossKnob46");
    default:
      return imageNamed("EmbossKnob25");
  }
}

}  // namespace

KVKnob::KVKnob(Rect frame) : KVView(frame) {
  _bgColor = paletteColor("k3ModStdBg");
  _borderColor = paletteColor("k3ModStdBg");
}

// Value

int KVKnob::intValue() const { return toInt(_currValue); }

void KVKnob::setFloatValue(float external) {
  float value = convertExternalValueToInternal(external);
  if (_valueMode == Level) value = std::max(value, _minValue);  // 0 lies infinitely far below the scale
  // Storing an equal value again would overwrite _prevCtlValue, and prevFloatValue would lose the
  // value before the last change.
  if (value == _currValue) return;
  rawSetFloatValue(value);
  setNeedsDisplay();
}

void KVKnob::rawSetFloatValue(float value) {
  // Negating the whole test refuses NaN too, which fails both comparisons.
  if (!(value >= _minValue && value <= _maxValue)) return;
  _prevCtlValue = _currValue;
  _currValue = value;
  const float angle = currKnobAngle();
  // _prevAngle moves only when this test passes, so small steps add up until they exceed 10
  // degrees, about 0.035 on a scale from 0 to 1.
  if (std::abs(angle - _prevAngle) <= 10) return;
  _prevAngle = angle;
  setNeedsDisplay();
}

void KVKnob::setMinValue(float min) {
  _minValue = min;
  rawSetFloatValue(_currValue);
}

void KVKnob::setMaxValue(float max) {
  _maxValue = max;
  rawSetFloatValue(_currValue);
}

float KVKnob::currKnobAngle() const {
  // An empty range would divide by zero below.
  if (!(_maxValue > _minValue)) return kMinAngle;
  const float share = (_currValue - _minValue) / (_maxValue - _minValue);
  return kMinAngle + (kMaxAngle - kMinAngle) * std::clamp(share, 0.0f, 1.0f);  // new bounds can leave the value outside
}

void KVKnob::setIndicatorMode(IndicatorMode mode) {
  _indicatorMode = mode;
  setNeedsDisplay();
}

// Look

void KVKnob::setupStyles() { readStyles({style::MainColor, style::AltColor, style::BgColor, style::BorderColor}); }

std::vector<int> KVKnob::colorStyleKeys() const {
  return {style::MainColor, style::AltColor, style::BgColor, style::BorderColor, style::TextColor};
}

void KVKnob::setFrame(Rect frame) {
  KVView::setFrame(frame);
  setNeedsLayoutRecalc(true);
}

void KVKnob::recalcLayout() {
  const Rect area = bounds();
  _bgPath = Path::oval(area);
  _gutterPath = Path();
  // At width 25 the radius is 10 and the flat stroke 5 wide, so the ring just reaches the edge at
  // 12.5.
  _gutterPath.arc({area.midX(), area.midY()}, std::trunc(0.4 * area.w), kMinAngle, kMaxAngle, true);
  KVView::recalcLayout();
}

Path KVKnob::valueArc(double radius) const {
  const double angle = currKnobAngle();
  double from = kMinAngle, to = angle;
  if (_indicatorMode == FromTop) {  // never shorter than 10 degrees
    // The arc runs clockwise, so from must be the larger angle. 235 gives 235 to 85, 0 gives 95 to
    // 0, and 88 gives 93 to 83, a short mark that moves with the value.
    from = angle >= 95 ? angle : angle > 85 ? angle + 5 : 95;
    to = angle >= 95 ? 85 : angle > 85 ? angle - 5 : angle;
  }
  Path arc;
  arc.arc({bounds().midX(), bounds().midY()}, radius, from, to, true);
  return arc;
}

void KVKnob::drawRect(Canvas& canvas, Rect) {
  if (needsLayout()) recalcLayout();
  const double width = bounds().w;
  const bool skinned = _viewStyle == Skinned;
  const double flatWidth = std::trunc(0.2 * width);
  if (!skinned) {
    if (drawBackground() && _borderColor) canvas.fill(_bgPath, *_borderColor);
    if (_bgColor) canvas.stroke(_gutterPath, *_bgColor, flatWidth, true);
  }
  const double radius = !skinned ? std::trunc(0.4 * width) : width == 25 ? 0.325 * width : std::trunc(0.3 * width);
  if (_mainColor) canvas.stroke(valueArc(radius), *_mainColor, !skinned ? flatWidth : width >= 35 ? 4 : 3, true);
  if (skinned)
    if (const auto face = KVViewManager::instance().getImage(knobImage(width))) {
      const double margin = (width - face->size().w) / 2;  // not every width has a face of its own
      canvas.image(*face, ui::Point{bounds().x + margin, bounds().y + margin}, 0.8);
    }
  if (!_label.empty()) {
    const ui::Size text = ui::textSize(_label, _fontAttrs);
    drawString(canvas, _label, {bounds().midX() - text.w / 2, bounds().midY() - text.h / 2}, _fontAttrs);
  }
  if (inEditMode()) drawResizeControls(canvas);
}

// Mouse

void KVKnob::trackMouse(const Event& event) {
  const float at = convert(event).y;
  const float step = (_maxValue - _minValue) / (event.has(ui::Shift) ? kFinePixelsForRange : kPixelsForRange);
  _prevCtlValue = _currValue;
  if (_maxValue > _minValue) {
    // Each event adds just the distance since the last one, so pressing Shift halfway changes the
    // speed without a jump. On a scale from 0 to 1, five pixels add 0.05, or 0.005 with Shift.
    _prevDragValue = limitFloatValue(_prevDragValue + (at - _basePixel) * step, _minValue, _maxValue);
    _currValue = _prevDragValue;
  }
  _basePixel = at;
  setNeedsDisplay();
  _delegate->viewChangedFloatValue(_tag, floatValue());
}

void KVKnob::mouseDown(const Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  if (inEditMode()) return resizeViewMouseDown(event);
  if (event.has(ui::Option)) return _delegate->setDefaultValueForView(_tag);
  _dragging = true;
  _basePixel = convert(event).y;
  _prevDragValue = _currValue;
}

void KVKnob::mouseDragged(const Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDragged(event);
  if (event.has(ui::Option)) return;
  if (inEditMode()) return resizeViewMouseDragged(event);
  if (_dragging) trackMouse(event);
}

void KVKnob::mouseUp(const Event& event) {
  const bool dragged = std::exchange(_dragging, false);  // it ends whatever keys are down by now
  // The release counts as a last step, so even a click without movement reports the value once.
  if (dragged && !isContextualMenuEvent(event) && !event.has(ui::Option) && !inEditMode()) trackMouse(event);
}

bool KVKnob::setFileValue(std::string_view key, std::string_view value) {
  if (key != "indicator") return KVView::setFileValue(key, value);
  // The words must stand in the order of IndicatorMode, as their position becomes the mode.
  setIndicatorMode(IndicatorMode(ui::choiceIn(value, {"minimum", "top"})));
  return true;
}
