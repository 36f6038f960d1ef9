/*
 * Turns pointer movement into a value between two limits, and a value back into a thumb position.
 * Layout comes first: recalcLayout derives the travel from the frame, and both conversions depend
 * on it. Values set from outside pass through rawSetFloatValue, which clamps, rounds and then
 * places the thumb. A drag goes the other way through movePixelTo, which places the thumb and
 * computes the value from it. The delegate hears of mouse actions only, so a setter called by the
 * owner doesn't echo back.
 */
#include "views/kv_slider.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "views/file_values.h"
#include "views/image_series.h"
#include "views/kv_view_manager.h"
#include "views/numbers.h"
#include "views/view_images.h"

using ui::Canvas;
using ui::Event;
using ui::Rect;

KVSlider::KVSlider(Rect frame) : KVView(frame) { _bgColor = paletteColor("k3ModStdBg"); }

// Value

int KVSlider::intValue() const { return toInt(_scaledValue); }

// Skipping an equal value keeps _prevValue. It also spares the fraction that movePixelTo leaves in
// _pixelValue when the same value comes back during a drag.
void KVSlider::setFloatValue(float value) {
  if (value != _scaledValue) rawSetFloatValue(value);
}

// The old value is saved first, then the new one is clamped, rounded and turned into a pixel. In a
// quantized range of 0 to 16, 20 becomes 16 and 6.6 becomes 7. If the minimum lies above the
// maximum, the minimum wins.
void KVSlider::rawSetFloatValue(float value) {
  _prevValue = _scaledValue;
  value = std::max(std::min(value, _maxValue), _minValue);
  _scaledValue = _quantize ? std::round(value) : value;
  _pixelValue = std::trunc(pixelValueForFloatValue(_scaledValue));
  setNeedsDisplay();
}

// Clamps the current value again, so a new limit can change it: 0.2 becomes 0.5 when the minimum
// rises to 0.5.
void KVSlider::setMinValue(float min) {
  _minValue = min;
  rawSetFloatValue(_scaledValue);
}

void KVSlider::setMaxValue(float max) {
  _maxValue = max;
  rawSetFloatValue(_scaledValue);
}

float KVSlider::pixelValueForFloatValue(float value) const {
  // Written as a negation so that NaN gives 0 too. Only values strictly between the limits reach
  // the division, so equal limits can't divide by zero. On a travel of 80 and a range of 0 to 1,
  // 0.25 lands on 20.
  if (!(value > _minValue)) return 0;
  return value >= _maxValue ? _sliderMaxPixel : _sliderMaxPixel * (value - _minValue) / (_maxValue - _minValue);
}

// Doesn't round the present value; that waits until it is next set, laid out or dragged.
void KVSlider::setQuantize(float quantize) { _quantize = toInt(quantize) != 0; }

// Layout and look

void KVSlider::setThumbRatio(float ratio) {
  _thumbRatio = ratio;
  recalcLayout();
  setNeedsDisplay();
}

void KVSlider::setFrame(Rect frame) {
  KVView::setFrame(frame);
  recalcLayout();
}

// A 100 by 20 frame is horizontal: ratio 0.5 makes the thumb 50 long and leaves a travel of 50.
// Ratio 0 still gives a thumb of 20, as it can't be shorter than it is wide. Ratio 1 leaves no
// travel. A square frame counts as vertical.
void KVSlider::recalcLayout() {
  const ui::Size size = bounds().size();
  const bool horizontal = size.w > size.h;
  const float length = horizontal ? size.w : size.h;
  _orientation = horizontal ? Horizontal : Vertical;
  _thumbWidth = horizontal ? size.h : size.w;
  _thumbLength = std::max(_thumbRatio * length, _thumbWidth);
  _sliderMaxPixel = length - _thumbLength;
  // The value stays and the pixel is computed anew, because the old one belonged to the old
  // travel.
  rawSetFloatValue(_scaledValue);
  KVView::recalcLayout();
}

Rect KVSlider::getCurrThumbRect() const {
  const double at = std::trunc(_pixelValue);
  return _orientation == Horizontal ? Rect{at, 0, _thumbLength, _thumbWidth} : Rect{0, at, _thumbWidth, _thumbLength};
}

void KVSlider::setupStyles() {
  readStyles({style::MainColor, style::BgColor, style::Bg2Color, style::BorderColor, style::TextColor,
              style::BorderStyle, style::TopRightCorner, style::TopLeftCorner, style::BottomRightCorner,
              style::BottomLeftCorner, style::CornerRadius});
}

std::vector<int> KVSlider::colorStyleKeys() const {
  return {style::MainColor, style::BgColor, style::BorderColor, style::TextColor};
}

