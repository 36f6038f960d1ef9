/*
 * Reads LV2 bundles with lilv and turns their descriptions into the program's own types. list()
 * makes a world for one folder, and describes its plug-ins and presets without loading their code.
 * For a unit, the caller loads the bundle first and then asks for the plug-in, its ports,
 * parameters, editor and states. Both ways go through portsOf(), which decides whether a plug-in
 * can be used at all. Nodes for URIs are made once and kept in nodes_.
 */
#include "platform/units/lv2/lv2_world.h"

#include <lv2/atom/atom.h>
#include <lv2/buf-size/buf-size.h>
#include <lv2/midi/midi.h>
#include <lv2/options/options.h>
#include <lv2/port-groups/port-groups.h>
#include <lv2/port-props/port-props.h>
#include <lv2/presets/presets.h>
#include <lv2/resize-port/resize-port.h>
#include <lv2/state/state.h>
#include <lv2/time/time.h>
#include <lv2/ui/ui.h>
#include <lv2/units/units.h>
#include <lv2/worker/worker.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace platform {

namespace {
using OwnedLilvNodes = std::unique_ptr<LilvNodes, LilvFree<lilv_nodes_free>>;

constexpr const char *kRdfType = LILV_NS_RDF "type", *kRdfsLabel = LILV_NS_RDFS "label";

// What every unit is given, and what only describes the plug-in.
constexpr std::string_view kLv2FeaturesWeHave[] = {
    LV2_URID__map,          LV2_URID__unmap,  LV2_OPTIONS__options,        LV2_BUF_SIZE__boundedBlockLength,
    LV2_WORKER__schedule,   LV2_CORE__isLive, LV2_STATE__loadDefaultState, LV2_CORE__hardRTCapable,
    LV2_CORE__inPlaceBroken};

constexpr std::pair<std::string_view, const char*> kLv2UnitSymbols[] = {{LV2_UNITS__db, "dB"},
                                                                        {LV2_UNITS__hz, "Hz"},
                                                                        {LV2_UNITS__khz, "kHz"},
                                                                        {LV2_UNITS__ms, "ms"},
                                                                        {LV2_UNITS__s, "s"},
                                                                        {LV2_UNITS__pc, "%"},
                                                                        {LV2_UNITS__cent, "ct"},
                                                                        {LV2_UNITS__semitone12TET, "semi"},
                                                                        {LV2_UNITS__oct, "oct"},
                                                                        {LV2_UNITS__bpm, "BPM"},
                                                                        {LV2_UNITS__frame, "frames"},
                                                                        {LV2_UNITS__beat, "beats"},
                                                                        {LV2_UNITS__cm, "cm"},
                                                                        {LV2_UNITS__m, "m"},
                                                                        {LV2_UNITS__degree, "\xC2\xB0"}};

// On one line.
std::string lilvText(const LilvNode* node) {
  std::string text = node ? lilv_node_as_string(node) : "";
  // A line break or tab becomes a space. The cast matters where char is signed: a byte of a UTF-8
  // letter, such as 0xC3, would be negative there and be replaced too.
  std::ranges::replace_if(
      text, [](char c) { return uint8_t(c) < ' '; }, ' ');
  return text;
}
// For nodes that the caller must free; lilvText() only borrows.
std::string takeLilvText(LilvNode* node) { return lilvText(OwnedLilvNode(node).get()); }

// True and false count as 1 and 0. A missing node, a text or an infinite number gives nothing, so
// that callers can put their own default.
std::optional<float> lilvNumber(const LilvNode* node) {
  if (node && lilv_node_is_bool(node)) return float(lilv_node_as_bool(node));
  const float value = node ? lilv_node_as_float(node) : NAN;  // also for what is no number
  return std::isfinite(value) ? std::optional(value) : std::nullopt;
}

// A point whose value is no number is left out. Lilv gives the points in no useful order, so they
// are sorted by value.
std::vector<UnitParam::Label> scalePointsOf(const LilvPlugin* plugin, const LilvPort* port) {
  std::vector<UnitParam::Label> labels;
  LilvScalePoints* points = lilv_port_get_scale_points(plugin, port);
  LILV_FOREACH(scale_points, i, points) {
    const LilvScalePoint* point = lilv_scale_points_get(points, i);
    if (const auto value = lilvNumber(lilv_scale_point_get_value(point)))
      labels.push_back({*value, lilvText(lilv_scale_point_get_label(point))});
  }
  lilv_scale_points_free(points);
  std::ranges::sort(labels, {}, &UnitParam::Label::value);
  return labels;
}
}  // namespace

