/*
 * Carries subscriptions between domains in three forms: by event type, by parameter and index, or
 * by property. Each command names who listens and whom it listens to, then adds the number that
 * narrows it down. The base command's fields are streamed first, the command's own after them.
 */
#pragma once
#include "model/runtime/events/param_change.h"
#include "model/runtime/events/property.h"

namespace quarlo_event {

enum : unsigned { kSubscribeToEvent = 1301, kUnsubscribeToEvent = 1302 };

// What a domain asks of another whose entity one of its own wants to hear of. The subscriber is the asking domain
// itself.
class EventSubscribeCommand : public Class<EventSubscribeCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("esbc"), "EventSubscribeCommand", "EventSubCmd"};
  void fields(Fields& f) override {
    // The order of these calls is the order in the stream, for writing as for reading, so moving
    // one changes the format.
    Command::fields(f);
    f.segment();
    f.eid(subscriber);
    f.eid(subject);
    f.u32(subscribedEventType);
    f.requiredSoFar();
  }
  entityId subscriber, subject;
  uint32_t subscribedEventType = 0;
};

class ParamSubscribeCommand : public Class<ParamSubscribeCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("prsb"), "ParamSubscribeCommand", "ParamSubCmd"};
  void fields(Fields& f) override {
    Command::fields(f);
    f.segment();
    f.eid(subscriber);
    f.eid(subject);
    f.u32(paramId);
    f.u32(index);
    f.requiredSoFar();
  }
  entityId subscriber, subject;
  uint32_t paramId = 0, index = 0;
};

// Has no index, unlike ParamSubscribeCommand: a property is named by its id alone.
class PropertySubscribeCommand : public Class<PropertySubscribeCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("psbc"), "PropertySubscribeCommand", "PropSubCmd"};
  void fields(Fields& f) override {
    Command::fields(f);
    f.segment();
    f.eid(subscriber);
    f.eid(subject);
    f.u32(propertyId);
    f.requiredSoFar();
  }
  entityId subscriber, subject;
  uint32_t propertyId = 0;
};

}  // namespace quarlo_event
