/*
 * Makes text fit and keeps it readable: measures it against its room, changing the face before
 * cutting letters, and swaps a colour that has too little contrast with its ground.
 */
#include "views/fitted_text.h"

#include <algorithm>
#include <cmath>

#include "platform/utf8.h"

namespace {

double luminance(ui::Color color) {  // as the eye weighs the parts of sRGB
  const auto linear = [](double part) {
    return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
  };
  return 0.2126 * linear(color.r) + 0.7152 * linear(color.g) + 0.0722 * linear(color.b);
}

double contrast(ui::Color a, ui::Color b) {
  // With a braced list std::minmax returns values, not references, so the two temporaries may go.
  const auto [dark, light] = std::minmax({luminance(a), luminance(b)});
  // The ratio runs from 1 for equal colours to 21 for black on white, 1.05 / 0.05.
  return (light + 0.05) / (dark + 0.05);
}

}  // namespace

ui::Color readableOn(ui::Color ground, ui::Color wanted) {
  constexpr double kLeastContrast = 3;
  const ui::Color black = ui::Color::white(0), white = ui::Color::white(1);
  if (contrast(ground, wanted) >= kLeastContrast) return wanted;
  return contrast(ground, black) > contrast(ground, white) ? black : white;
}

FittedText fitText(const std::string& text, const ui::FontAttrs& font, double room, bool mayShorten) {
  FittedText fitted{text, font, ui::textSize(text, font).w};
  if (fitted.width <= room) return fitted;
  fitted.font.face = "Liberation Sans Narrow";
  fitted.width = ui::textSize(text, fitted.font).w;
  for (size_t length = text.size(); mayShorten && fitted.width > room && length > 1;) {
    do --length;
    while (length > 1 && platform::continuesCharacter(text[length]));  // never inside a character
    // Cut from the original text each time, so that there is just one "…", and measured together
    // with it.
    fitted.text = text.substr(0, length) + "…";
    fitted.width = ui::textSize(fitted.text, fitted.font).w;
  }
  return fitted;
}
