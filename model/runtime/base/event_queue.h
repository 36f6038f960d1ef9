#pragma once
#include <atomic>

#include "model/runtime/base/event.h"
#include "model/runtime/base/inbox.h"

namespace quarlo_base {

// Carries events, with all that they refer to, from one domain to another. Any thread adds, one takes.
class AtomicQueue {
 public:
  AtomicQueue() = default;
  ~AtomicQueue() { dropAll(); }
  AtomicQueue(const AtomicQueue&) = delete;

  // Takes over one reference of the caller's. An event can't be in two queues: the second is refused.
  bool add(Event*, Domain* source);
  Event* remove(Domain* target);  // bound to the target and autoreleased there; null when the queue is empty

  // The same without any change of domain, for a queue whose two ends work on behalf of one domain: the reference that
  // went in comes out.
  bool rawAdd(Event*);
  Event* rawRemove();

  void dropAll();

  // Builds with assertions count here what went out while its sender still held a part of it: two threads then share
  // an object. Each is reported; tests expect none.
  static inline std::atomic<unsigned> numSharedSends{0};

 private:
  Inbox<Event, &Event::nextInQueue> incoming_;
  Event* taken_ = nullptr;  // the reader's, oldest first
};

}  // namespace quarlo_base