Lv2World::Lv2World() : world_(lilv_world_new()) {
  const OwnedLilvNode no(lilv_new_bool(get(), false));
  lilv_world_set_option(get(), LILV_OPTION_DYN_MANIFEST, no.get());  // such a manifest is code
}

// Null if `uri` is no valid URI. The world keeps the node, so callers mustn't free it.
const LilvNode* Lv2World::node(const std::string& uri) {
  OwnedLilvNode& known = nodes_[uri];
  if (!known) known.reset(lilv_new_uri(get(), uri.c_str()));
  return known.get();
}

// The first value of `predicate`, or "" if there is none. A literal can't be the subject of a
// statement, so it has no text of its own here.
std::string Lv2World::textOf(const LilvNode* subject, const char* predicate) {
  if (!subject || lilv_node_is_literal(subject)) return "";
  return takeLilvText(lilv_world_get(get(), subject, node(predicate), nullptr));
}

void Lv2World::loadBundle(const std::string& folder) {
  // Once for each folder, so that callers needn't know what is loaded already.
  if (!bundles_.insert(folder).second) return;
  // Lilv takes a bundle's URI only with a slash at its end, as the names of its files are resolved
  // against it.
  const OwnedLilvNode uri(lilv_new_file_uri(get(), nullptr, (folder + "/").c_str()));
  lilv_world_load_bundle(get(), uri.get());
}

const LilvPlugin* Lv2World::plugin(const std::string& uri) {
  return node(uri) ? lilv_plugins_get_by_uri(lilv_world_get_all_plugins(get()), node(uri)) : nullptr;
}

// The first editor that is made for X11 and whose binary has a path on this machine; editors of
// other kinds are passed over.
std::optional<Lv2Editor> Lv2World::editorOf(const LilvPlugin* plugin) {
  const auto pathOf = [](const LilvNode* uri) -> std::string {
    const std::unique_ptr<char, LilvFree<lilv_free>> path(uri ? lilv_node_get_path(uri, nullptr) : nullptr);
    return path ? path.get() : "";
  };
  const std::unique_ptr<LilvUIs, LilvFree<lilv_uis_free>> editors(lilv_plugin_get_uis(plugin));
  LILV_FOREACH(uis, i, editors.get()) {
    const LilvUI* editor = lilv_uis_get(editors.get(), i);
    const std::string binary = pathOf(lilv_ui_get_binary_uri(editor));
    if (!binary.empty() && lilv_ui_is_a(editor, node(LV2_UI__X11UI)))
      return Lv2Editor{lilvText(lilv_ui_get_uri(editor)), pathOf(lilv_ui_get_bundle_uri(editor)), binary};
  }
  return {};
}

// Only looks whether the description has a state, without building it, so that instantiate() can
// skip the restore.
bool Lv2World::hasDefaultState(const LilvPlugin* plugin) {
  return lilv_world_ask(get(), lilv_plugin_get_uri(plugin), node(LV2_STATE__state), nullptr);
}

// True if the plug-in lists the nominal or the longest block length among the options that it
// supports.
bool Lv2World::readsBlockLength(const LilvPlugin* plugin) {
  return std::ranges::any_of(std::array{LV2_BUF_SIZE__nominalBlockLength, LV2_BUF_SIZE__maxBlockLength}, [&](auto key) {
    return lilv_world_ask(get(), lilv_plugin_get_uri(plugin), node(LV2_OPTIONS__supportedOption), node(key));
  });
}

OwnedLilvState Lv2World::stateOf(const std::string& uri, LV2_URID_Map* map) {
  // What is no plug-in here is a preset. Its manifest often only names the file that holds the
  // state, and this reads that file. Null comes back if there is still no state.
  if (!plugin(uri)) lilv_world_load_resource(get(), node(uri));
  return OwnedLilvState(lilv_state_new_from_world(get(), map, node(uri)));
}

// Listing -------------------------------------------------------------------------------------------------------------

Lv2Bundle Lv2World::list(const std::string& folder) {
  // A world of its own, so that only this folder's plug-ins are found and everything is freed at
  // the end.
  Lv2World world;
  world.loadBundle(folder);
  Lv2Bundle bundle;
  const LilvPlugins* plugins = lilv_world_get_all_plugins(world.get());
  LILV_FOREACH(plugins, i, plugins) {
    // Plug-ins that can't be used are left out, not reported.
    if (auto plugin = world.describe(lilv_plugins_get(plugins, i), folder)) bundle.plugins.push_back(*plugin);
  }
  bundle.presets = world.presets(folder);
  return bundle;
}

