/*
 * Keeps a level for each channel and draws it as a row of lights. New values are limited to the
 * range and stored, with a redraw, when the change is big enough to show. A change of size, range,
 * margin or channel count marks the layout as stale; it is worked out again before the next value
 * is stored or the next drawing. That step also drops the levels to the minimum, so they stay dark
 * until new values come.
 */
#include "views/kv_audio_meter.h"

#include <algorithm>
#include <cmath>

#include "views/kv_view_manager.h"

using ui::Canvas;
using ui::Rect;

namespace {
constexpr double kLight = 2, kPitch = 3;  // a light, and with the gap after it
}

KVAudioMeter::KVAudioMeter(Rect frame) : KVView(frame) {
  _viewStyle = Flat;
  _bgColor = paletteColor("Gray2Clr");
  _bg2Color = paletteColor("Gray1Clr");
  _orientation = Vertical;
  _currValues.fill(-90);
}

void KVAudioMeter::layoutChanged() {
  setNeedsLayoutRecalc(true);
  setNeedsDisplay();
}

void KVAudioMeter::setNumChannels(int count) {
  // The upper limit is the size of _currValues, which drawRect indexes by channel.
  _numChannels = std::clamp(count, 1, kMaxChannels);
  layoutChanged();
}

void KVAudioMeter::setMargin(float margin) {
  _margin = margin;
  layoutChanged();
}

void KVAudioMeter::setMinValue(float min) {
  _minValue = min;
  layoutChanged();
}

void KVAudioMeter::setMaxValue(float max) {
  _maxValue = max;
  layoutChanged();
}

void KVAudioMeter::setFrame(Rect frame) {
  KVView::setFrame(frame);
  setNeedsLayoutRecalc(true);
}

void KVAudioMeter::setFloatValueIndexForTag(float value, int index, int) {
  const int channel = index - _tagIndex;
  // Channels beyond those shown are stored too, as long as the array has a place for them.
  if (channel < 0 || channel >= kMaxChannels || std::isnan(value)) return;
  // This has to come before the value is stored, because the layout resets the levels and sets the
  // scale used below.
  if (needsLayout()) recalcLayout();
  value = limitFloatValue(value, _minValue, _maxValue);
  const float shown = _currValues[channel];
  // 100 points for -80 to 6 make about 1.16 points per decibel, so a step under 0.86 dB is
  // dropped. The comparison is with the stored level, so a slow drift still shows in the end. A
  // fall to the minimum gets through however small, to put out the last light.
  if (value == shown || (value > _minValue && std::abs(shown - value) * _scaleFactor < 1)) return;  // no point moves
  _currValues[channel] = value;
  setNeedsDisplay();
}

void KVAudioMeter::recalcLayout() {
  const ui::Size size = bounds().size();
  const bool horizontal = size.w > size.h;
  const double length = horizontal ? size.w : size.h, breadth = horizontal ? size.h : size.w;
  _orientation = horizontal ? Horizontal : Vertical;
  _scaleFactor = _maxValue > _minValue ? length / (_maxValue - _minValue) : 0;
  _channelWidth = std::trunc(breadth / _numChannels) - (_numChannels - 1) * _margin;
  _numLights = int(length / kPitch);
  _yellowLightIndex = int(_numLights * meterValueAt(-6));
  _currValues.fill(_minValue);
  KVView::recalcLayout();
}

Rect KVAudioMeter::meterRectForChannel(int channel) const {
  const ui::Size size = bounds().size();
  const double at = channel * (_channelWidth + _margin);
  if (_orientation == Vertical) return {at, 0, _channelWidth, size.h};
  // Heights grow upwards, so this puts channel 0 at the top.
  return {0, size.h - (at + _channelWidth), size.w, _channelWidth};
}

float KVAudioMeter::calcIntensityForChLevel(float level, float min, float max) {
  return level < -80 ? 0 : std::clamp((level - min) / (max - min), 0.0f, 1.0f);
}

void KVAudioMeter::drawRect(Canvas& canvas, Rect dirty) {
  if (needsLayout()) recalcLayout();
  drawBackground(canvas, dirty);
  drawBorder(canvas, bounds());
  for (int channel = 0; channel < _numChannels; ++channel) {
    const Rect area = meterRectForChannel(channel);
    if (_bg2Color) canvas.fill(area, *_bg2Color);
    if (_currValues[channel] <= _minValue) continue;
    const float position = meterValueAt(_currValues[channel]);
    for (int light = 0; light < _numLights; ++light) {
      // A light is on once the level reaches into its share. With 10 lights and a position of
      // 0.35, light 3 covers 0.3 to 0.4 and gets 0.5; light 4 gets 0 and ends the row.
      if (calcIntensityForChLevel(position, float(light) / _numLights, float(light + 1) / _numLights) <= 0) break;
      const Color color = light >= _numLights - 1      ? ui::Color{1, 0, 0}
                          : light >= _yellowLightIndex ? ui::Color{1, 1, 0}
                                                       : _mainColor;
      // Without a main colour the lower lights are left out, but the yellow and red ones further
      // on still have to be drawn.
      if (!color) continue;
      const double at = light * kPitch;
      canvas.fill(_orientation == Vertical ? Rect{area.x, at, area.w, kLight} : Rect{at, area.y, kLight, area.h},
                  *color);
    }
  }
}

KVMeter::KVMeter(Rect frame) : KVAudioMeter(frame) {
  _minValue = -80;
  _maxValue = 6;
  _mainColor = ui::Color{0, 0.8f, 0.2f};
  _borderStyle = style::NoBorder;
  clearDrawingFlag(DrawBackground);
}
