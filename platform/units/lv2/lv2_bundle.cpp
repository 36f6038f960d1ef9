/*
 * Derives a plug-in's identity and buses from its URI and port counts, and turns plug-ins, presets
 * and bundles into property lists and back. The lists go to and from the probe and into the
 * catalogue's cache, so a key written by propertiesOf() must be the one that its reader looks up.
 */
#include "platform/units/lv2/lv2_bundle.h"

#include <algorithm>

namespace platform {

// FNV-1a, folded to 40 bits, as eight letters and digits. Makers' codes that mean something have capitals.
UnitId lv2UnitId(uint32_t kind, std::string_view uri) {
  uint64_t hash = 14695981039346656037u;
  for (const char c : uri) hash = (hash ^ uint8_t(c)) * 1099511628211u;
  // The loop below reads only bits 39 to 0, in eight steps of five bits, so the top 24 bits are
  // first mixed into the lowest ones. Five bits give an index from 0 to 31, which the 32
  // characters cover exactly.
  hash ^= hash >> 40;
  uint64_t code = 0;
  for (int shift = 35; shift >= 0; shift -= 5)
    code = code << 8 | uint8_t("abcdefghijklmnopqrstuvwxyz234567"[hash >> shift & 31]);
  return {kind, uint32_t(code >> 32), uint32_t(code)};
}

std::vector<unsigned> lv2Buses(unsigned audioPorts) {
  // Five ports give {2, 2, 1}; none give an empty list.
  std::vector<unsigned> buses(audioPorts / 2, 2);
  if (audioPorts % 2) buses.push_back(1);
  return buses;
}

UnitId Lv2Plugin::id() const { return lv2UnitId(kind, uri); }

UnitBuses Lv2Plugin::buses() const {
  UnitBuses all{(audioInputs + 1) / 2, (audioOutputs + 1) / 2, false, false, {}};
  const bool several = all.inputs > 1 || all.outputs > 1;
  // With more than one bus on either side, a side that has ports counts as stereo: 1 input and 4
  // outputs give {2, 2}. With one bus at most on each, the ports count as they are: 1 and 2 give
  // {1, 2}.
  const auto channels = [several](unsigned ports) { return int16_t(several && ports ? 2 : ports); };
  all.canSetOutputs = several && !audioInputs;  // all of an instrument's outputs, or one
  all.channels = {{{channels(audioInputs), channels(audioOutputs)}}};
  return all;
}

namespace {
PropertyList propertiesOf(const Lv2Preset& preset) {
  return {{"uri", preset.uri}, {"label", preset.label}, {"appliesTo", preset.appliesTo}, {"bundle", preset.bundle}};
}

std::string lv2Text(const PropertyList& list, const char* key) { return textOf(list, key).value_or(""); }

Lv2Preset lv2PresetFrom(const PropertyList& list) {
  return {lv2Text(list, "uri"), lv2Text(list, "label"), lv2Text(list, "appliesTo"), lv2Text(list, "bundle")};
}

template <class Item>
PropertyArray lv2ArrayOf(const std::vector<Item>& items) {
  PropertyArray array;
  for (const Item& item : items) array.emplace_back(propertiesOf(item));
  return array;
}

template <class Item>
std::vector<Item> lv2ItemsFrom(const PropertyList& list, const char* key, Item (*read)(const PropertyList&)) {
  std::vector<Item> items;
  // A missing key, or one that holds no array, gives no items; elements that aren't lists are
  // skipped.
  const auto found = list.find(key);
  if (const auto* array = found == list.end() ? nullptr : std::get_if<PropertyArray>(&found->second))
    for (const Property& item : *array)
      if (const auto* properties = std::get_if<PropertyList>(&item)) items.push_back(read(*properties));
  return items;
}
}  // namespace

PropertyList propertiesOf(const Lv2Plugin& plugin) {
  return {{"uri", plugin.uri},
          {"name", plugin.name},
          {"bundle", plugin.bundle},
          {"kind", int64_t(plugin.kind)},
          {"audioInputs", int64_t(plugin.audioInputs)},
          {"audioOutputs", int64_t(plugin.audioOutputs)},
          {"presets", lv2ArrayOf(plugin.presets)}};
}

PropertyList propertiesOf(const Lv2Bundle& bundle) {
  return {{"plugins", lv2ArrayOf(bundle.plugins)}, {"presets", lv2ArrayOf(bundle.presets)}};
}

Lv2Plugin lv2PluginFrom(const PropertyList& list) {
  // Counts are clamped before they become unsigned, where a negative one would turn huge: -3 reads
  // as 0, and 5000 as 1024.
  constexpr int64_t kMostPorts = 1024;
  const auto ports = [&](const char* key) {
    return unsigned(std::clamp<int64_t>(integerOf(list, key).value_or(0), 0, kMostPorts));
  };
  return {lv2Text(list, "uri"),
          lv2Text(list, "name"),
          lv2Text(list, "bundle"),
          uint32_t(integerOf(list, "kind").value_or(0)),
          ports("audioInputs"),
          ports("audioOutputs"),
          lv2ItemsFrom(list, "presets", lv2PresetFrom)};
}

Lv2Bundle lv2BundleFrom(const PropertyList& list) {
  return {lv2ItemsFrom(list, "plugins", lv2PluginFrom), lv2ItemsFrom(list, "presets", lv2PresetFrom)};
}

}  // namespace platform
