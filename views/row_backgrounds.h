#pragma once
#include "platform/ui/canvas.h"

// What lies behind the step rows: gutters by beat group, stripes at the values, step numbers.
struct RowBackground {
  int rowType = 0;           // 0 control, 1 gates, 2 to 5 plain, 6 matrix
  int clockDivMode = 0;      // 1 groups by three, else by four
  int labelDisplayMode = 0;  // of control rows: which values have stripes
  int numSliders = 16;       // 16, 24 or 32
  auto operator<=>(const RowBackground&) const = default;
};
void drawRowBackground(ui::Canvas&, const RowBackground&, ui::Size);
