#pragma once
#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

namespace quarlo_model {

// Runs the passes of a domain one after the other, with a rest between them, until it ends: then none runs any more.
class PassThread {
 public:
  PassThread(std::chrono::microseconds rest, std::function<void()> pass)
      : thread_([this, rest, pass = std::move(pass)] {
          do pass();
          while (restAndGoOn(rest));
        }) {}
  ~PassThread() {
    tell(ends_);
    thread_.join();
  }
  PassThread(const PassThread&) = delete;

  void wake() { tell(woken_); }  // there is work: the next pass comes at once. Not from the render thread

 private:
  void tell(bool& what) {
    {
      const std::lock_guard lock(mutex_);
      what = true;
    }
    told_.notify_one();
  }
  bool restAndGoOn(std::chrono::microseconds rest) {
    std::unique_lock lock(mutex_);
    told_.wait_for(lock, rest, [this] { return ends_ || woken_; });
    woken_ = false;
    return !ends_;
  }

  std::mutex mutex_;
  std::condition_variable told_;
  bool ends_ = false, woken_ = false;
  std::thread thread_;
};

}  // namespace quarlo_model
