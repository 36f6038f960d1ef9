#pragma once
#include <map>

#include "model/runtime/base/memory_manager.h"

namespace quarlo_model {

// Controls that stand somewhere when the page below them changes: one that was let go counts again once it has passed
// the value that it had on that page.
class PickUp {
 public:
  bool isLive(int control, int page, float value) {
    const auto [found, isNew] = controls_.try_emplace(cmdEnumPageHash(control, page), Control{kLive, value, value});
    Control& c = found->second;
    if (isNew) return true;
    const bool passed =
        (c.lastSeen >= c.lastLive && c.lastLive >= value) || (c.lastSeen <= c.lastLive && c.lastLive <= value);
    if (c.state == kLive || (c.state == kWaiting && passed)) {
      c.state = kLive;
      c.lastLive = value;
      return true;
    }
    c.state = kWaiting;
    c.lastSeen = value;
    return false;
  }
  void release(int firstControl, int lastControl, int page) {
    for (int control = firstControl; control <= lastControl; ++control)
      if (const auto found = controls_.find(cmdEnumPageHash(control, page)); found != controls_.end())
        found->second.state = kReleased;
  }

 private:
  static int cmdEnumPageHash(int control, int page) { return control * 10 + page; }
  enum State { kLive, kReleased, kWaiting };
  struct Control {
    State state;
    float lastLive, lastSeen;
  };
  std::map<int, Control, std::less<int>, quarlo_base::PoolAllocator<std::pair<const int, Control>>> controls_;
};

}  // namespace quarlo_model
