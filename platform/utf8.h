#pragma once
#include <algorithm>
#include <string_view>

namespace platform {

// True for each byte of a UTF-8 character but its first: a text must not be cut before such a one.
constexpr bool continuesCharacter(char byte) { return (byte & 0xC0) == 0x80; }

constexpr size_t numCharacters(std::string_view text) {
  return text.size() - size_t(std::ranges::count_if(text, continuesCharacter));
}

// The whole characters at the start that fit into so many bytes.
constexpr std::string_view startThatFits(std::string_view text, size_t bytes) {
  if (bytes >= text.size()) return text;
  while (bytes > 0 && continuesCharacter(text[bytes])) --bytes;
  return text.substr(0, bytes);
}

// Without any of those ASCII characters at either end.
constexpr std::string_view trimEnds(std::string_view text, std::string_view characters) {
  const size_t first = text.find_first_not_of(characters);
  return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(characters) - first + 1);
}

}  // namespace platform
