#pragma once
#include <atomic>
#include <memory>

#include "model/runtime/base/event_queue.h"

namespace quarlo_base {

class HashMap;

// The queues between two domains. Both sides hold it, so that neither can lose it under the other.
struct QueuePair {
  AtomicQueue toPrimary, fromPrimary;
  AtomicQueue backdoorToPrimary, backdoorFromPrimary;  // for answers to a domain that holds its ordinary events back
  bool hasBackdoor = false;

  void dropAll();  // while neither side reads
};

// One side of the link between two domains.
class DomainConnection {
 public:
  DomainConnection(std::shared_ptr<QueuePair>, Domain* own, Domain* peer, bool primary);
  ~DomainConnection();

  AtomicQueue& input() { return input_; }
  AtomicQueue& output() { return output_; }
  AtomicQueue* backdoorInput() { return queues_->hasBackdoor ? &backdoorInput_ : nullptr; }

  // Collected during a pass and put on the queues at its end, when the pool has let go of them.
  void sendOutboundEvent(Event* event) { outbound_.add(event); }
  void sendBackdoorEvent(Event* event) { backdoorOutbound_.add(event); }
  void sendAllOutboundEvents() { flush(outbound_, output_); }
  void sendAllBackdoorOutboundEvents() {
    if (queues_->hasBackdoor) flush(backdoorOutbound_, backdoorOutput_);
  }
  bool hasOutbound() const { return outbound_.first || backdoorOutbound_.first; }
  template <class F>
  void forOutbound(F f) {
    for (Event* e = outbound_.first; e; e = e->nextInQueue) f(e);
    for (Event* e = backdoorOutbound_.first; e; e = e->nextInQueue) f(e);
  }

  // The end of a link. What this side has not sent, or sent too late, is let go; its own domain's thread.
  void dropUnsent();
  QueuePair& queues() { return *queues_; }
  DomainConnection* nextEnded = nullptr;

  Domain* getPrimaryDomain() const { return own_; }  // the one that this side belongs to
  Domain* getTargetDomain() const { return peer_; }

  // What the dispatcher remembers of the peer.
  unsigned targetDomainState = 0;
  unsigned siblingDomainId = 0;  // the engine or the user interface that belongs to the peer
  void setAttribute(Object* key, Object* value);
  Object* getAttribute(const Object* key) const;

 private:
  struct EventList {  // holds a reference of each
    Event *first = nullptr, *last = nullptr;
    ~EventList() { clear(); }
    void clear();
    void add(Event*);
  };
  void flush(EventList&, AtomicQueue&);

  const std::shared_ptr<QueuePair> queues_;
  Domain* const own_;
  Domain* const peer_;
  AtomicQueue &input_, &output_, &backdoorInput_, &backdoorOutput_;
  EventList outbound_, backdoorOutbound_;
  Ref<HashMap> attributes_;
};

}  // namespace quarlo_base
