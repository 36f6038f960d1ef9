#include "views/kv_box.h"

#include "views/file_values.h"
#include "views/palette.h"

using ui::Canvas;
using ui::Event;
using ui::Rect;

KVBox::KVBox(Rect frame)
    : Box(frame),
      _mainColor(paletteColor("Gray9Clr")),
      _altColor(paletteColor("Gray5Clr")),
      _bgColor(paletteColor("Gray0Clr")),
      _borderColor(paletteColor("Gray2Clr")) {}

void KVBox::setColor(Color& mine, Color color) {
  mine = color;
  setNeedsDisplay();
}

void KVBox::setColor(ui::Color color) {
  if (_mainColor == color) return;
  _mainColor = color;
  _altColor = ui::Color::hsb(color.hue(), color.saturation() * 0.7, color.brightness() * 0.8);
  setNeedsDisplay();
}

void KVBox::setupStyles() {
  const auto table = styleTable();
  debug("KVBox.setupStyles, styleTable: %p", static_cast<void*>(table.get()));
  if (!table) return;
  _bgColor = table->colorForStyle(style::BgColor, styleScope(), _area);
  _borderColor = table->colorForStyle(style::BorderColor, styleScope(), _area);
  setNeedsDisplay();
}

void KVBox::drawRect(Canvas& canvas, Rect dirty) {
  const Rect area = bounds();
  if (_drawBackground && _bgColor) canvas.fill(dirty, *_bgColor);
  const auto edge = [&](bool draw, Rect strip, Color color) {
    strip = strip.intersection(dirty);
    if (draw && color && !strip.empty()) canvas.frame(strip, *color);
  };
  edge(_drawTopBorder, {area.x, area.maxY() - 1, area.w, 1}, _boxBorderBevel == 1 ? _altColor : _borderColor);
  edge(_drawLeftBorder, {area.x, area.y, 1, area.h}, _boxBorderBevel == 2 ? _altColor : _borderColor);
  edge(_drawBottomBorder, {area.x, area.y, area.w, 1}, _borderColor);
  edge(_drawRightBorder, {area.maxX() - 1, area.y, 1, area.h}, _borderColor);
}

void KVBox::mouseUp(const Event& event) {
  if (!event.has(ui::Control) || !event.has(ui::Option)) return;
  debug("KVView, edit style");
  _delegate->editStylesForKVBox(*this);
}

void KVBox::scrollWheel(const Event& event) {
  if (superview()) superview()->scrollWheel(event);
}

// "bg=k3MnBg1 edges=tb": the letters of top, left, bottom and right.
bool KVBox::setFileValue(std::string_view key, std::string_view value) {
  const auto names = [value](char side) { return ui::edgesIn(value).find(side) != value.npos; };
  if (key == "tag") {
    setTag(ui::wholeIn(value));
  } else if (key == "bg") {
    setBackgroundColor(colorIn(value));
  } else if (key == "border") {
    setBorderColor(colorIn(value));
  } else if (key == "bevel") {
    setBoxBorderBevel(ui::wholeIn(value, 0, 2));
  } else if (key == "edges") {
    _drawTopBorder = names('t');
    _drawLeftBorder = names('l');
    _drawBottomBorder = names('b');
    _drawRightBorder = names('r');
  } else {
    return Box::setFileValue(key, value);
  }
  return true;
}
