/*
 * Describes who listens to whom for which event, as a value that can be streamed, compared and
 * used as a key.
 */
#pragma once
#include "model/runtime/base/event.h"

namespace quarlo_base {

// One subscription as an object, for events and streams. The NotificationManager itself keeps plain ids and keys.
class EventSubscription : public Class<EventSubscription, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("esub"), "EventSubscription", "EvSub"};
  static EventSubscription* newSubscription(MemoryManager* mm, entityId subscriber, entityId subject, int eventType,
                                            int subType, int index) {
    EventSubscription* subscription = make(mm);
    subscription->subscriber = subscriber;
    subscription->subject = subject;
    subscription->eventType = eventType;
    subscription->subType = subType;
    subscription->index = index;
    return subscription;
  }
  // This order is the order in files, and all five fields are required in binary records; a field
  // added later belongs after requiredSoFar().
  void fields(Fields& f) override {
    f.segment();
    f.eid(subscriber);
    f.eid(subject);
    f.s32(eventType);
    f.s32(subType);
    f.s32(index);
    f.requiredSoFar();
  }
  bool equals(const Object* object) const override {
    const auto* other = dynamic_cast<const EventSubscription*>(object);
    return other && other->subscriber == subscriber && other->subject == subject && other->eventType == eventType &&
           other->subType == subType && other->index == index;
  }
  // Leaves out subscriber and subject, so all listeners to one event share a hash: type 2, subType
  // 3, index 4 give 203004. SubType 1 with index 0 collides with subType 0 with index 1000, and
  // equals() tells them apart.
  uint32_t hash() const override { return getEventHash(); }
  void print() const override { quarlo_base::print("EventSubscription"); }

  uint32_t getEventHash() const { return Event::eventHashFor(eventType, subType, index); }

  entityId subscriber, subject;
  int32_t eventType = 0, subType = 0, index = 0;
};

}  // namespace quarlo_base
