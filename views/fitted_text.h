#pragma once
#include <string>

#include "platform/ui/font_attrs.h"

// A text made to fit: in a narrow face when it is too wide, then shortened with "…".
struct FittedText {
  std::string text;
  ui::FontAttrs font;
  double width;
};
FittedText fitText(const std::string& text, const ui::FontAttrs& font, double room, bool mayShorten = true);

// The wanted colour; black or white where it could hardly be read on that ground.
ui::Color readableOn(ui::Color ground, ui::Color wanted);
