/*
 * Shows a current and a target point on a grid and lets the mouse set the target. Both points hold
 * values from -1 to 1, while the grid works with shares from 0 to 1, so drawing and dragging
 * convert between the two. The delegate hears of a new target under two tags; the current point
 * changes only through setFloatValueForTag.
 */
#include "views/kv_xy_pad.h"

#include <cmath>

#include "views/palette.h"

using ui::Path;
using ui::Point;
using ui::Rect;

KVXyPad::KVXyPad(Rect frame) : KVGriddedView(frame) {
  _bgColor = paletteColor("k4NavBg");
  setMargin(7);
}

int KVXyPad::getTagAtIndex(int index) const {
  const int tags[] = {_tag, _currYTag, _targXTag, _targYTag};
  return index >= 0 && index < 4 ? tags[index] : 0;
}

void KVXyPad::setFloatValueForTag(float value, int tag) {
  const std::pair<int, double*> values[] = {
      {_tag, &_curr.x}, {_currYTag, &_curr.y}, {_targXTag, &_targ.x}, {_targYTag, &_targ.y}};
  for (const auto& [own, place] : values) {
    // A value equal to the stored one causes no redraw.
    if (tag != own || *place == value) continue;
    *place = limitFloatValue(value, -1, 1);
    return setNeedsDisplay();
  }
}

void KVXyPad::drawRect(ui::Canvas& canvas, Rect) {
  drawGround(canvas);
  const Rect area = graphRect();
  for (int line = 0; line <= 4; ++line) {
    // The middle line, where the value is 0, is brighter than the others.
    const ui::Color color = ui::Color::white(1, line == 2 ? 0.18 : 0.07);
    canvas.fill(Rect{std::floor(xOfShare(line / 4.0)), area.y, 1, area.h}, color);
    canvas.fill(Rect{area.x, std::floor(yOfShare(line / 4.0)), area.w, 1}, color);
  }
  // Maps -1 to 0, 0 to 0.5 and 1 to 1.
  const auto place = [&](Point value) { return Point{xOfShare((value.x + 1) / 2), yOfShare((value.y + 1) / 2)}; };
  const auto circle = [&](Point value, double radius) {
    return Path::oval({place(value).x - radius, place(value).y - radius, 2 * radius, 2 * radius});
  };
  if (!_mainColor) return;
  Path way;
  way.moveTo(place(_curr));
  way.lineTo(place(_targ));
  canvas.stroke(way, _mainColor->withAlpha(0.4), 1);
  canvas.stroke(circle(_curr, 4), ui::Color::white(1, 0.8), 1.5);
  canvas.fill(circle(_targ, 5), *_mainColor);
}

void KVXyPad::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  if (inEditMode()) return resizeViewMouseDown(event);
  if (event.has(ui::Option)) {
    // The pad leaves its own target alone here and only asks the delegate for the defaults.
    _delegate->setDefaultValueForView(_targXTag);
    return _delegate->setDefaultValueForView(_targYTag);
  }
  // A press counts as a drag, so the target jumps to the mouse at once.
  mouseDragged(event);
}

void KVXyPad::mouseDragged(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return;
  if (inEditMode()) return resizeViewMouseDragged(event);
  // With Option still held, a small movement after the press would overwrite the defaults just
  // asked for.
  if (!_enabled || event.has(ui::Option)) return;
  if (needsLayout()) recalcLayout();
  const Point at = convert(event);
  // The reverse of the mapping in drawRect: a share of 0.75 becomes 0.5.
  _targ = {2 * shareOfX(at.x) - 1, 2 * shareOfY(at.y) - 1};
  setNeedsDisplay();
  _delegate->viewChangedFloatValue(_targXTag, float(_targ.x));
  _delegate->viewChangedFloatValue(_targYTag, float(_targ.y));
}
