#pragma once
#include <string>

#include "platform/ui/canvas.h"

// A text on a blue-grey field: the module library's rows. Selected or not, it looks the same.
struct KVOutlineTextCell {
  std::string stringValue;
  void drawInteriorWithFrame(ui::Canvas&, ui::Rect frame) const;
};
