/*
 * Finds the slot for a pointer height by walking the panels downwards, so they must come sorted
 * from top to bottom.
 */
#include "oc_ctl/rack/stack_slots.h"

#include <algorithm>

DropSlot dropSlotAt(double y, std::span<const PanelPlace> panels, double visibleHeight) {
  const auto slotAt = [&](int offset, double edge) -> DropSlot {
    const double lowest = std::max(visibleHeight - kInsertHeight, 0.0);
    return {offset, std::clamp(edge - kInsertHeight / 2, 0.0, lowest), kInsertHeight};
  };
  for (const PanelPlace& panel : panels) {
    // Position 0 is the stack's input and nothing goes before it, so its upper half gives 1 as
    // well.
    if (y < panel.top + panel.height / 2) return slotAt(std::max(panel.position, 1), panel.top);
    if (y < panel.top + panel.height) return slotAt(panel.position + 1, panel.top + panel.height);
  }
  if (panels.empty()) return {1, 0, visibleHeight};
  const double end = std::clamp(panels.back().top + panels.back().height, 0.0, visibleHeight);
  return {panels.back().position + 1, end, visibleHeight - end};
}
