#pragma once
#include "platform/ui/canvas.h"

// What lies behind the step rows: gutters by beat group, stripes at the values, step numbers.
struct RowBackground {
  enum { kControlRow, kGateRow, kMatrix = 6 };  // those between are plain
  enum { kInFours, kInThrees };
  int rowType = kControlRow;
  int clockDivMode = kInFours;
  int labelDisplayMode = 0;  // a KVSliderRow's: which values of a control row have stripes
  int numSliders = 16;       // 16, 24 or 32
  auto operator<=>(const RowBackground&) const = default;
};
void drawRowBackground(ui::Canvas&, const RowBackground&, ui::Size);
bool rowBackgroundHasStepNumbers(int rowType);
void drawStepNumber(ui::Canvas&, int step, int numSliders, ui::Point atSlider, const ui::FontAttrs&);
