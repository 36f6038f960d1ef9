/*
 * Hands events from one domain's thread to another's. add() unbinds the whole event from its
 * domain before publishing it, since the reader may take it at once, and remove() binds it to the
 * target on the reader's side. Both rest on the raw pair, which keeps the queued flag and moves
 * arrivals into a chain that belongs to the reader.
 */
#include "model/runtime/base/event_queue.h"

#ifndef NDEBUG
#include <unordered_map>
#endif

namespace quarlo_base {

#ifndef NDEBUG
namespace {
// Compares the references within an event's objects with their counts.
class SharedObjects : public Fields {
 public:
  static void report(Event* event) {
    SharedObjects seen;
    // The 1 stands for the reference that add() hands over. A part held twice within the event and
    // once by the sender has refCount 3 against a count of 2, and is reported.
    seen.counts_[event] = 1;
    seen.todo_.push_back(event);
    while (!seen.todo_.empty()) {
      Object* next = seen.todo_.back();
      seen.todo_.pop_back();
      next->fields(seen);
    }
    for (const auto& [object, count] : seen.counts_) {
      if (object->refCount() == count) continue;
      ++AtomicQueue::numSharedSends;
      print(
          "MEM ERR, event type: %u leaves while its sender holds a part of it: %s refCount: %d within the event: %d\n",
          event->getEventType(), object->classInfo().name, object->refCount(), count);
    }
  }

 private:
  void held(Object*& o) override {
    if (o && ++counts_[o] == 1) todo_.push_back(o);
  }
  std::unordered_map<Object*, int, std::hash<Object*>, std::equal_to<Object*>,
                     PoolAllocator<std::pair<Object* const, int>>>
      counts_;
  std::vector<Object*, PoolAllocator<Object*>> todo_;
};
}  // namespace
#endif

bool AtomicQueue::add(Event* event, Domain* source) {
  // A queued event already belongs to a queue, so its domain stays untouched; rawAdd() refuses it
  // and the caller keeps its reference.
  if (!event->queued) {
    event->unsetDomainForAll(source);
#ifndef NDEBUG
    SharedObjects::report(event);
#endif
  }
  return rawAdd(event);
}

Event* AtomicQueue::remove(Domain* target) {
  Event* event = rawRemove();
  if (!event) return nullptr;
  event->setDomainForAll(target);
  event->autorelease();
  event->release();  // the pool holds it now
  return event;
}

bool AtomicQueue::rawAdd(Event* event) {
  if (event->queued) {
    print("MEM ERR, event is in a queue already: %p type: %u\n", static_cast<void*>(event), event->getEventType());
    return false;
  }
  event->queued = true;
  incoming_.push(event);
  return true;
}

Event* AtomicQueue::rawRemove() {
  // Later arrivals wait until the earlier batch is used up, which keeps the order.
  if (!taken_) taken_ = incoming_.takeAll();
  Event* event = taken_;
  if (!event) return nullptr;
  taken_ = event->nextInQueue;
  event->nextInQueue = nullptr;
  event->queued = false;
  return event;
}

void AtomicQueue::dropAll() {
  while (Event* event = rawRemove()) event->release();
}

}  // namespace quarlo_base
