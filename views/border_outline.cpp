/*
 * Builds a closed outline clockwise, corner by corner, with one lambda that knows the three corner
 * shapes. The corners differ only in the directions and the next point they pass to it.
 */
#include "views/border_outline.h"

#include <cmath>

using ui::Path;
using ui::Point;

Path borderOutline(ui::Rect area, Corners corners, double radius) {
  const double left = area.x, low = area.y, right = area.maxX(), top = area.maxY();
  // Starting in the middle of an edge leaves each corner whole, and the last turn heads back here.
  const Point start{std::trunc(left + area.w / 2), top};
  Path path;
  path.moveTo(start);
  // From the corner, `before` points back along the edge we come by, `after` on along the next.
  const auto turn = [&](Corner kind, Point corner, Point before, Point after, Point next) {
    if (kind == Corner::Rounded) {
      path.arcTo(corner, next, radius);
    } else if (kind == Corner::Cut) {
      // With radius 4, a cut at the top right corner (100, 50) runs from (96, 50) to (100, 46).
      path.lineTo({corner.x + before.x * radius, corner.y + before.y * radius});
      path.lineTo({corner.x + after.x * radius, corner.y + after.y * radius});
    } else {
      path.lineTo(corner);
    }
  };
  turn(corners.topRight, {right, top}, {-1, 0}, {0, -1}, {right, low});
  turn(corners.bottomRight, {right, low}, {0, 1}, {-1, 0}, {left, low});
  turn(corners.bottomLeft, {left, low}, {1, 0}, {0, 1}, {left, top});
  turn(corners.topLeft, {left, top}, {0, -1}, {1, 0}, start);
  path.close();
  return path;
}