void KVSlider::drawRect(Canvas& canvas, Rect) {
  const auto image = [](int index) { return KVViewManager::instance().getImage(index); };
  const bool skinned = _viewStyle == Skinned, horizontal = _orientation == Horizontal;
  if (_bgColor) canvas.fill(bounds(), *_bgColor);
  if (skinned && horizontal)
    drawImageSeriesHorizRect(canvas, bounds(), image(imageNamed("EmbossHorizGutterLeft16")),
                             image(imageNamed("EmbossHorizGutterCenter16")),
                             image(imageNamed("EmbossHorizGutterRight16")));
  else if (skinned)
    drawImageSeriesVertRect(canvas, bounds(), image(imageNamed("EmbossVertGutterBottom")),
                            image(imageNamed("EmbossVertGutterCenter")), image(imageNamed("EmbossVertGutterTop")), 1);
  // A disabled slider shows its background and gutter, but no thumb, border or resize controls.
  if (!_enabled) return;

  if (_thumbRatio != 1 && _mainColor) {
    Rect thumb = getCurrThumbRect();
    if (skinned && horizontal) {
      thumb.h -= 2;
      canvas.fill(thumb.inset(1), *_mainColor);
      drawImageSeriesHorizRect(canvas, thumb, image(imageNamed("EmbossHorizScrollerThumbLeft16")),
                               image(imageNamed("EmbossHorizScrollerThumbCenter16")),
                               image(imageNamed("EmbossHorizScrollerThumbRight16")), 0.6);
    } else if (skinned) {
      canvas.fill(Rect{thumb.x + 1, thumb.y + 1, thumb.w - 3, thumb.h - 2}, *_mainColor);
      drawImageSeriesVertRect(canvas, thumb, image(imageNamed("EmbossVertScrollerThumbBottom16")),
                              image(imageNamed("EmbossVertScrollerThumbCenter16")),
                              image(imageNamed("EmbossVertScrollerThumbTop16")), 1);
    } else if (!horizontal && _roundedThumb) {
      // The circle sits at the low end of the thumb's rect, however long the thumb is.
      canvas.fill(ui::Path::oval({thumb.x, thumb.y, thumb.w, thumb.w}), *_mainColor);
    } else {
      canvas.fill(horizontal || !drawBorder() ? thumb : thumb.inset(1, 0), *_mainColor);
    }
  }
  if (!skinned) drawBorder(canvas, bounds());
  if (inEditMode()) drawResizeControls(canvas);
}

// Mouse

void KVSlider::notifyValueChanged() {
  if (_mode == Decimal)
    _delegate->viewChangedFloatValue(_tag, _scaledValue);
  else
    _delegate->viewChangedIntValue(_tag, intValue());
}

double KVSlider::along(const Event& event) const {
  const ui::Point at = convert(event);
  return _orientation == Horizontal ? at.x : at.y;
}

// Callers check canMove first, since this divides by the travel. The pixel keeps its fraction even
// when the value is rounded, so small movements add up: pixel 33 of 80 in a range of 0 to 16 is
// 6.6, stored as 7, and the drag goes on from 33.
void KVSlider::movePixelTo(double pixel) {
  _pixelValue = std::max(std::min(float(pixel), _sliderMaxPixel), 0.0f);
  _prevValue = _scaledValue;
  const float value = _minValue + (_maxValue - _minValue) * _pixelValue / _sliderMaxPixel;
  _scaledValue = _quantize ? std::round(value) : value;
  setNeedsDisplay();
}

void KVSlider::mouseDown(const Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  if (inEditMode()) return resizeViewMouseDown(event);
  if (event.has(ui::Option)) return _delegate->setDefaultValueForView(_tag);
  if (!_enabled) return;
  _dragging = true;
  _basePixel = along(event);
  // A press on the thumb leaves it in place; only the following drag moves it.
  if (!canMove() || getCurrThumbRect().contains(convert(event))) return;
  movePixelTo(_basePixel - _thumbLength / 2);  // the thumb's middle comes under the pointer
  // Taken from the clamped pixel: with a thumb of 20 and a travel of 80, a press at 97 asks for
  // 87, gets 80, and the drag counts from 90.
  _basePixel = _pixelValue + _thumbLength / 2;
  notifyValueChanged();
}

void KVSlider::mouseDragged(const Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDragged(event);
  if (inEditMode()) return resizeViewMouseDragged(event);
  if (event.has(ui::Option) || !_enabled || !canMove()) return;
  const float at = along(event);
  // Counted from the previous event, not from the press, so Shift can change in mid-drag without a
  // jump. With it, 10 pixels move the thumb by 1.
  const float by = (at - _basePixel) * (event.has(ui::Shift) ? 0.1f : 1.0f);
  _basePixel = at;
  movePixelTo(_pixelValue + (_dragging ? by : 0));
  notifyValueChanged();
}

// A drag always ends, whatever keys are down by now.
void KVSlider::mouseUp(const Event&) {
  if (!std::exchange(_dragging, false) || !_momentary) return;
  // The clamp still applies, so a range of 1 to 16 springs back to 1.
  setFloatValue(0);
  notifyValueChanged();
}

bool KVSlider::setFileValue(std::string_view key, std::string_view value) {
  if (key != "thumb") return KVView::setFileValue(key, value);
  setThumbRatio(float(ui::numberIn(value)));
  return true;
}
