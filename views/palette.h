#pragma once
#include <string_view>

#include "platform/ui/color.h"

// The named colours of the whole program. A name that isn't there is red, so that a slip shows.
ui::Color paletteColor(std::string_view key);
bool isPaletteColor(std::string_view key);
int numPaletteColors();

// Shades of a step grid's columns, by groups of four and of three steps.
ui::Color quartalGutterColor(int step);
ui::Color tripletGutterColor(int step);
