#include "views/fitted_text.h"

#include "platform/utf8.h"

FittedText fitText(const std::string& text, const ui::FontAttrs& font, double room, bool mayShorten) {
  FittedText fitted{text, font, ui::textSize(text, font).w};
  if (fitted.width <= room) return fitted;
  fitted.font.face = "Liberation Sans Narrow";
  fitted.width = ui::textSize(text, fitted.font).w;
  for (size_t length = text.size(); mayShorten && fitted.width > room && length > 1;) {
    do --length;
    while (length > 1 && platform::continuesCharacter(text[length]));  // never inside a character
    fitted.text = text.substr(0, length) + "…";
    fitted.width = ui::textSize(fitted.text, fitted.font).w;
  }
  return fitted;
}
