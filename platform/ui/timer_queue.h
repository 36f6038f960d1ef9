#pragma once
#include <functional>
#include <optional>

namespace ui {

// All timers of the program. Its owner, the event loop or a test, calls fireDue() when the wait is over.
struct TimerQueue {
  static std::optional<double> wait();  // seconds until the next call; none: nothing will come by itself
  static void fireDue();
  static void callOnce(std::function<void()>);  // soon; it rests with the timers while a modal loop runs
  static std::function<void()> changed;         // the wait may have become shorter
  static std::function<double()> now;           // seconds
};

}  // namespace ui
