#pragma once
#include <span>
#include <type_traits>

#include "model/runtime/base/namespaces.h"
#include "model/runtime/events/standard.h"

namespace quarlo_model {

class Dispatcher;

// What the dispatcher does with a type of event. Each service lists its own; the dispatcher looks them up.
struct Route {
  unsigned eventType;
  void (*handle)(Dispatcher&, Event*);
};

// Requests without a class of their own come as commands and as messages. Null: this is no such request.
quarlo_event::StandardMessage* asStandardMessage(Event*);
void logUnexpectedClass(Dispatcher&, const Event&);

// For one class of event. One of another class that bears the same type is logged, and left alone.
template <class EventClass, void (*kHandle)(Dispatcher&, EventClass*)>
constexpr Route route(unsigned eventType) {
  return {eventType, [](Dispatcher& dispatcher, Event* event) {
            auto* expected = dynamic_cast<EventClass*>(event);
            if constexpr (std::is_base_of_v<EventClass, quarlo_event::StandardMessage>)
              if (!expected) expected = asStandardMessage(event);
            expected ? kHandle(dispatcher, expected) : logUnexpectedClass(dispatcher, *event);
          }};
}

std::span<const Route> projectRoutes();
std::span<const Route> stackRoutes();
std::span<const Route> moduleRoutes();
std::span<const Route> unitRoutes();
std::span<const Route> controllerRoutes();
std::span<const Route> remoteRoutes();
std::span<const Route> domainRoutes();
std::span<const Route> sampleRoutes();

}  // namespace quarlo_model
