/*
 * Keeps a graph area inside the bounds, marks it for a new layout when frame or margin changes,
 * and turns points into shares of it.
 */
#include "views/kv_gridded_view.h"

#include <algorithm>

using ui::Rect;

void KVGriddedView::setMargin(double margin) {
  _margin = margin;
  setNeedsLayoutRecalc(true);
  setNeedsDisplay();
}

void KVGriddedView::setFrame(Rect frame) {
  KVView::setFrame(frame);
  setNeedsLayoutRecalc(true);
}

void KVGriddedView::recalcLayout() {
  _graphRect = bounds().inset(_margin);
  KVView::recalcLayout();
}

void KVGriddedView::drawGround(ui::Canvas& canvas) {
  if (needsLayout()) recalcLayout();
  drawBackground(canvas, bounds());
  drawBorder(canvas, bounds());
}

static double share(double value, double from, double size) {
  // An area without size gives 0. Otherwise 30 in an area from 10, 80 wide, gives 0.25.
  return size > 0 ? std::clamp((value - from) / size, 0.0, 1.0) : 0;
}
double KVGriddedView::shareOfX(double x) const { return share(x, _graphRect.x, _graphRect.w); }
double KVGriddedView::shareOfY(double y) const { return share(y, _graphRect.y, _graphRect.h); }
