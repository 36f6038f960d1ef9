#pragma once
#include <sys/prctl.h>

#include <cstdlib>
#include <filesystem>
#include <optional>
#include <string>

#include "support/child_process.h"

// A display of the test's own. It is this process's while it lives.
class OwnDisplay {
 public:
  OwnDisplay() {
    int ends[2];
    if (pipe(ends) != 0) return;
    const std::string to = std::to_string(ends[1]);
    server_.emplace([&] {
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      // Without -noreset it starts anew whenever its last client leaves, and drops one that is just arriving.
      execlp("Xvfb", "Xvfb", "-displayfd", to.c_str(), "-screen", "0", "1600x1000x24", "-nolisten", "tcp", "-noreset",
             nullptr);
    });
    close(ends[1]);
    std::string name = ":";
    for (char digit = 0; read(ends[0], &digit, 1) == 1 && digit != '\n';) name += digit;
    close(ends[0]);
    setenv("DISPLAY", name.c_str(), 1);
  }
  ~OwnDisplay() { unsetenv("DISPLAY"); }

 private:
  std::optional<ChildProcess> server_;
};

// Runs those disabled tests of this program again, in a process with a display of its own. True: they have passed.
inline bool passOnOwnDisplay(const std::string& filter) {
  const OwnDisplay display;
  const std::string self = std::filesystem::read_symlink("/proc/self/exe");
  const std::string command =
      "QT_QPA_PLATFORM=xcb timeout 200 '" + self + "' --gtest_also_run_disabled_tests --gtest_filter='" + filter + "'";
  return std::system(command.c_str()) == 0;
}
