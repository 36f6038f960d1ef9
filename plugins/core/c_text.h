#pragma once
#include <algorithm>
#include <span>
#include <string_view>

#include "platform/utf8.h"

namespace quarlo_plugin {

// Into a field of a fixed size, with its 0: as much as fits, and never a part of a character.
inline void copyText(std::string_view text, std::span<char> field) {
  *std::ranges::copy(platform::startThatFits(text, field.size() - 1), field.begin()).out = 0;
}

}  // namespace quarlo_plugin
