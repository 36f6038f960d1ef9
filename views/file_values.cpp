/*
 * Turns the names written in an interface file into colours, fonts, menus, picture indexes and
 * icons. Each function either returns what the name stands for or throws ui::BadFileValue with a
 * phrase for what was expected there. A misspelt name is thus reported at once instead of passing
 * on as some default.
 */
#include "views/file_values.h"

#include <algorithm>

#include "views/fonts.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"
#include "views/view_images.h"

ui::Color colorIn(std::string_view value) {
  if (!isPaletteColor(value)) throw ui::BadFileValue{"a colour of the palette"};
  return paletteColor(value);
}

const ui::FontAttrs& fontIn(std::string_view value) {
  // The check has to come first: namedFont answers an unknown key with the standard font, which
  // would hide the mistake.
  if (!isNamedFont(value)) throw ui::BadFileValue{"a named font"};
  return namedFont(value);
}

ui::Ref<KVMenu> menuIn(std::string_view value) {
  auto menu = KVViewManager::instance().getMenu(value);
  // An empty result becomes the error here, so callers get a menu they can use without a null
  // check.
  if (!menu) throw ui::BadFileValue{"a standard menu"};
  return menu;
}

int imageIn(std::string_view value) {
  // The position in the table is the result, so the third name gives 2, and reordering kViewImages
  // changes what this returns.
  const auto found = std::ranges::find(kViewImages, value);
  if (found == std::end(kViewImages)) throw ui::BadFileValue{"the name of a picture"};
  return int(found - kViewImages);
}

Icon iconIn(std::string_view value) {
  // An icon can be named in a file once it has a row here. Names are compared exactly, so "Play"
  // is found and "play" is not.
  static constexpr std::pair<std::string_view, Icon> kIcons[] = {{"RightArrow", Icon::RightArrow},
                                                                 {"DownArrow", Icon::DownArrow},
                                                                 {"MoveVert", Icon::MoveVert},
                                                                 {"Play", Icon::Play},
                                                                 {"Stop", Icon::Stop},
                                                                 {"Record", Icon::Record},
                                                                 {"Reset", Icon::Reset},
                                                                 {"PowerOn", Icon::PowerOn},
                                                                 {"PowerOff", Icon::PowerOff},
                                                                 {"Close", Icon::Close},
                                                                 {"SmallX", Icon::SmallX},
                                                                 {"GearMenu", Icon::GearMenu},
                                                                 {"StdMenu", Icon::StdMenu},
                                                                 {"Gear", Icon::Gear},
                                                                 {"Diamond", Icon::Diamond},
                                                                 {"PowerYellow", Icon::PowerYellow},
                                                                 {"SmallPlay", Icon::SmallPlay},
                                                                 {"RedRecord", Icon::RedRecord},
                                                                 {"Edit", Icon::Edit}};
  for (const auto& [name, icon] : kIcons)
    if (name == value) return icon;
  throw ui::BadFileValue{"the name of an icon"};
}
