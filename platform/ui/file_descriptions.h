#pragma once
#include <string>

namespace ui {

// A file in the user's words and language. What isn't known is empty.
struct FileDescription {
  std::string kind;
  std::string created, modified;  // date and time; where the file system keeps no birthday, both are the last change
};
FileDescription describeFile(const std::string& path);

}  // namespace ui
