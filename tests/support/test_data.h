#pragma once
#include <string>

std::string testData(const std::string& name);  // path of a file in tests/data
std::string builtFile(const std::string& name);  // path of a library or program in the build folder
