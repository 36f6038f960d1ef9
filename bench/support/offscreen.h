#pragma once
#include <cstdlib>

#include "platform/ui/app.h"

// Windows on a software surface, unless the environment names another.
inline void startWindowsOffscreen() {
  if (ui::App::running()) return;
  setenv("QT_QPA_PLATFORM", "offscreen", false);
  static int argc = 1;
  static char name[] = "bench", *argv[] = {name, nullptr};
  ui::App::start(argc, argv);
}
