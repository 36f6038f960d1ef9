#pragma once
#include <functional>
#include <memory>

#include "platform/ui/tenant.h"

namespace ui {

// Windows inside another program. A process has one windows' thread: the host's, if it is made with the same toolkit,
// else one that the first of our libraries starts, and that stays. Any thread may call these.
struct Guest {
  static bool start();  // false: no windows can be had, as without a display
  static bool onWindowsThread();
  static void call(const std::function<void()>&);  // there; returns when it has run
  static void post(std::function<void()>);         // there, some time

  // Ends the dialogs, menus and drags in which the tenant is busy, then calls `end` on the windows' thread. It waits
  // for that, but for a caller that is itself inside such a loop: there `end` comes when the loop has been left.
  static void evict(std::shared_ptr<Tenant>, std::function<void()> end);
};

}  // namespace ui
