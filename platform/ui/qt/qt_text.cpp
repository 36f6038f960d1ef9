#include "platform/ui/qt/qt_text.h"

#include <cmath>
#include <deque>

namespace ui {

const QtFont& qtFont(const FontAttrs& attrs) {
  struct Entry {
    std::string face;
    int pixels;
    bool bold, slanted;
    QtFont font;
  };
  static std::deque<Entry> entries;  // a program has a few dozen
  const int pixels = std::max(1, int(std::lround(attrs.size)));
  for (const Entry& e : entries)
    if (e.pixels == pixels && e.bold == attrs.bold && e.slanted == attrs.slanted && e.face == attrs.face) return e.font;
  QFont font = attrs.face.empty() ? QFont() : QFont(toQt(attrs.face));
  font.setPixelSize(pixels);
  font.setBold(attrs.bold);
  font.setItalic(attrs.slanted);
  entries.push_back({attrs.face, pixels, attrs.bold, attrs.slanted, {font, QFontMetricsF(font)}});
  return entries.back().font;
}

Size qtTextSize(std::string_view text, const FontAttrs& attrs) {
  const QFontMetricsF& metrics = qtFont(attrs).metrics;
  return {metrics.horizontalAdvance(toQt(text)), std::ceil(metrics.ascent()) + std::ceil(metrics.descent())};
}

}  // namespace ui
