/*
 * Works out the user's folders from environment variables, falling back on the home folder. An
 * empty string travels through the helpers as it is, so a missing home never turns into a path at
 * the root. temporaryFolder() also checks who owns its folder and what rights it has, and
 * isTemporary() measures other paths against it.
 */
#include "platform/folders.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/files.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

// A relative value counts as unset, since it would depend on the current directory.
std::string absoluteFromEnvironment(const char* name) {
  const char* value = std::getenv(name);
  return value && value[0] == '/' ? value : "";
}

// A base folder of the desktop: $XDG_..., else its standard place in the home folder.
std::string baseFolder(const char* variable, const char* usualPlace) {
  if (std::string folder = absoluteFromEnvironment(variable); !folder.empty()) return folder;
  const std::string home = homeFolder();
  return home.empty() ? "" : home + usualPlace;
}

std::string inside(const std::string& folder, const char* rest) { return folder.empty() ? "" : folder + rest; }

// The folder that the desktop's settings name for music: XDG_MUSIC_DIR="$HOME/Music".
std::string chosenMusicFolder(const std::string& home) {
  std::ifstream settings(baseFolder("XDG_CONFIG_HOME", "/.config") + "/user-dirs.dirs");
  const std::string key = "XDG_MUSIC_DIR=\"", homeMark = "$HOME/";
  for (std::string line; std::getline(settings, line);) {
    if (!line.starts_with(key)) continue;
    std::string folder;
    // Reads up to the closing quote. A backslash is dropped and the character after it kept, so an
    // escaped quote doesn't end the value.
    for (size_t i = key.size(); i < line.size() && line[i] != '"'; ++i) {
      if (line[i] == '\\' && i + 1 < line.size()) ++i;
      folder += line[i];
    }
    // With the home "/home/a", "$HOME/Music/" ends as "/home/a/Music", and "$HOME/" shrinks to the
    // home folder.
    if (folder.starts_with(homeMark)) folder.replace(0, homeMark.size(), home + "/");
    while (folder.ends_with('/')) folder.pop_back();
    return folder.starts_with('/') && folder != home ? folder : "";  // the home folder itself stands for "none"
  }
  return "";
}

}  // namespace

std::string homeFolder() {
  if (std::string home = absoluteFromEnvironment("HOME"); !home.empty()) return home;
  passwd entry{}, *found = nullptr;
  char buffer[4096];
  getpwuid_r(getuid(), &entry, buffer, sizeof buffer, &found);
  return found ? found->pw_dir : "";
}

std::string musicFolder() {
  const std::string home = homeFolder(), chosen = chosenMusicFolder(home);
  return chosen.empty() ? inside(home, "/Music") : chosen;
}

std::string libraryFolder() { return inside(baseFolder("XDG_DATA_HOME", "/.local/share"), "/quarlo"); }
std::string applicationSupportFolder() { return inside(libraryFolder(), "/Application Support"); }
std::string settingsFolder() { return inside(baseFolder("XDG_CONFIG_HOME", "/.config"), "/Quarlo"); }

std::string temporaryFolder() {
  const std::string folder = inside(baseFolder("XDG_CACHE_HOME", "/.cache"), "/quarlo/tmp");
  if (folder.empty() || !makeFolders(folder)) return "";
  struct stat facts {};
  // lstat doesn't follow links, so a link in the folder's place is refused, like a folder of
  // another user.
  if (lstat(folder.c_str(), &facts) != 0 || !S_ISDIR(facts.st_mode) || facts.st_uid != geteuid()) return "";
  if ((facts.st_mode & 0777) != 0700 && chmod(folder.c_str(), 0700) != 0) return "";
  return folder + "/";
}

bool isTemporary(const std::string& path) {
  std::error_code error;
  const fs::path folder = fs::canonical(temporaryFolder(), error);
  if (error) return false;
  // Works for a file that doesn't exist yet, too.
  const fs::path real = fs::weakly_canonical(path, error);
  if (error || real == folder) return false;
  // Compares whole components: "/c/tmp2/a" is not inside "/c/tmp", though the text begins alike.
  return std::mismatch(folder.begin(), folder.end(), real.begin(), real.end()).first == folder.end();
}

}  // namespace platform
