/*
 * Translates between the patchbay spec and the rows of the editor. rowsOf() reads a list of ports
 * into plain rows, editBetween() compares two states of one row, and apply() writes the difference
 * into a spec, which may be a newer one than the rows came from. A port is known by its list and
 * its index there, so reading and writing both go through specsOf().
 */
#include "oc_ctl/patchbay/patchbay_rows.h"

#include <algorithm>

#include "model/rack/port/engine_buses.h"
#include "oc_ctl/base/kc_controller.h"

namespace patchbay {

using namespace quarlo_model;

namespace {

// Rows and edits keep pointers to these entries, which therefore need static storage.
constexpr PortList kPortLists[] = {
    {"Audio In", kAudioPort, kInputPort, "STATUS"}, {"Audio Out", kAudioPort, kOutputPort, "STATUS"},
    {"MIDI In", kMidiPort, kInputPort, "DEVICE"},   {"MIDI Out", kMidiPort, kOutputPort, "DEVICE"},
    {"Audio Bus", kAudioPort, kBusPort, "BUS"},     {"MIDI Bus", kMidiPort, kBusPort, "BUS"},
    {"CV Bus", kCvPort, kBusPort, "BUS"},
};

// The pairs are those of the audio device in use. Null: it has none.
ArrayList* specsOf(const PatchbaySpec& spec, const PortList& list) {
  if (!list.isAudioPairs()) return spec.getSpecList(list.mode, list.type);
  const AudioDeviceInfo* device = list.mode == kInputPort ? spec.inputAudioDeviceInfo : spec.outputAudioDeviceInfo;
  // Without a device the pairs kept under the name "Unknown" are looked up.
  return spec.getAudioSpecList(list.mode,
                               device ? device->getDeviceName() : String::newFromCString(spec.mm(), "Unknown"));
}

// A mix bus is told apart by its port id, and other buses are numbered from 1: row 0 of the audio
// buses is "Audio Bus 1".
std::string busTitle(const PortList& list, const PortSpec& bus, size_t row) {
  if (bus.portSubType == kMixBus) return bus.portId == kAltMixPort ? "Alt Mix" : "Main Mix";
  return list.title + (" " + std::to_string(row + 1));
}

}  // namespace

std::span<const PortList> portLists() { return kPortLists; }

std::vector<Row> rowsOf(const PatchbaySpec& spec, const PortList& list, std::span<const std::string> midiDevices) {
  std::vector<Row> rows;
  const ArrayList* specs = specsOf(spec, list);
  for (size_t i = 0; specs && i < specs->size(); ++i) {
    // The row is added before the port is checked, so a null port leaves a default row and the
    // rows after it keep their index, which apply() needs.
    Row& row = rows.emplace_back();
    const auto* port = specs->get<PortSpec>(i);
    if (!port) {
      spec.error("KCPatchbayCtlr, null port spec!\n");
      continue;
    }
    row.name = textOf(port->name);
    if (list.isBuses()) row.bus = busTitle(list, *port, i);
    if (list.isAudioPairs()) row.enabled = port->enabled;
    if (!list.isMidiDevices()) continue;
    row.boundTo = textOf(port->deviceName);
    // A device that isn't present shows as Offline, while boundTo still holds the stored name.
    row.device = std::ranges::count(midiDevices, row.boundTo) ? row.boundTo : kOffline;
  }
  return rows;
}

// A device that is merely unplugged shows as kOffline before and after, and so keeps its port.
std::optional<Edit> editBetween(const PortList& list, size_t row, const Row& before, const Row& after) {
  Edit edit{&list, row};
  // An empty name or one of spaces alone counts as no change, and the port keeps its old name.
  if (after.name != before.name && after.name.find_first_not_of(' ') != std::string::npos) edit.name = after.name;
  if (after.device != before.device) edit.device = after.device;
  if (after.enabled != before.enabled) edit.enabled = after.enabled;
  // Without a difference there is no edit, so untouched rows add nothing to what is saved.
  return edit.name || edit.device || edit.enabled ? std::optional(edit) : std::nullopt;
}

void apply(const Edit& edit, PatchbaySpec& spec) {
  const ArrayList* specs = specsOf(spec, *edit.list);
  PortSpec* port = specs ? specs->get<PortSpec>(edit.row) : nullptr;
  // If the list or the port is missing, this is reported and the spec stays unchanged.
  if (!port) return spec.error("KCPatchbayCtlr, null port spec!\n");
  if (edit.name) port->name = String::newFromCString(spec.mm(), *edit.name);
  if (edit.device) port->deviceName = String::newFromCString(spec.mm(), *edit.device);
  if (edit.enabled) port->enabled = *edit.enabled;
}

}  // namespace patchbay
