#pragma once
#include <string>

#include "platform/settings.h"

// Puts the libraries that other programs load where those look for them, in the user's own folders, with all that they
// need: the folder that the program was built in may go away. A file is never written in place; a host may have it
// loaded.
class Installation {
 public:
  enum Component { kAu, kVst, kRwd, kNumComponents };

  explicit Installation(platform::Settings, std::string programFolder = ownFolder());
  static std::string ownFolder();  // has "resources", and the libraries beside or below it

  bool isInstalled(Component component) const { return stateOf(component) == State::Current; }

  // These answer what went wrong, for the user to read; nothing: all is well. Only a success is noted in the settings.
  std::string install(Component) const;
  std::string deinstall(Component) const;
  std::string checkInstallation() const;  // at the start: renews what was installed by another build

 private:
  enum class State { Missing, Different, Current };
  State stateOf(Component) const;
  std::string ownLibrary(const char* name) const;  // empty: it was not built
  std::string copyFiles(Component) const;
  std::string removeFiles(Component) const;

  const platform::Settings settings_;
  const std::string programFolder_;
};
