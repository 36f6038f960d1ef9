#pragma once
#include <memory>

#include "model/runtime/base/type_code.h"
#include "platform/hosted_units.h"

// A machine with these units installed; none can be played.
class FakeUnits final : public platform::HostedUnits {
 public:
  struct Unit {
    platform::UnitDesc desc;
    platform::UnitBuses buses;
  };
  explicit FakeUnits(std::vector<Unit> units) : units_(std::move(units)) {}
  static Unit unit(platform::UnitKind kind, const char (&subtype)[5], const char (&maker)[5], std::string name,
                   platform::UnitBuses buses = {1, 1, false, false, {}}, uint64_t version = 1) {
    return {{{kind, quarlo_base::typeCode(subtype), quarlo_base::typeCode(maker)}, std::move(name), version}, buses};
  }

  std::vector<platform::UnitDesc> installedUnits(platform::UnitKind kind) override {
    std::vector<platform::UnitDesc> found;
    for (const Unit& unit : units_)
      if (unit.desc.id.kind == kind) found.push_back(unit.desc);
    return found;
  }
  std::optional<platform::UnitBuses> busesOf(const platform::UnitId& id) override {
    for (const Unit& unit : units_)
      if (unit.desc.id == id) return unit.buses;
    return {};
  }

 private:
  std::vector<Unit> units_;
};
