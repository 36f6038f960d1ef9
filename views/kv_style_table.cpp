/*
 * Keeps the attributes of a look in a map under one integer made of style, scope and area, and
 * finds them through a chain of parent tables. makeRoot() builds the table with the defaults,
 * which is meant to end the chain. getAttributeForStyle() does the search; colorForStyle() and
 * numberForStyle() build on it and accept only a value of their own type.
 */
#include "views/kv_style_table.h"

#include "views/palette.h"

using ui::Color;
using ui::Ref;

Ref<KVStyleTable> KVStyleTable::makeRoot() {
  struct Entry {
    int style;
    StyleAttribute value;
  };
  const Entry entries[] = {{style::MainColor, paletteColor("SelClr")},
                           {style::AltColor, paletteColor("Gray5Clr")},
                           {style::BgColor, paletteColor("Gray2Clr")},
                           {style::Bg2Color, paletteColor("Gray2Clr")},
                           {style::BorderColor, paletteColor("Gray0Clr")},
                           {style::Detail1Color, paletteColor("Gray8Clr")},
                           {style::Detail2Color, paletteColor("Gray8Clr")},
                           {style::TextColor, paletteColor("Gray9Clr")},
                           {style::BorderStyle, 1},
                           {style::TopRightCorner, 0},
                           {style::TopLeftCorner, 0},
                           {style::BottomRightCorner, 0},
                           {style::BottomLeftCorner, 0},
                           {style::CornerRadius, 5}};
  auto table = std::make_shared<KVStyleTable>();
  // Defaults are stored under scope 0, which a search tries when a widget's own scope has no
  // entry, so one entry serves all kinds of widget.
  for (const Entry& entry : entries)
    for (int area : {style::BodyArea, style::HeaderArea}) table->setAttribute(entry.value, entry.style, 0, area);
  table->setAttribute(1, style::BgStyle, 0, style::BodyArea);  // widgets of a header stand on its own background
  return table;
}

void KVStyleTable::setAttribute(StyleAttribute value, int style, int scope, int area) {
  // An entry with the same key is replaced. Style 3, scope 2 and area 1 give the key 3 + 200 +
  // 10000 = 10203, so styles and scopes must stay below 100 to keep keys apart.
  _attributes.insert_or_assign(attributeKeyForStyle(style, scope, area), value);
}

void KVStyleTable::clearAttributeForStyle(int style, int scope, int area) {
  _attributes.erase(attributeKeyForStyle(style, scope, area));
}

std::optional<StyleAttribute> KVStyleTable::getAttributeForStyle(int style, int scope, int area,
                                                                 bool searchParents) const {
  const auto own = [&](int inScope) { return _attributes.find(attributeKeyForStyle(style, inScope, area)); };
  if (const auto found = own(scope); found != _attributes.end()) return found->second;
  // Without the parents the general entry under scope 0 is left out too: the answer is then only
  // what was set for exactly this scope.
  if (!searchParents) return std::nullopt;
  if (const auto found = own(0); found != _attributes.end()) return found->second;
  // The parent is asked with the original scope. Since scope 0 of this table came first, a general
  // entry here wins over a special one in the parent.
  return _parent ? _parent->getAttributeForStyle(style, scope, area) : std::nullopt;
}

std::optional<Color> KVStyleTable::colorForStyle(int style, int scope, int area) const {
  const auto found = getAttributeForStyle(style, scope, area);
  // A number stored under the style counts as no colour, as does a missing entry.
  const Color* color = found ? std::get_if<Color>(&*found) : nullptr;
  return color ? std::optional(*color) : std::nullopt;
}

int KVStyleTable::numberForStyle(int style, int scope, int area) const {
  const auto found = getAttributeForStyle(style, scope, area);
  const int* number = found ? std::get_if<int>(&*found) : nullptr;
  return number ? *number : 0;
}

Ref<KVStyleTable> KVStyleTable::clone() const {
  auto copy = std::make_shared<KVStyleTable>();
  copy->_attributes = _attributes;
  return copy;
}
