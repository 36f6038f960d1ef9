#pragma once
#include <QFont>
#include <QFontMetricsF>

#include "platform/ui/font_attrs.h"

namespace ui {

struct QtFont {
  QFont font;
  QFontMetricsF metrics;
};

const QtFont& qtFont(const FontAttrs&);  // kept for the run
Size qtTextSize(std::string_view, const FontAttrs&);

inline QString toQt(std::string_view text) { return QString::fromUtf8(text.data(), qsizetype(text.size())); }

}  // namespace ui
