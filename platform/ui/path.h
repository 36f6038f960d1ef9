#pragma once
#include <vector>

#include "platform/ui/geometry.h"

namespace ui {

// An outline of lines and curves. Angles are in degrees, counter-clockwise from the x axis.
class Path {
 public:
  enum class Op { Move, Line, Curve, Close };
  struct Segment {
    Op op;
    Point to, c1, c2;
    bool operator==(const Segment&) const = default;
  };

  static Path rect(Rect);
  static Path oval(Rect inside);
  static Path roundRect(Rect, double radius);

  void moveTo(Point);
  void lineTo(Point);  // without a current point: moves there
  void curveTo(Point control1, Point control2, Point to);
  void close();
  // Joined to the current point by a line.
  void arc(Point centre, double radius, double from, double to, bool clockwise = false);
  // Rounds the corner between the lines current point → corner → toward.
  void arcTo(Point corner, Point toward, double radius);
  void append(const Path&);

  Path moved(Point by) const;
  Rect bounds() const;  // of all points, control points included
  Point current() const { return current_; }
  bool empty() const { return segments_.empty(); }
  const std::vector<Segment>& segments() const { return segments_; }
  bool operator==(const Path& other) const { return segments_ == other.segments_; }

 private:
  std::vector<Segment> segments_;
  Point start_, current_;
};

}  // namespace ui
