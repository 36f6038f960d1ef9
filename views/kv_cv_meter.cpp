#include "views/kv_cv_meter.h"

#include <cmath>

#include "views/palette.h"

using ui::Rect;

KVCvMeter::KVCvMeter(Rect frame) : KVView(frame) {
  _viewStyle = Flat;
  _bgColor = paletteColor("Gray1Clr");
  _mainColor = ui::Color::hsb(34 / 360.0, 0.89, 0.85);  // the colour of control voltage
}

void KVCvMeter::setFloatValue(float value) {
  if (std::isnan(value) || value == _value) return;
  _value = value;
  setNeedsDisplay();
}

void KVCvMeter::drawRect(ui::Canvas& canvas, Rect) {
  const Rect area = bounds();
  const bool across = area.w > area.h;
  const double length = (across ? area.w : area.h) - 2;
  const auto place = [&](float value) {
    const float range = _maxValue - _minValue;
    return range > 0 ? std::round(length * (limitFloatValue(value, _minValue, _maxValue) - _minValue) / range) : 0;
  };
  const auto bar = [&](double from, double to, ui::Color color) {
    const double low = 1 + std::min(from, to), size = std::max(1.0, std::abs(to - from));
    canvas.fill(across ? Rect{low, 1, size, area.h - 2} : Rect{1, low, area.w - 2, size}, color);
  };
  drawBackground(canvas, area);
  if (_mainColor) bar(place(0), place(_value), *_mainColor);
  bar(place(0), place(0), ui::Color::white(1, 0.4));
  drawBorder(canvas, area);
}
