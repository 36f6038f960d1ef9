#pragma once
#include <atomic>
#include <chrono>
#include <cstdint>
#include <mutex>
#include <thread>

namespace platform {

// A list that one real-time thread walks, without ever waiting, while others add to it and remove from it.
// T has a member `std::atomic<T*> next`.
template <class T>
class LiveList {
 public:
  void add(T& item) {
    std::lock_guard lock(change_);
    std::atomic<T*>* link = &first_;
    while (T* at = link->load()) link = &at->next;
    item.next = nullptr;
    *link = &item;
  }

  // When it returns, the walking thread has let go of the item. Never call it from a walk.
  void remove(T& item) {
    std::lock_guard lock(change_);
    std::atomic<T*>* link = &first_;
    while (link->load() != &item) link = &link->load()->next;
    *link = item.next.load();
    settle();
  }

  bool isWalked() const { return passes_ % 2; }  // at this moment

  // Waits for the end of a walk that is under way.
  void settle() const {
    const uint32_t pass = passes_;  // odd during a walk
    while (pass % 2 && passes_ == pass) std::this_thread::sleep_for(std::chrono::microseconds(50));
  }

  template <class Visit>
  void walk(Visit&& visit) noexcept {
    ++passes_;
    for (T* item = first_; item; item = item->next) visit(*item);
    ++passes_;
  }

 private:
  std::atomic<T*> first_{nullptr};
  std::atomic<uint32_t> passes_{0};
  std::mutex change_;
};

}  // namespace platform
