#pragma once
#include <algorithm>
#include <vector>

#include "model/runtime/base/class.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

struct ParamChange {
  uint32_t paramId;
  int32_t index;  // -1: the whole list
  ParamValue value;
  int64_t refNum;  // of the command that made it, for its sender
};

// What changed since the last notice: the latest value of each parameter item, however often it changed, in the order
// of the first change. It can't grow past the number of items, even if nobody ever listens.
class ParamChangeLog {
 public:
  void add(uint32_t paramId, int32_t index, ParamValue value, int64_t refNum) {
    if (places_.size() <= 2 * changes_.size()) makeRoom();
    uint32_t& place = placeOf(paramId, index);
    if (!place) {
      changes_.emplace_back();
      place = uint32_t(changes_.size());
    }
    changes_[place - 1] = {paramId, index, value, refNum};
  }
  bool isEmpty() const { return changes_.empty(); }
  size_t size() const { return changes_.size(); }
  auto begin() const { return changes_.begin(); }
  auto end() const { return changes_.end(); }
  void clear() {
    changes_.clear();
    std::ranges::fill(places_, 0);
  }

 private:
  uint32_t& placeOf(uint32_t paramId, int32_t index) {
    constexpr uint64_t kSpread = 0x9e3779b97f4a7c15;  // 2 to the 64th by the golden ratio
    for (size_t at = ((uint64_t(paramId) << 32 | uint32_t(index)) * kSpread) >> 32;; ++at) {
      uint32_t& place = places_[at & (places_.size() - 1)];
      if (!place || (changes_[place - 1].paramId == paramId && changes_[place - 1].index == index)) return place;
    }
  }
  void makeRoom() {
    constexpr size_t kFirstPlaces = 64;
    places_.assign(std::max(kFirstPlaces, 2 * places_.size()), 0);
    for (uint32_t i = 0; i < changes_.size(); ++i) placeOf(changes_[i].paramId, changes_[i].index) = i + 1;
  }

  std::vector<ParamChange, PoolAllocator<ParamChange>> changes_;
  // Where each stands, from 1: a table with free places, 0, behind those that are taken. An edit of a whole pattern
  // makes thousands, which would cost the engine a block each in a map.
  std::vector<uint32_t, PoolAllocator<uint32_t>> places_;
};

}  // namespace quarlo_model
