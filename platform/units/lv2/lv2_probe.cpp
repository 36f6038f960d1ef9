/*
 * Holds both ends of the talk between the catalogue and its probe process: two functions write the
 * requests, and answerLv2Request() carries them out. A listing gives one report per bundle in the
 * order asked, which is how the catalogue matches them. A trial opens the plug-in, applies its
 * setting, plays a note for one block and asks for the state.
 */
#include "platform/units/lv2/lv2_probe.h"

#include "platform/midi_bytes.h"
#include "platform/units/lv2/lv2_unit.h"
#include "platform/units/lv2/lv2_world.h"

namespace platform {

PropertyList lv2ListingRequest(const std::vector<std::string>& bundles) {
  return {{"list", PropertyArray(bundles.begin(), bundles.end())}};
}

PropertyList lv2TrialRequest(const Lv2Plugin& plugin, const UnitId& id, const UnitTerms& terms,
                             const UnitSetting& setting) {
  return {{"try", propertiesOf(plugin)},
          {"kind", int64_t(id.kind)},
          {"rate", terms.rate},
          {"longestBlock", int64_t(terms.longestBlock)},
          {"state", PropertyData(setting.state.begin(), setting.state.end())},
          {"factoryPreset", int64_t(setting.factoryPreset)}};
}

namespace {
// The unit stays open: the process ends without closing it, as threads of its own may still be at work in it.
bool passesLv2Trial(const PropertyList& request) {
  // Keys and types must match what lv2TrialRequest() writes, as at() and std::get throw otherwise.
  const Lv2Plugin plugin = lv2PluginFrom(std::get<PropertyList>(request.at("try")));
  const UnitId id = lv2UnitId(uint32_t(std::get<int64_t>(request.at("kind"))), plugin.uri);
  const auto& state = std::get<PropertyData>(request.at("state"));
  const UnitSetting setting{{state.begin(), state.end()}, int(std::get<int64_t>(request.at("factoryPreset")))};

  const UnitTerms terms{std::get<double>(request.at("rate")), unsigned(std::get<int64_t>(request.at("longestBlock")))};

  static std::shared_ptr<Unit> unit;
  unit = openLv2Unit(plugin, id, terms);
  if (!unit || !applySetting(*unit, setting)) return false;
  constexpr UnitMidi kTrialNote{0, midi::kNoteOn, midi::kMiddleC, 100};
  unit->sendMidi(kTrialNote);
  // The block has the greatest length that the terms allow.
  unit->process({}, {}, terms.longestBlock, {});
  unit->state("");  // as saving will
  return true;
}
}  // namespace

void answerLv2Request(const PropertyList& request, const std::function<void(const PropertyList&)>& report) {
  // A passed trial sends an empty report; its arrival is the whole message. After a failed one
  // nothing is sent, and Lv2Trial takes the end of the process without a report as failure.
  if (request.contains("try")) return passesLv2Trial(request) ? report({}) : void();
  for (const Property& bundle : std::get<PropertyArray>(request.at("list")))
    report(propertiesOf(Lv2World::list(std::get<std::string>(bundle))));
}

}  // namespace platform
