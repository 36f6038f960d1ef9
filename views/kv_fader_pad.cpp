/*
 * Shows two values of one range, a bar for the current one and a marker for the target, and lets
 * the mouse set the target. Values come in by tag through setFloatValueForTag. Presses and drags
 * go the other way: a height becomes a value, is kept as the target and goes to the delegate under
 * _targTag.
 */
#include "views/kv_fader_pad.h"

#include <algorithm>
#include <cmath>

#include "views/palette.h"

using ui::Rect;

KVFaderPad::KVFaderPad(Rect frame) : KVGriddedView(frame) {
  _bgColor = paletteColor("k4NavBg");
  setMargin(2);
}

int KVFaderPad::getTagAtIndex(int index) const {
  const int tags[] = {_tag, _targTag, _quantizeTag};
  return index >= 0 && index < 3 ? tags[index] : 0;
}

void KVFaderPad::setMinValue(float min) {
  _minValue = min;
  setNeedsDisplay();
}

void KVFaderPad::setMaxValue(float max) {
  _maxValue = max;
  setNeedsDisplay();
}

void KVFaderPad::setFloatValueForTag(float value, int tag) {
  // The first match wins, so the three tags must differ for each value to be reachable.
  if (tag == _quantizeTag)
    _quantize = value != 0;
  else if (tag == _targTag)
    _targValue = value;
  else if (tag == _tag)
    _currValue = value;
  setNeedsDisplay();
}

double KVFaderPad::shareOfValue(float value) const {
  // An empty or reversed range gives 0 instead of a division by zero; 3 in a range of 2 to 6 gives
  // 0.25.
  return _maxValue > _minValue ? std::clamp((value - _minValue) / (_maxValue - _minValue), 0.0f, 1.0f) : 0;
}

void KVFaderPad::drawRect(ui::Canvas& canvas, Rect) {
  drawGround(canvas);
  const Rect area = graphRect();
  if (!_mainColor) return;
  canvas.fill(Rect{area.x, area.y, area.w, std::round(area.h * shareOfValue(_currValue))}, _mainColor->withAlpha(0.45));
  // Taking 3 off the height keeps the marker inside: in an area 103 high, a share of 1 starts it
  // at 100.
  const double target = area.y + std::round((area.h - 3) * shareOfValue(_targValue));
  canvas.fill(Rect{area.x, target, area.w, 3}, _enabled ? *_mainColor : paletteColor("Gray5Clr"));
}

void KVFaderPad::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  if (inEditMode()) return resizeViewMouseDown(event);
  if (event.has(ui::Option)) return _delegate->setDefaultValueForView(_targTag);
  mouseDragged(event);
}

void KVFaderPad::mouseDragged(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return;
  if (inEditMode()) return resizeViewMouseDragged(event);
  if (!_enabled || event.has(ui::Option)) return;
  if (needsLayout()) recalcLayout();
  // shareOfY stops at 0 and 1, so a drag past an end holds that end. A share of 0.3 in 0 to 8 is
  // 2.4, quantized 2.
  const float value = _minValue + (_maxValue - _minValue) * float(shareOfY(convert(event).y));
  _targValue = _quantize ? std::round(value) : value;
  setNeedsDisplay();
  _delegate->viewChangedFloatValue(_targTag, _targValue);
}
