#pragma once
#include <cstdint>
#include <iterator>
#include <random>
#include <string_view>

// Chance that can be had again.
class Dice {
 public:
  explicit Dice(size_t seed) : random_(std::minstd_rand::result_type(seed)) {}
  // For what is done with an input: another one is played otherwise, the same one always alike.
  Dice(const uint8_t* data, size_t size)
      : Dice(std::hash<std::string_view>()({reinterpret_cast<const char*>(data), size})) {}

  size_t below(size_t limit) { return limit ? random_() % limit : 0; }
  bool oneIn(size_t count) { return below(count) == 0; }
  template <class List>
  const auto& oneOf(const List& list) {
    return std::data(list)[below(std::size(list))];
  }

 private:
  std::minstd_rand random_;
};
