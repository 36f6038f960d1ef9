#pragma once
#include <string>
#include <vector>

#include "platform/hosted_units.h"
#include "platform/property_list.h"

// What is known of LV2 plug-ins without loading them. The probe finds it out, and the catalogue keeps it.
namespace platform {

struct Lv2Preset {
  std::string uri, label, appliesTo, bundle;
};

struct Lv2Plugin {
  std::string uri, name, bundle;  // "Author: Name"; the bundle's folder
  uint32_t kind = kEffectUnit;
  unsigned audioInputs = 0, audioOutputs = 0;  // ports
  std::vector<Lv2Preset> presets = {};         // by label; in a bundle's own list there are none

  UnitId id() const;
  UnitBuses buses() const;
};

struct Lv2Bundle {
  std::vector<Lv2Plugin> plugins;  // those that we can play
  std::vector<Lv2Preset> presets;  // for any plug-in
};

// Projects store it, so the rule is fixed for ever.
UnitId lv2UnitId(uint32_t kind, std::string_view uri);
std::vector<unsigned> lv2Buses(unsigned audioPorts);  // their channels: pairs, and the last may be mono

// What a list lacks is empty.
PropertyList propertiesOf(const Lv2Plugin&);
PropertyList propertiesOf(const Lv2Bundle&);
Lv2Plugin lv2PluginFrom(const PropertyList&);
Lv2Bundle lv2BundleFrom(const PropertyList&);

}  // namespace platform
