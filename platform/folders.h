#pragma once
#include <string>

// The user's standard folders as absolute paths, read from the environment at each call. "" = there is none.
// Only the temporary folder ends with a slash, and only it is created here.
namespace platform {

std::string homeFolder();
std::string musicFolder();               // the desktop's choice, else ~/Music
std::string libraryFolder();             // ~/.local/share/quarlo
std::string applicationSupportFolder();  // inside the library folder
std::string settingsFolder();            // ~/.config/Quarlo
std::string temporaryFolder();           // ~/.cache/quarlo/tmp/, open to this user alone

// Whether the path, with all links and ".." followed, lies inside the temporary folder: only such files may be
// deleted without asking.
bool isTemporary(const std::string& path);

}  // namespace platform
