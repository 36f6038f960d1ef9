#pragma once
#include <functional>

#include "model/runtime/base/entity.h"

namespace quarlo_base {

// An address for whoever is no entity itself, such as a window's controller: events sent there go to its handler.
class PointerRef : public Class<PointerRef, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("pref"), "PointerRef", "PointerRef"};
  using EventHandler = std::function<void(Event*)>;

  // Registered in the calling thread's domain until removeFromDomain().
  static PointerRef* newPointerRef(MemoryManager* mm, EventHandler handler) {
    PointerRef* ref = make(mm);
    ref->init(-1, quarlo_primitive::kPointerEntity);
    ref->handler_ = std::move(handler);
    return ref;
  }
  void registerEventHandlerProc(EventHandler handler) { handler_ = std::move(handler); }
  void handleEvent(Event* event) override {
    if (!handler_) return error("PointerRef : no handler for events, this: %p\n", static_cast<void*>(this));
    const EventHandler handler = handler_;  // it may take itself out
    handler(event);
  }

 private:
  EventHandler handler_;
};

}  // namespace quarlo_base
