#pragma once
#include <functional>
#include <thread>

namespace platform {

// While it lives, closing the terminal, Ctrl+C in it or shutting down (SIGHUP, SIGINT, SIGTERM) does not end the
// process at once: `last` runs on a thread of its own, and has to see to the end. One at a time. What the starter has
// told us to ignore stays so.
class Termination {
 public:
  explicit Termination(std::function<void()> last);
  ~Termination();
  Termination(const Termination&) = delete;

 private:
  std::thread thread_;
};

}  // namespace platform
