#pragma once
#include <string_view>

#include "platform/ui/font_attrs.h"

// The named fonts of the whole program; "KStandardFont" for a name that isn't there.
const ui::FontAttrs& namedFont(std::string_view key);
bool isNamedFont(std::string_view key);
int numNamedFonts();
