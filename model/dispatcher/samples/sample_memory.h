/*
 * Keeps one figure for each module and publishes what is left of a fixed total as an atomic, so
 * that readers need not touch the map.
 */
#pragma once
#include <atomic>
#include <map>

#include "model/runtime/primitive/entity_id.h"

namespace quarlo_model {

// How much memory the modules' samples take, in megabytes.
class SampleMemory {
 public:
  static constexpr float kTotalSampleMemMB = 2048;

  void set(quarlo_primitive::entityId module, float megabytes) {
    byModule_[key(module)] = megabytes;
    count();
  }
  void remove(quarlo_primitive::entityId module) {
    byModule_.erase(key(module));
    count();
  }
  float getAvailableSampleMemMB() const { return available_.load(std::memory_order_relaxed); }  // any thread

 private:
  void count() {
    // Summed afresh each time, so rounding errors do not pile up.
    float available = kTotalSampleMemMB;
    for (const auto& [module, megabytes] : byModule_) available -= megabytes;
    available_.store(available, std::memory_order_relaxed);
  }
  static uint64_t key(quarlo_primitive::entityId id) {
    // Scope 1, type 2 and id 3 give 0x100020003.
    return uint64_t(id.scope) << 32 | uint64_t(id.type) << 16 | id.id;
  }
  std::map<uint64_t, float> byModule_;
  std::atomic<float> available_{kTotalSampleMemMB};
};

}  // namespace quarlo_model
