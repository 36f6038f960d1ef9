#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "model/runtime/base/memory_manager.h"
#include "model/runtime/primitive/param_value.h"

namespace quarlo_model {

// What one of the musician's steps has overwritten in a preset: the parameters that it wrote to, with their values from
// before. A single value counts as a list of one.
struct UndoRecord {
  using ParamValue = quarlo_primitive::ParamValue;
  static constexpr size_t kMostSteps = 200;  // that undo goes back

  struct Param {
    uint32_t paramId, first, count;  // its values
    uint32_t countAfter;             // that the step has left
  };
  // Half the size of a value that can be an object: a shift of 128 chords overwrites four thousand.
  struct Number {
    int32_t bits;
    int16_t tag;
    bool changed;
    ParamValue value() const {
      ParamValue value(bits);
      value.tag = ParamValue::Tag(tag);
      return value;
    }
  };

  std::span<Number> numbersOf(const Param& param) { return std::span(numbers).subspan(param.first, param.count); }
  std::span<const Number> numbersOf(const Param& param) const {
    return std::span(numbers).subspan(param.first, param.count);
  }
  // Before a write to the items from `from` up to `to`.
  void keep(uint32_t paramId, std::span<const ParamValue> values, size_t from, size_t to) {
    auto param = std::ranges::find(params, paramId, &Param::paramId);
    if (param == params.end()) {
      const auto count = uint32_t(values.size());
      param = params.insert(param, {paramId, uint32_t(numbers.size()), count, count});
      for (const ParamValue& value : values) numbers.push_back({value.intValue, value.tag, false});
    }
    for (size_t i = from; i < std::min<size_t>(to, param->count); ++i) numbers[param->first + i].changed = true;
  }

  std::vector<Param, quarlo_base::PoolAllocator<Param>> params;
  std::vector<Number, quarlo_base::PoolAllocator<Number>> numbers;  // of all parameters, one after the other
};

}  // namespace quarlo_model
