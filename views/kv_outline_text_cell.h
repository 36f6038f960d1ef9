#pragma once
#include <string>

#include "platform/ui/canvas.h"

// A text on a blue-grey field, a paler one when it is selected: the module library's rows.
struct KVOutlineTextCell {
  std::string stringValue;
  bool selected = false;
  void drawInteriorWithFrame(ui::Canvas&, ui::Rect frame) const;
};
