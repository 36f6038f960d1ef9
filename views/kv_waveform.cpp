/*
 * Keeps the latest values and draws them as a line, dropping the oldest when the width is used up.
 * New values only set a flag; animate turns it into one redraw, however many values came in
 * between.
 */
#include "views/kv_waveform.h"

#include <cmath>

#include "views/palette.h"

using ui::Rect;

namespace {
constexpr double kStep = 2;  // pixels a point
}

KVWaveform::KVWaveform(Rect frame) : KVGriddedView(frame) { _bgColor = paletteColor("k4NavBg"); }

void KVWaveform::addDataPoint(float value) {
  if (std::isnan(value)) return;
  // A width of 130 keeps 130 / 2 + 2 = 67 points, a little more than fits, so the line reaches the
  // left edge.
  _points.push_back(value);
  while (double(_points.size()) > bounds().w / kStep + 2) _points.pop_front();
  _changed = true;
}

void KVWaveform::setMinValue(float min) {
  _minValue = min;
  setNeedsDisplay();
}

void KVWaveform::setMaxValue(float max) {
  _maxValue = max;
  setNeedsDisplay();
}

void KVWaveform::animate() {
  if (_changed) setNeedsDisplay();
  _changed = false;
}

void KVWaveform::drawRect(ui::Canvas& canvas, Rect) {
  drawGround(canvas);
  const Rect area = graphRect();
  if (_minValue < 0 && _maxValue > 0) {
    const double zero = std::floor(yOfShare(-_minValue / (_maxValue - _minValue)));
    canvas.fill(Rect{area.x, zero, area.w, 1}, ui::Color::white(1, 0.15));
  }
  if (_points.empty() || !_mainColor || !(_maxValue > _minValue)) return;
  ui::Path line;
  double x = area.maxX();
  // Runs backwards from the newest point at the right edge until it leaves the graph.
  for (auto point = _points.rbegin(); point != _points.rend() && x >= area.x; ++point, x -= kStep)
    line.lineTo({x, yOfShare((limitFloatValue(*point, _minValue, _maxValue) - _minValue) / (_maxValue - _minValue))});
  canvas.stroke(line, *_mainColor, 1.5);
}
