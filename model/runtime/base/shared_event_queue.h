#pragma once
#include <atomic>
#include <mutex>
#include <vector>

#include "model/runtime/base/event.h"

namespace quarlo_event {

// Carries events between two domains like an AtomicQueue, but has a bound: a sender that runs ahead is refused. With
// its mutex any threads may use it, none that renders; without, one adds and one removes.
class SharedEventQueue {
 public:
  enum Status { kTaken = 0, kEmpty = 1, kFull = 2 };

  // Holds one event less than its capacity.
  SharedEventQueue(unsigned capacity, quarlo_base::Domain* source, quarlo_base::Domain* target);
  ~SharedEventQueue();

  void setUseMutex(bool use) { useMutex_ = use; }
  // Takes over one reference of the caller's, unless it is full: two threads can't both count an object.
  Status add(quarlo_base::Event*);
  Status remove(quarlo_base::Event** event);  // bound to the target and autoreleased there

 private:
  size_t after(size_t index) const { return (index + 1) % ring_.size(); }
  std::unique_lock<std::mutex> lock() { return useMutex_ ? std::unique_lock(mutex_) : std::unique_lock<std::mutex>(); }

  quarlo_base::Domain* const source_;
  quarlo_base::Domain* const target_;
  std::vector<quarlo_base::Event*> ring_;
  std::atomic<size_t> write_{0}, read_{0};
  std::mutex mutex_;
  bool useMutex_ = true;
};

}  // namespace quarlo_event
