/*
 * Shapes and measures text with Qt behind two caches. A font description leads to a QtFont kept
 * until the program ends, and that font lays out a string once, then answers from its own map.
 * Measuring a text therefore also prepares the glyph runs for drawing it.
 */
#include "platform/ui/qt/qt_text.h"

#include <QFontMetricsF>
#include <QTextLayout>
#include <cmath>
#include <deque>

namespace ui {
namespace {
constexpr size_t kTexts = 4096;  // a font: more than a window full of them
}

QtFont::QtFont(const QFont& font)
    : font(font), ascent(std::ceil(QFontMetricsF(font).ascent())), descent(std::ceil(QFontMetricsF(font).descent())) {}

// The reference holds until a later call finds 4096 texts in the map and empties it.
const ShapedText& QtFont::shaped(std::string_view text) const {
  if (const auto known = texts_.find(text); known != texts_.end()) return known->second;
  if (texts_.size() >= kTexts) texts_.clear();
  QTextLayout layout(toQt(text), font);
  layout.beginLayout();
  QTextLine line = layout.createLine();
  if (line.isValid()) {
    line.setLineWidth(1e6);  // lays it out
    // Puts the baseline at the rounded ascent: 12.3 becomes 13, so the line starts at 0.7.
    line.setPosition({0, ascent - line.ascent()});
  }
  layout.endLayout();
  return texts_[std::string(text)] = {layout.glyphRuns(), line.isValid() ? line.horizontalAdvance() : 0};
}

const QtFont& qtFont(const FontAttrs& attrs) {
  struct Entry {
    std::string face;
    int pixels;
    bool bold, slanted;
    QtFont font;
  };
  // A deque growing at its end leaves its elements in place, so fonts handed out earlier stay
  // valid.
  static std::deque<Entry> entries;  // a program has a few dozen
  const int pixels = std::max(1, int(std::lround(attrs.size)));
  for (const Entry& e : entries)
    if (e.pixels == pixels && e.bold == attrs.bold && e.slanted == attrs.slanted && e.face == attrs.face) return e.font;
  QFont font = attrs.face.empty() ? QFont() : QFont(toQt(attrs.face));
  font.setPixelSize(pixels);
  font.setBold(attrs.bold);
  font.setItalic(attrs.slanted);
  entries.push_back({attrs.face, pixels, attrs.bold, attrs.slanted, QtFont(font)});
  return entries.back().font;
}

Size qtTextSize(std::string_view text, const FontAttrs& attrs) {
  const QtFont& font = qtFont(attrs);
  return {font.shaped(text).width, font.ascent + font.descent};
}

}  // namespace ui
