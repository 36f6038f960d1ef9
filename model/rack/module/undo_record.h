#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

#include "model/runtime/base/memory_manager.h"
#include "model/runtime/primitive/param_value.h"

namespace quarlo_model {

// What one of the musician's steps has changed in a preset: the parameters that it wrote to, as they were before it and
// after it. A single value counts as a list of one.
struct UndoRecord {
  static constexpr size_t kMostSteps = 200;  // that undo goes back

  using Values = std::vector<quarlo_primitive::ParamValue, quarlo_base::PoolAllocator<quarlo_primitive::ParamValue>>;
  struct Param {
    uint32_t paramId;
    Values before, after;
  };
  std::vector<Param, quarlo_base::PoolAllocator<Param>> params;
};

}  // namespace quarlo_model
