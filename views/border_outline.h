#pragma once
#include "platform/ui/path.h"

enum class Corner : unsigned char { Square, Rounded, Cut };

struct Corners {
  Corner topLeft = Corner::Square, topRight = Corner::Square, bottomLeft = Corner::Square, bottomRight = Corner::Square;
  static constexpr Corners all(Corner corner) { return {corner, corner, corner, corner}; }
  bool square() const { return *this == Corners(); }
  bool operator==(const Corners&) const = default;
};

// The outline of a view, clockwise from the middle of its top edge.
ui::Path borderOutline(ui::Rect, Corners, double radius);
