#pragma once
#include <span>

#include "model/runtime/base/event.h"

namespace quarlo_model {

class Dispatcher;

// What the dispatcher does with a type of event. Each service lists its own; the dispatcher looks them up.
struct Route {
  unsigned eventType;
  void (*handle)(Dispatcher&, Event*);
};

// For one class of event: one of another class that bears the same type is left alone.
template <class EventClass, void (*kHandle)(Dispatcher&, EventClass*)>
constexpr Route route(unsigned eventType) {
  return {eventType, [](Dispatcher& dispatcher, Event* event) {
            if (auto* expected = dynamic_cast<EventClass*>(event)) kHandle(dispatcher, expected);
          }};
}

std::span<const Route> projectRoutes();
std::span<const Route> stackRoutes();
std::span<const Route> moduleRoutes();
std::span<const Route> controllerRoutes();
std::span<const Route> remoteRoutes();
std::span<const Route> domainRoutes();
std::span<const Route> sampleRoutes();

}  // namespace quarlo_model