std::optional<Lv2Plugin> Lv2World::describe(const LilvPlugin* plugin, const std::string& folder) {
  // Verified first: a description without the basics, such as a name, goes no further.
  const auto ports = lilv_plugin_verify(plugin) ? portsOf(plugin) : std::nullopt;
  if (!ports) return {};
  // Without an author the name becomes "Unknown: " and the plug-in's name.
  const std::string author = takeLilvText(lilv_plugin_get_author_name(plugin));
  Lv2Plugin described{lilv_node_as_uri(lilv_plugin_get_uri(plugin)),
                      (author.empty() ? "Unknown" : author) + ": " + takeLilvText(lilv_plugin_get_name(plugin)),
                      folder};
  for (const Lv2Port& port : *ports) {
    if (port.type == Lv2Port::kAudio) ++(port.isInput ? described.audioInputs : described.audioOutputs);
    // Provisional, as the test for instruments below overrules it. Two inputs, two outputs and
    // MIDI make a music effect; with no audio input, or with the instrument class, the same
    // plug-in is an instrument.
    if (port.takesMidi) described.kind = kMusicEffectUnit;
  }
  if (!described.audioOutputs) return {};  // a module has no other outputs
  if (!described.audioInputs ||
      lilv_world_ask(get(), lilv_plugin_get_uri(plugin), node(kRdfType), node(LV2_CORE__InstrumentPlugin)))
    described.kind = kInstrumentUnit;
  return described;
}

std::vector<Lv2Preset> Lv2World::presets(const std::string& folder) {
  std::vector<Lv2Preset> found;
  const OwnedLilvNodes all(lilv_world_find_nodes(get(), nullptr, node(kRdfType), node(LV2_PRESETS__Preset)));
  LILV_FOREACH(nodes, i, all.get()) {
    const LilvNode* preset = lilv_nodes_get(all.get(), i);
    // A preset without a URI couldn't be found again later by stateOf().
    if (!lilv_node_is_uri(preset)) continue;
    // The label may be in the preset's own file and not in the manifest; then that file is read
    // before the label is asked for again below.
    if (textOf(preset, kRdfsLabel).empty()) lilv_world_load_resource(get(), preset);
    // A preset for two plug-ins gives two entries, each with the URI of one of them.
    const OwnedLilvNodes plugins(lilv_world_find_nodes(get(), preset, node(LV2_CORE__appliesTo), nullptr));
    LILV_FOREACH(nodes, k, plugins.get()) {
      found.push_back(
          {lilv_node_as_uri(preset), textOf(preset, kRdfsLabel), lilvText(lilv_nodes_get(plugins.get(), k)), folder});
    }
  }
  return found;
}

// Ports ---------------------------------------------------------------------------------------------------------------

bool Lv2World::hasFeaturesFor(const LilvPlugin* plugin) {
  // A single required feature outside kLv2FeaturesWeHave rules the plug-in out.
  const OwnedLilvNodes required(lilv_plugin_get_required_features(plugin));
  LILV_FOREACH(nodes, i, required.get()) {
    if (!std::ranges::count(kLv2FeaturesWeHave, lilvText(lilv_nodes_get(required.get(), i)))) return false;
  }
  return true;
}

// All ports in the order of their indices, so that ports[i].index is i, on which the unit's
// vectors by port rely. Nothing at all if one port can't be served.
std::optional<std::vector<Lv2Port>> Lv2World::portsOf(const LilvPlugin* plugin) {
  constexpr std::pair<const char*, Lv2Port::Type> kTypes[] = {{LV2_CORE__AudioPort, Lv2Port::kAudio},
                                                              {LV2_CORE__ControlPort, Lv2Port::kControl},
                                                              {LV2_CORE__CVPort, Lv2Port::kCv},
                                                              {LV2_ATOM__AtomPort, Lv2Port::kAtom}};
  // 2 to the power of 28, which a float holds exactly.
  constexpr float kLargestBuffer = 256 << 20;
  if (!hasFeaturesFor(plugin)) return {};
  std::vector<Lv2Port> ports(lilv_plugin_get_num_ports(plugin));
  for (uint32_t i = 0; i < ports.size(); ++i) {
    const LilvPort* described = lilv_plugin_get_port_by_index(plugin, i);
    const auto is = [&](const char* uri) { return lilv_port_is_a(plugin, described, node(uri)); };
    const auto has = [&](const char* uri) { return lilv_port_has_property(plugin, described, node(uri)); };
    const auto value = [&](const char* uri) { return OwnedLilvNode(lilv_port_get(plugin, described, node(uri))); };
    Lv2Port& port = ports[i];
    port.index = i;
    port.isInput = is(LV2_CORE__InputPort);
    port.symbol = lilvText(lilv_port_get_symbol(plugin, described));
    // The first type in kTypes that fits is kept. A port that is neither input nor output stays
    // ignored.
    for (const auto& [uri, type] : kTypes)
      if (port.type == Lv2Port::kIgnored && is(uri) && (port.isInput || is(LV2_CORE__OutputPort))) port.type = type;
    // An ignored port will be connected to null, which a plug-in bears only if it calls the
    // connection optional.
    if (port.type == Lv2Port::kIgnored && !has(LV2_CORE__connectionOptional)) return {};

    const std::string designation = lilvText(value(LV2_CORE__designation).get());
    // Two ways to say the same: the older port property and the designation. Only a control output
    // can report it.
    port.reportsLatency = port.type == Lv2Port::kControl && !port.isInput &&
                          (has(LV2_CORE__reportsLatency) || designation == LV2_CORE__latency);
    // The rest concerns atom ports alone; for others the defaults stay.
    if (port.type != Lv2Port::kAtom) continue;
    port.takesMidi = port.isInput && lilv_port_supports_event(plugin, described, node(LV2_MIDI__MidiEvent));
    port.takesPosition = port.isInput && lilv_port_supports_event(plugin, described, node(LV2_TIME__Position));
    port.isMain = designation == LV2_CORE__control;
    const float size = lilvNumber(value(LV2_RESIZE_PORT__minimumSize).get()).value_or(0);
    // Refused here, before anyone allocates such a buffer.
    if (size > kLargestBuffer) return {};
    // 16777217 becomes 16777216 as a float. Up to the limit above such an error is 8 at most, so
    // 64 more covers it. A negative size counts as 0.
    port.minimumSize = size_t(std::max(size, 0.f)) + 64;  // a float may have rounded it down
  }
  return ports;
}

