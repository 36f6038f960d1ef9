#pragma once
#include <atomic>
#include <chrono>
#include <map>
#include <mutex>

#include "platform/units/lv2/lv2_bundle.h"

namespace platform {

// The LV2 plug-ins of this machine, as hosted units. The probe reads each bundle once; what it has found, or that it
// has failed, is kept in a file until the bundle changes. So listing loads nothing into this process.
class Lv2Catalogue final : public HostedUnits {
 public:
  struct Setup {
    std::vector<std::string> folders;  // of bundles; of two plug-ins with one name the first counts
    std::string cacheFile, probe;
    std::chrono::milliseconds longestListing{5000}, longestTrial{10000};  // of one bundle, of one plug-in
    static Setup ofThisMachine();
  };
  explicit Lv2Catalogue(Setup setup = Setup::ofThisMachine()) : setup_(std::move(setup)) {}

  std::vector<UnitDesc> installedUnits(UnitKind) override;
  std::optional<UnitBuses> busesOf(const UnitId&) override;
  std::unique_ptr<UnitTrial> tryOut(const UnitId&, const UnitTerms&, const UnitSetting&) override;
  std::shared_ptr<Unit> open(const UnitId&, const UnitTerms&) override;

 private:
  struct Entry {
    Lv2Plugin plugin;
    uint64_t version;
  };
  using Entries = std::map<std::pair<uint32_t, uint32_t>, Entry>;  // by subtype and maker: a kind may change
  const Entries& entries();
  const Lv2Plugin* find(const UnitId&);
  void read();
  void probe(std::vector<std::string> bundles, PropertyList& results) const;

  const Setup setup_;
  std::once_flag wasRead_;
  Entries entries_;
  std::shared_ptr<std::atomic<int>> trialsRunning_ = std::make_shared<std::atomic<int>>(0);
};

}  // namespace platform
