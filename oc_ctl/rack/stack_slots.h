#pragma once
#include <span>

// Where a dragged module would go in a stack, counted from the top of what is shown.
struct PanelPlace {
  int position;  // among the stack's modules; the stack's input is 0
  double top, height;
};
struct DropSlot {
  int offset = 1;  // the position that the module takes
  double top = 0, height = 0;
};

inline constexpr double kInsertHeight = 20;

// The upper half of a panel means before it, the lower half after it; below the last panel all the free room is one
// slot.
DropSlot dropSlotAt(double y, std::span<const PanelPlace> panels, double visibleHeight);
