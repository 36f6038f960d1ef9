#pragma once
#include <string>

std::string testData(const std::string& name);  // path of a file in tests/data
