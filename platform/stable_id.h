#pragma once
#include <cstdint>
#include <initializer_list>
#include <string_view>

namespace platform {

// A number for a device that is the same in every run and after every plugging: from its name, and its place among
// those of the same name. Never negative; another `round` gives another, for where the first is taken.
constexpr int32_t stableId(std::string_view name, unsigned place, uint32_t round = 0) {
  uint32_t hash = 2166136261u;
  const auto mix = [&](uint8_t byte) { hash = (hash ^ byte) * 16777619u; };
  for (char c : name) mix(uint8_t(c));
  for (uint32_t number : {uint32_t{place}, round}) mix(uint8_t(number)), mix(uint8_t(number >> 8));
  return int32_t(hash & 0x7fffffff);
}

}  // namespace platform
