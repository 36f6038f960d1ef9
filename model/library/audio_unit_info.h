#pragma once
#include <memory>

#include "model/rack/device/audio_unit_meta.h"
#include "model/runtime/base/hash_map.h"
#include "platform/hosted_units.h"

namespace quarlo_model {

using quarlo_base::ArrayList;
using quarlo_base::HashMap;

// The hosted units that are installed, and what was learned about them at earlier starts: the layouts of buses that the
// user chose for each. Lives in the dispatcher's domain.
class AudioUnitInfo {
 public:
  explicit AudioUnitInfo(std::unique_ptr<platform::HostedUnits> units) : units_(std::move(units)) {}

  void readAudioUnitInfo(MemoryManager*, bool keepNewCache);  // a new cache is written at once
  void clear() { effects_ = instruments_ = nullptr, cache_ = nullptr; }

  platform::HostedUnits* getUnits() const { return units_.get(); }  // null: this machine hosts none

  // Of AudioUnitMeta, by maker, then by name. Null: the units were not read.
  const ArrayList* getEffects() const { return effects_; }
  const ArrayList* getInstruments() const { return instruments_; }

  // What was learned about a unit; null: nothing yet.
  const AudioUnitMeta* getCachedMeta(const AudioUnitMeta& unit) const;
  void cacheIoConfigList(const AudioUnitMeta& unit, ArrayList* chosen);
  ArrayList* buildIoConfigList(MemoryManager*, const AudioUnitMeta& unit) const;  // all that it offers

  // "Maker: Unit" as its parts; both are the whole name where there is no maker in it.
  static std::pair<std::string_view, std::string_view> splitName(std::string_view name);

 private:
  ArrayList* readAUComponents(MemoryManager*, std::initializer_list<platform::UnitKind>) const;
  void writeAuInfoCache() const;

  std::unique_ptr<platform::HostedUnits> units_;  // null: this machine hosts none
  Ref<ArrayList> effects_, instruments_;
  Ref<HashMap> cache_;  // by reference string
};

}  // namespace quarlo_model
