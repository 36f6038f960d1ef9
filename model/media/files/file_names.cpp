/*
 * Makes names that users gave fit for a path, and takes paths apart, by their text alone: the disk
 * is never asked. The functions that return a string_view return a part of the path passed in, so
 * that text must outlive the result.
 */
#include "model/media/files/file_names.h"

#include <algorithm>

#include "platform/utf8.h"

namespace quarlo_model {
namespace {

constexpr size_t kLongestName = 200;  // bytes; file systems take 255, and endings follow

char upper(char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; }

}  // namespace

void sanitizeInPlace(std::span<char> name) {
  for (char& c : name) {
    if (std::string_view("()/\\:*$|{}[]").find(c) != std::string_view::npos) c = '_';
  }
}

std::string sanitize(std::string name) {
  sanitizeInPlace(name);
  return name;
}

std::string safeFileName(std::string name) { return pathComponent(sanitize(std::move(name))); }

std::string pathComponent(std::string name) {
  std::ranges::replace(name, '/', '_');
  name.resize(platform::startThatFits(name, kLongestName).size());
  // Catches empty names and those made of dots alone, such as "." and "..".
  return name.find_first_not_of('.') == std::string::npos ? "_" : name;
}

std::string_view fileNameOf(std::string_view path) {
  while (path.size() > 1 && path.back() == '/') path.remove_suffix(1);
  return path.substr(path.rfind('/') + 1);
}

std::string_view extensionOf(std::string_view path) {
  std::string_view name = fileNameOf(path);
  size_t point = name.rfind('.');
  // A leading point starts a hidden name, not an extension: .profile has none.
  return point == std::string_view::npos || point == 0 ? std::string_view() : name.substr(point + 1);
}

std::string_view withoutExtension(std::string_view path) {
  const size_t extension = extensionOf(path).size();
  return extension ? path.substr(0, path.size() - extension - 1) : path;
}

bool hasExtension(std::string_view path, std::string_view upperCaseName) {
  std::string_view extension = extensionOf(path);
  // Only the path's side is raised, so the other name must come in capitals.
  return std::equal(extension.begin(), extension.end(), upperCaseName.begin(), upperCaseName.end(),
                    [](char a, char b) { return upper(a) == b; });
}

}  // namespace quarlo_model
