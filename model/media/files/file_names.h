#pragma once
#include <span>
#include <string>
#include <string_view>

namespace quarlo_model {

// "_" in place of the characters that a path or a shell reads: ( ) / \ : * $ | { } [ ]
std::string sanitize(std::string name);
void sanitizeInPlace(std::span<char> name);

// One component of a path, whatever a user named a thing: never empty, "." or "..", and short enough for the disk.
// Where the user sees the name again: only "/" is replaced.
std::string pathComponent(std::string name);
std::string safeFileName(std::string name);  // the same, sanitized

std::string_view fileNameOf(std::string_view path);
std::string_view extensionOf(std::string_view path);                       // the last one, without its point
std::string_view withoutExtension(std::string_view path);
bool hasExtension(std::string_view path, std::string_view upperCaseName);  // letter case is ignored

}  // namespace quarlo_model
