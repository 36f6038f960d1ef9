#include "platform/ui/font_attrs.h"

#include <algorithm>
#include <utility>

#include "platform/utf8.h"

namespace ui {
namespace {
TextMeasure measure = fixedTextSize;
}

Size fixedTextSize(std::string_view text, const FontAttrs& attrs) {
  const auto characters =
      std::count_if(text.begin(), text.end(), [](char c) { return !platform::continuesCharacter(c); });
  return {8.0 * double(characters), attrs.size + 2};
}

Size textSize(std::string_view text, const FontAttrs& attrs) { return measure(text, attrs); }
TextMeasure setTextMeasure(TextMeasure next) { return std::exchange(measure, next); }

}  // namespace ui
