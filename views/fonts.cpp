/*
 * Maps a fixed set of keys to font attributes. The table is built when one of the three public
 * functions is first called and stays unchanged for the rest of the run, so the references that
 * namedFont returns remain valid. An unknown key gets the standard font; isNamedFont tells whether
 * a key is really there.
 */
#include "views/fonts.h"

#include <unordered_map>

#include "views/palette.h"

using ui::Color;
using ui::FontAttrs;

namespace {

// Narrow faces keep the panels' texts inside their places: the layouts count on them.
constexpr const char *kSans = "Liberation Sans", *kNarrow = "Liberation Sans Narrow", *kSerif = "Liberation Serif";

const std::unordered_map<std::string_view, FontAttrs>& fontsByKey() {
  // The two palette greys are read once, during this first call, and the fonts keep those values.
  static const auto fonts = [] {
    const Color black = Color::white(0), white = Color::white(1), grey = Color::white(0.85), light = Color::white(0.8);
    const Color grey6 = paletteColor("Gray6Clr"), grey5 = paletteColor("Gray5Clr");
    // Names for the fourth and fifth field. A font that is slanted but not bold must spell out the
    // false before it, as the last row does.
    constexpr bool bold = true, slanted = true;
    // The keys are views of string literals, which outlive the map. A key made from a temporary
    // string would dangle.
    return std::unordered_map<std::string_view, FontAttrs>{
        {"KStandardFont", {kNarrow, 12, black}},
        {"KVMedFont", {kSans, 10, grey}},
        {"KStandardWhiteFont", {kNarrow, 12, light}},
        {"KGroupTitleFont", {kSans, 12, black, bold}},
        {"KTransportFont", {kSans, 14, black, bold}},
        {"KGroupWhiteTitleFont", {kSans, 11, white, bold}},
        {"KHud1Font", {kSans, 14, white, bold}},
        {"KHud2Font", {kSans, 14, white, bold}},
        {"KSmallLabelFont", {kSans, 10, black}},
        {"KTinyLabelFont", {kSans, 8, black}},
        {"KTinyWhiteLabelFont", {kSans, 8, white}},
        {"KSmallWhiteLabelFont", {kSans, 10, white}},
        {"KSliderRowTitleFont", {kNarrow, 12, grey, bold}},
        {"KSliderRowValueFont", {kNarrow, 12, white}},
        {"KSliderRowSmallFont", {kNarrow, 10, white}},
        {"KVDragRectBigFont", {kSans, 32, white}},
        {"KVDragRectSmallFont", {kSans, 10, white, bold}},
        {"SuperExt", {kSans, 9, black}},
        {"SuperExt2", {kSans, 11, black}},
        {"NarrowFont1", {kNarrow, 11, grey}},
        {"NarrowFont2", {kNarrow, 11, grey}},
        {"SuperWhite", {kSans, 9, white}},
        {"SuperGray8", {kSans, 9, grey}},
        {"GroupName", {kSans, 11, white}},
        {"Placeholder", {kSans, 24, grey6}},
        {"CopperLabel", {kSans, 12, grey6}},
        {"ChordName", {kSerif, 20, grey6}},
        {"DisabledMenuItem", {kSans, 10, grey5, false, slanted}},
    };
  }();
  return fonts;
}

}  // namespace

const FontAttrs& namedFont(std::string_view key) {
  const auto& fonts = fontsByKey();
  const auto found = fonts.find(key);
  // at() throws when its key is missing, so the row of "KStandardFont" has to stay in the table.
  return found == fonts.end() ? fonts.at("KStandardFont") : found->second;
}

bool isNamedFont(std::string_view key) { return fontsByKey().contains(key); }

int numNamedFonts() { return int(fontsByKey().size()); }
