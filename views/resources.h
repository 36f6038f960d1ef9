#pragma once
#include <string>
#include <string_view>

// A file that came with the running program, or with the plug-in that this code is in: "images/Folder.png",
// "views/LfoProto.view". The path of a missing file is one that can't be read.
std::string resourcePath(std::string_view name);
