#pragma once
#include <unordered_map>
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
    const auto [place, isNew] =
        places_.try_emplace(uint64_t(paramId) << 32 | uint32_t(index), uint32_t(changes_.size()));
    if (isNew) {
      changes_.push_back({paramId, index, value, refNum});
    } else {
      changes_[place->second] = {paramId, index, value, refNum};
    }
  }
  bool isEmpty() const { return changes_.empty(); }
  size_t size() const { return changes_.size(); }
  auto begin() const { return changes_.begin(); }
  auto end() const { return changes_.end(); }
  void clear() {
    changes_.clear();
    places_.clear();
  }

 private:
  std::vector<ParamChange, PoolAllocator<ParamChange>> changes_;
  std::unordered_map<uint64_t, uint32_t, std::hash<uint64_t>, std::equal_to<uint64_t>,
                     PoolAllocator<std::pair<const uint64_t, uint32_t>>>
      places_;
};

}  // namespace quarlo_model
