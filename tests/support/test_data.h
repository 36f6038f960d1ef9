#pragma once
#include <string>

std::string testData(const std::string& name);  // path of a file in tests/data
// Path of a library or program: in the folder that DELIVERABLES names, if it is there, else in this build's.
std::string builtFile(const std::string& name);
