// The units of all formats, as one list. This folder compiles by itself, so that a library that hosts no units links
// none of the formats' libraries.
#include <algorithm>

#include "platform/units/lv2/lv2_catalogue.h"
#include "platform/units/machine/fluid_bank_synth.h"

namespace platform {

namespace {
// Passes each question on to the format that knows the unit's id, and answers with nothing if none
// does.
class MachineUnits final : public HostedUnits {
 public:
  MachineUnits() {
    // The order counts: it is that of the list of units, and formatOf asks the formats in the same
    // order.
    formats_.push_back(FluidBankSynth::newFormat());
    formats_.push_back(std::make_unique<Lv2Catalogue>());
  }

  std::vector<UnitDesc> installedUnits(UnitKind kind) override {
    std::vector<UnitDesc> all;
    for (const auto& format : formats_) std::ranges::move(format->installedUnits(kind), std::back_inserter(all));
    return all;
  }
  std::optional<UnitBuses> busesOf(const UnitId& id) override {
    HostedUnits* format = formatOf(id);
    return format ? format->busesOf(id) : std::nullopt;
  }
  std::unique_ptr<UnitTrial> tryOut(const UnitId& id, const UnitTerms& terms, const UnitSetting& setting) override {
    HostedUnits* format = formatOf(id);
    return format ? format->tryOut(id, terms, setting) : nullptr;
  }
  std::shared_ptr<Unit> open(const UnitId& id, const UnitTerms& terms) override {
    HostedUnits* format = formatOf(id);
    return format ? format->open(id, terms) : nullptr;
  }

 private:
  // A format owns an id if it can name its buses, and the first that can is taken. This relies on
  // each format giving nothing for ids of the others. The pointer is null for an unknown id, and
  // otherwise belongs to formats_, which is filled once and stays.
  HostedUnits* formatOf(const UnitId& id) const {
    const auto found = std::ranges::find_if(formats_, [&](const auto& format) { return bool(format->busesOf(id)); });
    return found == formats_.end() ? nullptr : found->get();
  }

  std::vector<std::unique_ptr<HostedUnits>> formats_;
};
}  // namespace

std::unique_ptr<HostedUnits> HostedUnits::ofThisMachine() { return std::make_unique<MachineUnits>(); }

}  // namespace platform
