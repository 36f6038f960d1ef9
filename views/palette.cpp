/*
 * Turns colour names into colours. The table lists them as hue, saturation and brightness; the
 * first lookup converts all rows into a map, and later lookups read only that map. The gutter
 * functions don't use the table: they alternate between two greys by the position of a step.
 */
#include "views/palette.h"

#include <string>
#include <unordered_map>

using ui::Color;

namespace {

struct PaletteRow {
  std::string_view key;
  // A row that gives no alpha is opaque.
  double hue, saturation, brightness, alpha = 1;  // the hue in degrees
};

// With a saturation of 0 the hue has no effect, so StopClr is a dark grey in spite of its 29
// degrees. KaleiResizeBlueClr is the one row with its own alpha, which lets a view show through
// the colour that edit mode lays over it.
constexpr PaletteRow kPalette[] = {
    {"Gray0Clr", 0, 0, 0},
    {"Gray00Clr", 0, 0, 0.1},
    {"Gray1Clr", 0, 0, 0.2},
    {"Gray1p6Clr", 0, 0, 0.28},
    {"Gray2Clr", 0, 0, 0.3},
    {"Gray3Clr", 0, 0, 0.4},
    {"Gray4Clr", 0, 0, 0.5},
    {"Gray5Clr", 0, 0, 0.6},
    {"Gray6Clr", 0, 0, 0.7},
    {"Gray7Clr", 0, 0, 0.8},
    {"Gray8Clr", 0, 0, 0.85},
    {"Gray9Clr", 0, 0, 0.9},
    {"Gray10Clr", 0, 0, 1},
    {"SelClr", 45, 1, 1},
    {"PrstClr", 221, 0.27, 0.65},
    {"StopClr", 29, 0, 0.1},
    {"PlayClr", 215, 1, 1},
    {"PlayEnClr", 110, 0.98, 0.6},
    {"PauseClr", 55, 0.99, 0.9},
    {"RewClr", 281, 1, 1},
    {"OffClr", 252, 0, 0.1},
    {"PopupBgClr", 0, 0, 0.85},
    {"PopupSelClr", 0, 0, 0.6},
    {"NearBlkClr", 0, 0, 0.15},
    {"SeqBlueClr", 217, 0.39, 0.24},
    {"SeqGreenClr", 128, 0.39, 0.15},
    {"DarkBgColor", 0, 0, 0.15},
    {"MedDarkBgColor", 225, 0.09, 0.25},
    {"MedSemiDarkBgColor", 225, 0.09, 0.3},
    {"MedBgColor", 228, 0.04, 0.35},
    {"MedSemiLightBgColor", 225, 0.04, 0.425},
    {"MedLightBgColor", 225, 0.04, 0.5},
    {"LightBgColor", 225, 0.01, 0.6},
    {"VeryLightBgColor", 0, 0, 0.8},
    {"DarkTextColor", 0, 0, 0.2},
    {"LightTextColor", 0, 0, 0.7},
    {"VeryLightTextColor", 0, 0, 0.9},
    {"MononotePitchSeqClr", 128, 0.39, 0.15},
    {"MononoteTimingSeqClr", 128, 0.39, 0.15},
    {"MononoteTimbreSeqClr", 128, 0.39, 0.15},
    {"MononotePitchStripeClr", 128, 0.39, 0.15},
    {"MononoteTimingStripeClr", 128, 0.39, 0.15},
    {"MononoteTimbreStripeClr", 128, 0.39, 0.15},
    {"PolynotePitchSeqClr", 204, 0.4, 0.25},
    {"PolynoteTimingSeqClr", 159, 0.25, 0.15},
    {"PolynoteTimbreSeqClr", 249, 0.25, 0.25},
    {"PolynotePitchStripeClr", 204, 0.35, 0.4},
    {"PolynoteTimingStripeClr", 159, 0.35, 0.25},
    {"PolynoteTimbreStripeClr", 249, 0.35, 0.4},
    {"SeqTanClr", 32, 0.23, 0.2},
    {"SeqMauveClr", 237, 0.12, 0.54},
    {"SeqCyanClr", 180, 0.49, 0.15},
    {"SeqBrownClr", 218, 0.49, 0.31},
    {"KaleiDarkBlueClr", 221, 0.27, 0.35},
    {"KaleiLightBlueClr", 221, 0.27, 0.65},
    {"KaleiGreyBlueClr", 221, 0.02, 0.75},
    {"KaleiPaleBlueClr", 221, 0.05, 0.85},
    {"KaleiResizeBlueClr", 221, 0.5, 0.85, 0.5},
    {"KaleiBrightBlueClr", 221, 0.75, 0.85},
    {"k3Gray45", 0, 0, 0.45},
    {"k3Gray75", 0, 0, 0.75},
    {"k3WhiteText", 0, 0, 0.95},
    {"k3MnBg1", 224, 0.27, 0.28},
    {"k3MnBg2", 224, 0.21, 0.65},
    {"k3MnBg3", 224, 0.27, 0.25},
    {"k3MnSidebar", 250, 0.09, 0.25},
    {"SamplerBg1", 225, 0.11, 0.17},
    {"SamplerBg2", 225, 0.11, 0.15},
    {"k3MnFg1", 35, 0.97, 0.92},
    {"k3MnBorder", 224, 0.2, 0.2},
    {"k3MnDet1", 0, 0, 0.28},
    {"k3MainSel", 40, 0.84, 0.9},
    {"k3ModStdBg", 230, 0.04, 0.4},
    {"k3ModStdHeader", 230, 0.03, 0.27},
    {"k3HighBgColor", 220, 0.4, 0.55},
    {"k3StackMod", 230, 0.03, 0.25},
    {"k3StackRouteMod", 230, 0.03, 0.27},
    {"k3StackBg", 230, 0.09, 0.19},
    {"k4NavBg", 225, 0.09, 0.18},
    {"k4NavBg2", 225, 0.09, 0.21},
    {"k4NavBg3", 225, 0.05, 0.27},
    {"k3MixerBg1", 230, 0.04, 0.15},
    {"k3MixerBg2", 230, 0.09, 0.25},
    {"k3MixerBg3", 230, 0.09, 0.35},
    {"k3StackTopBg", 240, 0.09, 0.25},
    {"k3TransBg1", 230, 0.09, 0.3},
    {"k3TransBg2", 230, 0.09, 0.45},
    {"k3LibBg1", 240, 0.09, 0.25},
    {"k3LibBg2", 240, 0.09, 0.35},
    {"k3PresetBg", 230, 0.09, 0.45},
    {"k3PresetFg", 230, 0.09, 0.55},
};

const std::unordered_map<std::string_view, Color>& colorsByKey() {
  // Built once, at the first call, and kept until the program ends. The map's keys are views of
  // the literals in kPalette and own no text, so a key added from elsewhere would have to live as
  // long as the map.
  static const auto colors = [] {
    std::unordered_map<std::string_view, Color> made;
    // Color::hsb gets the hue as a share of the circle: 45 degrees become 0.125. If a key stood in
    // the table twice, emplace would keep the first row and ignore the second.
    for (const PaletteRow& row : kPalette)
      made.emplace(row.key, Color::hsb(row.hue / 360, row.saturation, row.brightness, row.alpha));
    return made;
  }();
  return colors;
}

Color gutterColor(bool light) { return Color::white(light ? 0.41 : 0.29); }

}  // namespace

Color paletteColor(std::string_view key) {
  const auto found = colorsByKey().find(key);
  // An unknown name gives plain red instead of an error, which makes a misspelled key easy to see
  // on screen. The result alone doesn't tell red from unknown; isPaletteColor does.
  return found == colorsByKey().end() ? Color{1, 0, 0} : found->second;
}

bool isPaletteColor(std::string_view key) { return colorsByKey().contains(key); }

// Counts different keys, so a repeated row wouldn't raise the number.
int numPaletteColors() { return int(colorsByKey().size()); }

// Groups of four steps alternate, counted from 0: steps 0 to 3 are dark, 4 to 7 light, 8 to 11
// dark again. Step 5 gives 5 / 4 = 1, which is odd and so light.
Color quartalGutterColor(int step) { return gutterColor(step / 4 % 2); }

// The same with groups of three: 0 to 2 are dark, 3 to 5 light.
Color tripletGutterColor(int step) { return gutterColor(step / 3 % 2); }
