/*
 * Lets the mouse move a view within its superview in edit mode. The press stores the grabbed
 * point, each drag shifts the frame by the distance from it, and the delegate hears of both.
 */
#include <algorithm>

#include "views/kv_view.h"
#include "views/palette.h"

using ui::Event;
using ui::Point;
using ui::Rect;

void KVView::resizeViewMouseDown(const Event& event) {
  debug("KVView resizeViewMouseDown");
  _mouseDownPoint = convert(event);
  _delegate->viewTouchedInEditMode(*this);
}

// The grabbed point stays under the mouse: it is the view that moves.
void KVView::resizeViewMouseDragged(const Event& event) {
  debug("KVView resizeViewMouseDragged");
  if (!superview()) return;
  const Point by = convert(event) - _mouseDownPoint;
  const Rect room = superview()->bounds();
  // Keeps the view inside its superview: a wanted 190 with room 200 and size 30 becomes 170.
  const auto place = [](float wanted, double room, double size) {
    return std::min(std::max(double(wanted), 0.0), room - size);
  };
  setFrameOrigin(
      {place(float(frame().x + by.x), room.w, frame().w), place(float(frame().y + by.y), room.h, frame().h)});
  _delegate->viewMoved(*this);
}

void KVView::drawResizeControls(ui::Canvas& canvas) { canvas.fill(bounds(), paletteColor("KaleiResizeBlueClr")); }
