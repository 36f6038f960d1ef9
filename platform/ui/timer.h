#pragma once
#include <functional>
#include <memory>

namespace ui {

// Calls on the windows' thread until destroyed. Rests while a modal loop runs, unless `alsoWhileModal`.
class Timer {
 public:
  Timer(double seconds, bool repeats, std::function<void()> call, bool alsoWhileModal = false);
  ~Timer();
  Timer(const Timer&) = delete;
  Timer& operator=(const Timer&) = delete;

  struct Entry;

 private:
  std::shared_ptr<Entry> entry_;
};

}  // namespace ui
