#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace ui {

// What a drag carries. Any program may offer any type name: check what you read.
struct Pasteboard {
  std::vector<std::pair<std::string, std::string>> data;                // private type, bytes
  std::vector<std::pair<std::string, std::vector<std::string>>> lists;  // private type, a list of texts
  std::vector<std::string> files;                                       // paths; its type name is kFiles
  std::string text;                                                     // plain text; its type name is kText

  static constexpr std::string_view kFiles = "files", kText = "text";

  bool has(std::string_view type) const;
  const std::string* dataFor(std::string_view type) const;  // null: not offered
  // Never empty: null when the type isn't offered or holds nothing. Also answers kFiles.
  const std::vector<std::string>* listFor(std::string_view type) const;
};

}  // namespace ui
