#pragma once
#include <cstdlib>

#include "platform/log_file.h"
#include "support/scratch_folder.h"

// From the first call on the process has a home folder of its own, and its log goes there.
inline const ScratchFolder& ownHome() {
  static const ScratchFolder home;
  static const platform::LogFile log(home / "log");
  [[maybe_unused]] static const bool entered = [] {
    for (const char* folder : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"}) unsetenv(folder);
    return setenv("HOME", home.path().c_str(), 1);
  }();
  return home;
}
