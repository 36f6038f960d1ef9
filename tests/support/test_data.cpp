/*
 * Joins folder and name to give tests their paths; a file in the folder that DELIVERABLES names
 * goes before the built one.
 */
#include "support/test_data.h"

#include <cstdlib>
#include <filesystem>

std::string testData(const std::string& name) { return TEST_DATA + name; }
std::string builtFile(const std::string& name) {
  const char* other = std::getenv("DELIVERABLES");
  const std::string there = other ? other + ("/" + name) : "";
  return std::filesystem::exists(there) ? there : BUILD_FOLDER + name;
}
