#pragma once
#include <set>
#include <string>

namespace platform {

// Threads that plug-ins start for themselves. One may still build a wave for an instance whose host closes it, and some
// plug-ins crash then, and we with them.
class Lv2Threads {
 public:
  // All that begin during its life count, until they end.
  class Watch {
   public:
    Watch();
    ~Watch();

   private:
    const std::set<std::string> before_;
  };
  static void awaitIdle();  // for a second or two at most
};

}  // namespace platform
