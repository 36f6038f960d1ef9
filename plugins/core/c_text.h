#pragma once
#include <algorithm>
#include <span>
#include <string_view>

#include "platform/utf8.h"

namespace quarlo_plugin {

// Into a field of a fixed size, with its 0: as much as fits, and never a part of a character.
inline void copyText(std::string_view text, std::span<char> field) {
  size_t length = std::min(text.size(), field.size() - 1);
  while (length > 0 && length < text.size() && platform::continuesCharacter(text[length])) --length;
  *std::copy_n(text.begin(), length, field.begin()) = 0;
}

}  // namespace quarlo_plugin
