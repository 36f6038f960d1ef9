#pragma once
#include <string>
#include <string_view>

#include "platform/ui/color.h"
#include "platform/ui/geometry.h"

namespace ui {

// How a text looks. A value: changing one view's copy never touches another's.
struct FontAttrs {
  std::string face;  // a family; one that isn't installed falls back to the system's
  double size = 12;  // pixels
  Color color;
  bool bold = false, slanted = false;
  bool operator==(const FontAttrs&) const = default;
};

// Width of the text and height of a line (ascent and descent). Without a running application every character is 8 wide.
Size textSize(std::string_view text, const FontAttrs&);

using TextMeasure = Size (*)(std::string_view, const FontAttrs&);
Size fixedTextSize(std::string_view text, const FontAttrs&);  // 8 pixels a character, size + 2 high
TextMeasure setTextMeasure(TextMeasure);                      // answers the previous one

}  // namespace ui
