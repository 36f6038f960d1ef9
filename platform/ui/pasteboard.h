#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace ui {

// What a drag or the clipboard carries.
struct Pasteboard {
  std::vector<std::pair<std::string, std::string>> types;  // private type name, bytes
  std::vector<std::string> files;                          // paths; type name "files"
  std::vector<std::string> strings;                        // a list of strings; type name "strings"

  bool has(std::string_view type) const;
  const std::string* data(std::string_view type) const;  // null: not offered
};

Pasteboard readClipboard();
void writeClipboard(const Pasteboard&);

}  // namespace ui
