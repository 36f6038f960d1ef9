#pragma once
#include <atomic>

namespace quarlo_base {

// Hands items from any number of threads to one owner, who takes them all at once. The link lives in the item itself:
// no nodes, no allocation, no bound. An item sits in one inbox at a time.
template <class T, T* T::*Next>
class Inbox {
 public:
  void push(T* item) {
    T* head = head_.load(std::memory_order_relaxed);
    do {
      item->*Next = head;
    } while (!head_.compare_exchange_weak(head, item, std::memory_order_release, std::memory_order_relaxed));
  }

  // The owner only. Oldest first, chained through Next.
  T* takeAll() {
    T* oldestFirst = nullptr;
    for (T *item = head_.exchange(nullptr, std::memory_order_acquire), *next; item; item = next) {
      next = item->*Next;
      item->*Next = oldestFirst;
      oldestFirst = item;
    }
    return oldestFirst;
  }

  bool empty() const { return !head_.load(std::memory_order_relaxed); }

 private:
  std::atomic<T*> head_{nullptr};
};

}  // namespace quarlo_base
