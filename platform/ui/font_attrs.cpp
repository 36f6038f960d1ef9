/*
 * Measures text through a replaceable function pointer that begins as fixedTextSize, where five
 * characters at size 12 take 40 by 14 pixels.
 */
#include "platform/ui/font_attrs.h"

#include <utility>

#include "platform/utf8.h"

namespace ui {
namespace {
TextMeasure measure = fixedTextSize;
}

Size fixedTextSize(std::string_view text, const FontAttrs& attrs) {
  return {8.0 * double(platform::numCharacters(text)), attrs.size + 2};
}

Size textSize(std::string_view text, const FontAttrs& attrs) { return measure(text, attrs); }
TextMeasure setTextMeasure(TextMeasure next) { return std::exchange(measure, next); }

}  // namespace ui
