/*
 * Keeps the last reported sample size of each module and works out what remains of a fixed total.
 */
#pragma once
#include <map>

#include "model/runtime/primitive/entity_id.h"

namespace quarlo_model {

// How much memory the modules' samples take, in megabytes.
class SampleMemory {
 public:
  static constexpr float kTotalSampleMemMB = 2048;

  void set(quarlo_primitive::entityId module, float megabytes) { byModule_[key(module)] = megabytes; }
  void remove(quarlo_primitive::entityId module) { byModule_.erase(key(module)); }
  // The result goes below zero when modules take more than the total: 1500 and 700 leave -152.
  float getAvailableSampleMemMB() const {
    float available = kTotalSampleMemMB;
    for (const auto& [module, megabytes] : byModule_) available -= megabytes;
    return available;
  }

 private:
  // Scope 1, type 2 and id 3 give 0x100020003.
  static uint64_t key(quarlo_primitive::entityId id) {
    return uint64_t(id.scope) << 32 | uint64_t(id.type) << 16 | id.id;
  }
  std::map<uint64_t, float> byModule_;
};

}  // namespace quarlo_model
