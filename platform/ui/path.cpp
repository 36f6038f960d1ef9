/*
 * Builds outlines as a flat list of segments, in which everything round is made of cubic curves.
 * Each step starts from the current point and moves it on, and close returns it to the start of
 * the subpath. Rounded corners go through arcTo, which works out a centre and angles and leaves
 * the drawing to arc.
 */
#include "platform/ui/path.h"

#include <cmath>
#include <numbers>

namespace ui {
namespace {
constexpr double kRadian = std::numbers::pi / 180;
Point onCircle(Point centre, double radius, double angle) {
  return {centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle)};
}
}  // namespace

Path Path::rect(Rect r) {
  Path path;
  path.moveTo({r.x, r.y});
  path.lineTo({r.maxX(), r.y});
  path.lineTo({r.maxX(), r.maxY()});
  path.lineTo({r.x, r.maxY()});
  path.close();
  return path;
}

Path Path::oval(Rect r) {
  Path path;
  // A unit circle about the origin, stretched into place afterwards. Scaling the control points
  // scales the curve with them, even by unequal factors.
  path.arc({}, 1, 0, 360);
  path.close();
  auto place = [&](Point p) { return Point{r.midX() + p.x * r.w / 2, r.midY() + p.y * r.h / 2}; };
  for (Segment& s : path.segments_) s = {s.op, place(s.to), place(s.c1), place(s.c2)};
  path.start_ = path.current_ = place({1, 0});
  return path;
}

Path Path::roundRect(Rect r, double radius) {
  // At half the shorter side neighbouring corners just meet; more would make them overlap. A rect
  // of 100 by 20 with radius 15 gets 10.
  radius = std::min({radius, r.w / 2, r.h / 2});
  Path path;
  // Starts in the middle of an edge, so that the first corner has a line leading into it.
  path.moveTo({r.midX(), r.maxY()});
  path.arcTo({r.maxX(), r.maxY()}, {r.maxX(), r.y}, radius);
  path.arcTo({r.maxX(), r.y}, {r.x, r.y}, radius);
  path.arcTo({r.x, r.y}, {r.x, r.maxY()}, radius);
  path.arcTo({r.x, r.maxY()}, {r.maxX(), r.maxY()}, radius);
  path.close();
  return path;
}

void Path::moveTo(Point to) {
  segments_.push_back({Op::Move, to, {}, {}});
  start_ = current_ = to;
}

void Path::lineTo(Point to) {
  if (empty()) return moveTo(to);
  segments_.push_back({Op::Line, to, {}, {}});
  current_ = to;
}

void Path::curveTo(Point control1, Point control2, Point to) {
  if (empty()) moveTo(control1);
  segments_.push_back({Op::Curve, to, control1, control2});
  current_ = to;
}

void Path::close() {
  if (empty()) return;
  segments_.push_back({Op::Close, start_, {}, {}});
  current_ = start_;
}

void Path::arc(Point centre, double radius, double from, double to, bool clockwise) {
  double sweep = to - from;
  // Whole turns bring the sweep to the direction asked for: clockwise from 0 to 90 is 90 - 360 =
  // -270.
  if (clockwise && sweep > 0) sweep -= 360 * std::ceil(sweep / 360);
  if (!clockwise && sweep < 0) sweep += 360 * std::ceil(-sweep / 360);
  lineTo(onCircle(centre, radius, from * kRadian));
  // One cubic curve follows an arc of up to 90 degrees to a few parts in ten thousand.
  const int pieces = int(std::ceil(std::abs(sweep) / 90 - 1e-9));
  if (pieces == 0) return;
  // The handles lie on the tangents, for a quarter circle 0.5523 of the radius long. reach takes
  // the sign of step, so they point the right way clockwise too.
  const double step = sweep / pieces * kRadian, reach = 4.0 / 3 * std::tan(step / 4) * radius;
  for (int i = 0; i < pieces; ++i) {
    const double a = from * kRadian + i * step, b = a + step;
    const Point start = onCircle(centre, radius, a), end = onCircle(centre, radius, b);
    curveTo({start.x - reach * std::sin(a), start.y + reach * std::cos(a)},
            {end.x + reach * std::sin(b), end.y - reach * std::cos(b)}, end);
  }
}

void Path::arcTo(Point corner, Point toward, double radius) {
  const Point in = current_ - corner, out = toward - corner;
  const double inLength = std::hypot(in.x, in.y), outLength = std::hypot(out.x, out.y);
  const double turn = in.x * out.y - in.y * out.x, dot = in.x * out.x + in.y * out.y;
  // Without a real corner there is nothing to round. The limit grows with both lengths, so it
  // tests the angle and not the size of the drawing.
  if (empty() || radius <= 0 || std::abs(turn) < 1e-9 * inLength * outLength || inLength == 0 || outLength == 0)
    return lineTo(corner);
  // The arc touches both lines at the distance back from the corner. At a right angle half is 45
  // degrees, back equals the radius, and the sweep is 180 - 90 = 90.
  const double half = std::atan2(std::abs(turn), dot) / 2, back = radius / std::tan(half);
  const Point start{corner.x + in.x / inLength * back, corner.y + in.y / inLength * back};
  const double toCentre = turn > 0 ? -1 : 1;  // the centre lies on the inner side of the corner
  const Point centre{start.x + toCentre * in.y / inLength * radius, start.y - toCentre * in.x / inLength * radius};
  const double from = std::atan2(start.y - centre.y, start.x - centre.x) / kRadian;
  const double sweep = 180 - 2 * half / kRadian;
  // arc itself draws the straight piece up to its start. The path ends where the arc meets the
  // second line, not at toward.
  arc(centre, radius, from, turn > 0 ? from - sweep : from + sweep, turn > 0);
}

void Path::append(const Path& other) {
  segments_.insert(segments_.end(), other.segments_.begin(), other.segments_.end());
  start_ = other.start_;
  current_ = other.current_;
}

Path Path::moved(Point by) const {
  Path path = *this;
  for (Segment& s : path.segments_) s = {s.op, s.to + by, s.c1 + by, s.c2 + by};
  path.start_ = start_ + by;
  path.current_ = current_ + by;
  return path;
}

Rect Path::bounds() const {
  if (empty()) return {};
  Point low = segments_[0].to, high = low;
  auto reach = [&](Point p) {
    low = {std::min(low.x, p.x), std::min(low.y, p.y)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y)};
  };
  for (const Segment& s : segments_) {
    reach(s.to);
    // Other segments carry unused control points, which would pull the box towards the origin.
    if (s.op == Op::Curve) reach(s.c1), reach(s.c2);
  }
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

}  // namespace ui
