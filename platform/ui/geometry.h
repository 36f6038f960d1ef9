/*
 * Plain values in doubles for places, sizes and rectangles, a rectangle being its lower left
 * corner and its extent. The operations answer new values and leave their operands as they were.
 * intersects, intersection and united share one notion of emptiness, that of empty().
 */
#pragma once
#include <algorithm>

namespace ui {

// y grows upwards, in every view and in the window.
struct Point {
  double x = 0, y = 0;
  bool operator==(const Point&) const = default;
  Point operator+(Point p) const { return {x + p.x, y + p.y}; }
  Point operator-(Point p) const { return {x - p.x, y - p.y}; }
};

struct Size {
  double w = 0, h = 0;
  bool operator==(const Size&) const = default;
};

struct Rect {
  double x = 0, y = 0, w = 0, h = 0;
  bool operator==(const Rect&) const = default;

  double maxX() const { return x + w; }
  double maxY() const { return y + h; }
  double midX() const { return x + w / 2; }
  double midY() const { return y + h / 2; }
  Point origin() const { return {x, y}; }
  Size size() const { return {w, h}; }
  // Written as a negation so that a NaN extent counts as empty, like a zero or negative one.
  bool empty() const { return !(w > 0 && h > 0); }

  // The left and lower edges belong to the rectangle, the right and upper ones to its neighbours.
  bool contains(Point p) const { return p.x >= x && p.x < maxX() && p.y >= y && p.y < maxY(); }
  // Shared edges count as inside, so a rectangle that isn't empty contains itself.
  bool contains(Rect r) const { return r.x >= x && r.maxX() <= maxX() && r.y >= y && r.maxY() <= maxY(); }
  bool intersects(Rect r) const { return !intersection(r).empty(); }

  Rect moved(Point by) const { return {x + by.x, y + by.y, w, h}; }
  Rect inset(double dx, double dy) const { return {x + dx, y + dy, w - 2 * dx, h - 2 * dy}; }
  Rect inset(double d) const { return inset(d, d); }
  // Rectangles that merely touch have nothing in common: x 0 to 10 against 10 to 15 leaves width
  // 0, and so Rect{}.
  Rect intersection(Rect r) const {
    const double left = std::max(x, r.x), low = std::max(y, r.y);
    const Rect common{left, low, std::min(maxX(), r.maxX()) - left, std::min(maxY(), r.maxY()) - low};
    return common.empty() ? Rect{} : common;
  }
  Rect united(Rect r) const {  // an empty rectangle adds nothing
    if (empty()) return r;
    if (r.empty()) return *this;
    const double left = std::min(x, r.x), low = std::min(y, r.y);
    return {left, low, std::max(maxX(), r.maxX()) - left, std::max(maxY(), r.maxY()) - low};
  }
};

}  // namespace ui
