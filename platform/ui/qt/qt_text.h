#pragma once
#include <QFont>
#include <QGlyphRun>
#include <functional>
#include <string>
#include <unordered_map>

#include "platform/ui/font_attrs.h"

namespace ui {

// A text whose glyphs are chosen and placed: most texts are drawn many times.
struct ShapedText {
  QList<QGlyphRun> runs;  // placed from the upper left corner
  double width = 0;
};

class QtFont {
 public:
  explicit QtFont(const QFont&);
  const ShapedText& shaped(std::string_view) const;

  const QFont font;
  const double ascent, descent;  // whole pixels

 private:
  struct Hash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
  };
  mutable std::unordered_map<std::string, ShapedText, Hash, std::equal_to<>> texts_;
};

const QtFont& qtFont(const FontAttrs&);  // kept for the run
Size qtTextSize(std::string_view, const FontAttrs&);

inline QString toQt(std::string_view text) { return QString::fromUtf8(text.data(), qsizetype(text.size())); }

}  // namespace ui
