/*
 * Hands events from a source domain to a target through a ring of fixed size. An event loses its
 * domain on the way in and gets the target's on the way out, where an autorelease pool takes over
 * the queue's reference. Equal indexes mean empty, so one slot always stays free.
 */
#include "model/runtime/base/shared_event_queue.h"

#include <algorithm>

#include "model/runtime/base/domain.h"

namespace quarlo_event {

SharedEventQueue::SharedEventQueue(unsigned capacity, quarlo_base::Domain* source, quarlo_base::Domain* target)
    : source_(source), target_(target), ring_(std::max(capacity, 1u)) {}

SharedEventQueue::~SharedEventQueue() {
  // Events that were never fetched still carry the reference taken over in add().
  for (size_t at = read_; at != write_; at = after(at)) ring_[at]->release();
}

SharedEventQueue::Status SharedEventQueue::add(quarlo_base::Event* event) {
  const auto held = lock();
  const size_t at = write_, read = read_;
  // With capacity 4, read 0 and write 3, after(3) is 0: three events fill it.
  if (after(at) == read) {
    quarlo_base::print("ERR: SharedEventQueue: queue overflow! srcDom: %u trgDom: %u event: %u r: %zu w: %zu\n",
                       source_->getDomainId(), target_->getDomainId(), event->getEventType(), read, at);
    return kFull;
  }
  event->unsetDomainForAll(source_);
  ring_[at] = event;
  // Moves last: without the mutex, a reader may take the slot as soon as it sees the new index.
  write_ = after(at);
  return kTaken;
}

SharedEventQueue::Status SharedEventQueue::remove(quarlo_base::Event** event) {
  const auto held = lock();
  const size_t at = read_;
  *event = at == write_ ? nullptr : ring_[at];
  if (!*event) return kEmpty;
  read_ = after(at);
  (*event)->setDomainForAll(target_);
  (*event)->autorelease()->release();  // the pool holds it now
  return kTaken;
}

}  // namespace quarlo_event
