/*
 * Lets a host reach a UnitBase in two ways: through function pointers that lookup() gives out, and
 * through entry(), which takes a selector with its arguments in slots. Both search the table
 * kMethods, whose Bridge functions find the unit behind the host's Interface pointer and turn
 * exceptions into a Status. The factory makes an OpenComponent without a unit, open() adds the
 * unit, and close() deletes both. Until open() has succeeded, the bridged methods answer
 * kBadArgument.
 */
#include "plugins/au/component.h"

#include <algorithm>
#include <new>
#include <utility>

namespace au {

namespace {

// What the host's Interface pointer really points to. It refers to the Component without owning
// it, so that must outlive it.
struct OpenComponent : Interface {
  const Component& component;
  std::unique_ptr<UnitBase> unit;
};

// Keeps exceptions from reaching the host. bad_alloc is an std::exception as well, so it has to be
// caught first; anything that is not one ends the process, because of noexcept.
template <class Work>
Status guarded(Work work) noexcept {
  try {
    return work();
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  } catch (const std::exception&) {
    return kBadArgument;
  }
}

// A method of the unit as a plain function, and as one whose arguments lie in slots.
template <auto kMethod>
struct Bridge;
template <class... Arguments, Status (UnitBase::*kMethod)(Arguments...)>
struct Bridge<kMethod> {
  static Status call(void* self, Arguments... arguments) {
    // The pointer was handed out as an Interface*, so it goes back to that type before the step
    // down to OpenComponent.
    UnitBase* unit = self ? static_cast<OpenComponent*>(static_cast<Interface*>(self))->unit.get() : nullptr;
    return unit ? guarded([&] { return (unit->*kMethod)(arguments...); }) : kBadArgument;
  }
  static Status callWithSlots(Interface* self, const EntryCall& given) {
    // Five arguments, as kGetProperty has, need a size of at least 40.
    if (given.size < sizeof...(Arguments) * sizeof(uint64_t)) return kBadArgument;
    return [&]<size_t... kIndex>(std::index_sequence<kIndex...>) {
      return call(self, fromSlot<Arguments>(given.args[kIndex])...);
    }
    (std::index_sequence_for<Arguments...>());
  }
  template <class T>
  static T fromSlot(uint64_t slot) {
    T value;
    // Copies the slot's first bytes, as a cast would convert the number: a float 1.0 lies there as
    // 0x3F800000 and would become 1065353216.
    std::memcpy(&value, &slot, sizeof value);
    return value;
  }
};

struct Method {
  Selector selector;
  // A function that returns the pointer, since reinterpret_cast is not allowed in a constant
  // expression and the table is constexpr.
  void* (*function)();
  Status (*callWithSlots)(Interface*, const EntryCall&);
};
template <auto kMethod>
constexpr Method method(Selector selector) {
  return {selector, [] { return reinterpret_cast<void*>(&Bridge<kMethod>::call); }, &Bridge<kMethod>::callWithSlots};
}
// A line here opens a method to both ways in. The order doesn't matter, but a selector listed
// twice would reach only its first line.
constexpr Method kMethods[] = {
    method<&UnitBase::initialize>(kInitialize),
    method<&UnitBase::cleanup>(kUninitialize),
    method<&UnitBase::getPropertyInfo>(kGetPropertyInfo),
    method<&UnitBase::getProperty>(kGetProperty),
    method<&UnitBase::setProperty>(kSetProperty),
    method<&UnitBase::getParameter>(kGetParameter),
    method<&UnitBase::setParameter>(kSetParameter),
    method<&UnitBase::reset>(kReset),
    method<&UnitBase::render>(kRender),
    method<&UnitBase::scheduleParameters>(kScheduleParameters),
    method<&UnitBase::midiEvent>(kMidiEvent),
    method<&UnitBase::sysEx>(kSysEx),
    method<&UnitBase::startNote>(kStartNote),
    method<&UnitBase::stopNote>(kStopNote),
};

const Method* findMethod(int16_t selector) {
  const auto found = std::ranges::find(kMethods, selector, &Method::selector);
  return found == std::end(kMethods) ? nullptr : found;
}

void* lookup(int16_t selector) {
  const Method* found = findMethod(selector);
  return found ? found->function() : nullptr;
}

Status open(Interface* self, void*) {
  auto& opening = *static_cast<OpenComponent*>(self);
  return guarded([&] {
    // A second open() keeps the unit that is there.
    if (!opening.unit) opening.unit = opening.component.make();
    return kOk;
  });
}

Status close(Interface* self) {
  delete static_cast<OpenComponent*>(self);
  return kOk;
}

Status openByEntry(const Component& component, const EntryCall& call) {
  // The second slot holds the address where the host wants its Interface*.
  auto** result = call.size >= 2 * sizeof(uint64_t) ? reinterpret_cast<Interface**>(call.args[1]) : nullptr;
  if (!result) return kBadArgument;
  *result = factory(component);
  if (!*result) return kOutOfMemory;
  const Status failure = open(*result, reinterpret_cast<void*>(call.args[0]));
  // Clears the host's pointer as well, so that it isn't left with a deleted object.
  if (failure) close(std::exchange(*result, nullptr));
  return failure;
}

}  // namespace

// Null when memory is short. Otherwise the object is the caller's until close().
Interface* factory(const Component& component) {
  return new (std::nothrow) OpenComponent{{open, close, lookup}, component};
}

Status entry(const Component& component, const EntryCall* call, Interface* unit) {
  if (!call) return kBadArgument;
  switch (call->selector) {
    case kOpen:
      return openByEntry(component, *call);
    case kClose:
      return close(unit);
    case kVersion:
      return component.version;
    case kCanDo: {
      const auto asked = int16_t(call->args[0]);
      // Answers 1 or 0. The range is -4 to -1, the selectors that entry() handles without the
      // table.
      return (asked >= kVersion && asked <= kOpen) || findMethod(asked);
    }
    default: {
      const Method* found = findMethod(call->selector);
      return found ? found->callWithSlots(unit, *call) : kUnimplemented;
    }
  }
}

}  // namespace au
