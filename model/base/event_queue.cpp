/*
 * Hands events from one domain to another: add() detaches an event from its source, remove()
 * attaches it to the target, and the queued flag keeps it from being added twice, since it carries
 * its own list link.
 */
#include "model/base/event_queue.h"

namespace quarlo_base {

bool AtomicQueue::add(Event* event, Domain* source) {
  if (!event->queued) event->unsetDomainForAll(source);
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
  // taken_ belongs to the removing side; adding threads touch only incoming_.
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
