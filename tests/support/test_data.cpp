#include "support/test_data.h"

std::string testData(const std::string& name) { return TEST_DATA + name; }
std::string builtFile(const std::string& name) { return BUILD_FOLDER + name; }
