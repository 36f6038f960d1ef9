#pragma once
#include <functional>

#include "platform/units/lv2/lv2_bundle.h"

// What the probe is asked about LV2 plug-ins, and how it answers.
namespace platform {

// A report for each, in their order: its Lv2Bundle.
PropertyList lv2ListingRequest(const std::vector<std::string>& bundles);
// One empty report, if the plug-in has opened, taken the setting, run and saved.
PropertyList lv2TrialRequest(const Lv2Plugin&, const UnitId&, const UnitTerms&, const UnitSetting&);

void answerLv2Request(const PropertyList& request, const std::function<void(const PropertyList&)>& report);

}  // namespace platform
