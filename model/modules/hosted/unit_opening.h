#pragma once
#include "platform/units/unit.h"

namespace quarlo_module {

// Gives a unit its setting, or opens a new one with it, but only when a trial has shown that this does no harm.
// Never on the render thread.
class UnitOpening {
 public:
  UnitOpening(platform::HostedUnits& units, platform::UnitId id, const platform::UnitTerms& terms,
              platform::UnitSetting setting)
      : units_(units),
        id_(id),
        terms_(terms),
        setting_(std::move(setting)),
        trial_(units.tryOut(id, terms, setting_)) {}

  bool isReady() {  // for the next two; never waits
    if (verdict_ == platform::UnitTrial::kPending) verdict_ = trial_ ? trial_->poll() : platform::UnitTrial::kPassed;
    return verdict_ != platform::UnitTrial::kPending;
  }
  bool applyTo(platform::Unit& unit) const {
    if (verdict_ != platform::UnitTrial::kPassed) return false;
    return platform::applySetting(unit, setting_);
  }
  std::shared_ptr<platform::Unit> open() const {  // null: it failed
    auto unit = verdict_ == platform::UnitTrial::kPassed ? units_.open(id_, terms_) : nullptr;
    return unit && applyTo(*unit) ? unit : nullptr;
  }

 private:
  platform::HostedUnits& units_;
  const platform::UnitId id_;
  const platform::UnitTerms terms_;
  const platform::UnitSetting setting_;
  const std::unique_ptr<platform::UnitTrial> trial_;
  platform::UnitTrial::Verdict verdict_ = platform::UnitTrial::kPending;
};

}  // namespace quarlo_module
