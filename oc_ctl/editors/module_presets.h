#pragma once
#include <string>
#include <vector>

// The stored settings of modules. Each kind of module has a folder of that name in the user's library.
std::string presetPathForModule(const std::string& folder);  // made when it is missing
// Without their extension: those of the library, then those that came with the program.
std::vector<std::string> presetListForModule(const std::string& folder);
