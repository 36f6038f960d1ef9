/*
 * Carries events from one domain to another in two steps. During a pass a side collects them in
 * lists of its own, and flush() later moves them to the queues that both sides share; the primary
 * flag decides which queue of a pair is read and which is written. An event is linked through its
 * own nextInQueue, so it can be in one list at a time.
 */
#include "model/runtime/base/connection.h"

#include "model/runtime/base/hash_map.h"

namespace quarlo_base {

void QueuePair::dropAll() {
  for (AtomicQueue* queue : {&toPrimary, &fromPrimary, &backdoorToPrimary, &backdoorFromPrimary}) queue->dropAll();
}

DomainConnection::DomainConnection(std::shared_ptr<QueuePair> queues, Domain* own, Domain* peer, bool primary)
    : queues_(std::move(queues)),
      own_(own),
      peer_(peer),
      input_(primary ? queues_->toPrimary : queues_->fromPrimary),
      output_(primary ? queues_->fromPrimary : queues_->toPrimary),
      backdoorInput_(primary ? queues_->backdoorToPrimary : queues_->backdoorFromPrimary),
      backdoorOutput_(primary ? queues_->backdoorFromPrimary : queues_->backdoorToPrimary) {}

DomainConnection::~DomainConnection() = default;

void DomainConnection::setAttribute(Object* key, Object* value) {
  if (!attributes_) attributes_ = HashMap::newHashMap(key->mm(), 17);
  attributes_->put(key, value);
}

Object* DomainConnection::getAttribute(const Object* key) const {
  return attributes_ ? attributes_->get(key) : nullptr;
}

void DomainConnection::dropUnsent() {
  outbound_.clear();
  backdoorOutbound_.clear();
  output_.dropAll();
  backdoorOutput_.dropAll();
  attributes_ = nullptr;
}

void DomainConnection::EventList::clear() {
  last = nullptr;
  while (Event* event = first) {
    // Unlinked before release(), which may end the event.
    first = event->nextInQueue;
    event->nextInQueue = nullptr;
    event->queued = false;
    event->release();
  }
}

void DomainConnection::EventList::add(Event* event) {
  // Linking it a second time would cut a list short or close it to a loop.
  if (event->queued) {
    print("MEM ERR, event is on its way already: %p type: %u\n", static_cast<void*>(event), event->getEventType());
    return;
  }
  event->retain();
  event->queued = true;
  event->nextInQueue = nullptr;
  (last ? last->nextInQueue : first) = event;
  last = event;
}

void DomainConnection::flush(EventList& list, AtomicQueue& queue) {
  for (Event* event = list.first; event;) {
    // Read first: once queued, the event is the other side's.
    Event* next = event->nextInQueue;
    event->nextInQueue = nullptr;
    event->queued = false;
#ifdef NDEBUG  // else the queue looks at all objects of the event
    // The pool must have let go by now, which leaves the list's own reference.
    if (event->refCount() != 1) {
      print("MEM ERR, DomConn.sendAllOutbound, refCount is bad, event: %p type: %u refCnt: %d\n",
            static_cast<void*>(event), event->getEventType(), event->refCount());
    }
#endif
    queue.add(event, own_);
    event = next;
  }
  // Without release(): the references go along with the events.
  list.first = list.last = nullptr;
}

}  // namespace quarlo_base
