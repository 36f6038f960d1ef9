/*
 * Turns style keys, scopes and areas into titles by using their values as places in tables. The
 * tables follow the order of the enums in the header, so an entry added there needs its title at
 * the same place here. A value outside its table gives an empty title.
 */
#include "views/style_keys.h"

#include <span>

namespace style {
namespace {

// Colour keys begin at 1, so place 0 is blank.
constexpr std::string_view kColorTitles[] = {"",       "Primary",  "Alternate", "Background 1", "Background 2",
                                             "Border", "Detail 1", "Detail 2",  "Text"};
constexpr std::string_view kEnumTitles[] = {"Border Style",        "Top-Right Corner",   "Top-Left Corner",
                                            "Bottom-Right Corner", "Bottom-Left Corner", "Background Style",
                                            "Corner Radius"};
// Place 21 is blank because XyPadScope is 22.
constexpr std::string_view kScopeTitles[] = {
    "Default",      "Label",      "Button",      "LED",         "Slider",
    "Multi-Button", "Knob",       "Menu Button", "Menu",        "Meter",
    "Number Box",   "Gate Row",   "Slider Row",  "Matrix Row",  "Step Label Row",
    "Timing Row",   "Background", "Bg Block",    "Cloud",       "Envelope",
    "Fader Pad",    "",           "XY Pad",      "Tabs Button", "Waveform"};
constexpr std::string_view kAreaTitles[] = {"All", "Body", "Header"};

std::string_view titleAt(std::span<const std::string_view> titles, int index) {
  return index >= 0 && index < int(titles.size()) ? titles[index] : "";
}

}  // namespace

std::string_view titleForColorKey(int key) { return titleAt(kColorTitles, key); }
// BorderStyle is 9, so CornerRadius, which is 15, reads place 6.
std::string_view titleForEnumKey(int key) { return titleAt(kEnumTitles, key - BorderStyle); }
std::string_view titleForScope(int scope) { return titleAt(kScopeTitles, scope); }
std::string_view titleForArea(int area) { return titleAt(kAreaTitles, area); }

}  // namespace style