UnitParam Lv2World::paramOf(const LilvPlugin* plugin, const Lv2Port& control, double rate) {
  const LilvPort* port = lilv_plugin_get_port_by_index(plugin, control.index);
  const auto has = [&](const char* uri) { return lilv_port_has_property(plugin, port, node(uri)); };
  const auto value = [&](const char* uri) { return OwnedLilvNode(lilv_port_get(plugin, port, node(uri))); };

  // The port's index serves as the id, by which the unit finds the place in controls_.
  UnitParam param{control.index, takeLilvText(lilv_port_get_name(plugin, port))};
  if (param.name.empty()) param.name = control.symbol;
  // Without bounds the range is 0 to 1.
  const float min = lilvNumber(value(LV2_CORE__minimum).get()).value_or(0);
  const float max = lilvNumber(value(LV2_CORE__maximum).get()).value_or(1);
  // Without a default it is the value in the range that is nearest to 0: 0 for -1 to 1, but 20 for
  // 20 to 20000.
  const float initial = lilvNumber(value(LV2_CORE__default).get()).value_or(std::min(std::max(0.f, min), max));
  // Bounds may be fractions of the rate. Some plug-ins mean their default so too, some don't.
  const float scale = has(LV2_CORE__sampleRate) ? float(rate) : 1;
  // A default above the unscaled maximum can't be a fraction. At a rate of 48000 and a maximum of
  // 0.5, a default of 0.25 becomes 12000, while 440 stays 440.
  param.initial = initial <= max ? initial * scale : initial;
  // A default outside the range stays what it is, also through saving.
  std::tie(param.min, param.max) = std::minmax({min * scale, max * scale, param.initial});

  param.labels = scalePointsOf(plugin, port);
  // Each line may overrule those before it, so a toggle wins over a choice, a choice over whole
  // numbers, and these over a logarithmic scale. That scale needs a range above 0, and a choice
  // needs labels to choose from.
  if (has(LV2_PORT_PROPS__logarithmic) && param.min > 0) param.kind = UnitParam::kLogarithmic;
  if (has(LV2_CORE__integer)) param.kind = UnitParam::kWhole;
  if (has(LV2_CORE__enumeration) && !param.labels.empty()) param.kind = UnitParam::kChoice;
  if (has(LV2_CORE__toggled)) param.kind = UnitParam::kToggle;

  // Either may be null; textOf() then gives "".
  const OwnedLilvNode group = value(LV2_PORT_GROUPS__group), unit = value(LV2_UNITS__unit);
  // Groups are named by either of two predicates; LV2's own goes first.
  param.group = textOf(group.get(), LV2_CORE__name);
  if (param.group.empty()) param.group = textOf(group.get(), kRdfsLabel);
  // The symbol that the bundle gives for its unit stays only if the unit isn't in kLv2UnitSymbols,
  // whose symbols take its place below.
  param.symbolOfUnit = textOf(unit.get(), LV2_UNITS__symbol);
  for (const auto& [uri, symbol] : kLv2UnitSymbols)
    if (uri == lilvText(unit.get())) param.symbolOfUnit = symbol;
  return param;
}

}  // namespace platform
