#pragma once
#include <atomic>
#include <chrono>
#include <functional>
#include <thread>

namespace quarlo_model {

// Runs the passes of a domain one after the other, with a rest between them, until it ends: then none runs any more.
class PassThread {
 public:
  PassThread(std::chrono::microseconds rest, std::function<void()> pass)
      : thread_([this, rest, pass = std::move(pass)] {
          for (; !ends_.load(std::memory_order_relaxed); std::this_thread::sleep_for(rest)) pass();
        }) {}
  ~PassThread() {
    ends_ = true;
    thread_.join();
  }
  PassThread(const PassThread&) = delete;

 private:
  std::atomic<bool> ends_{false};
  std::thread thread_;
};

}  // namespace quarlo_model
