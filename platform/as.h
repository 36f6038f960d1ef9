#pragma once
#include <cassert>
#include <type_traits>

// An object as the more special class that the caller knows it to be. Builds with assertions check that; releases take
// the caller's word. Where it may be of another class, ask with dynamic_cast.
template <class T, class Known>
requires std::is_polymorphic_v<Known> T* as(Known* object) {
  assert(!object || dynamic_cast<T*>(object));
  return static_cast<T*>(object);
}

template <class T, class Known>
requires std::is_polymorphic_v<Known> T& as(Known& object) { return *as<T>(&object); }
