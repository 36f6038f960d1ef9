#pragma once
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "model/rack/device/patchbay_spec.h"

// The engine's ports as the patchbay editor shows them, and what the user's changes do to them.
namespace patchbay {

inline constexpr const char* kOffline = "Offline";

// Modes are those of the devices: an input is what we hear.
struct PortList {
  const char* title;
  quarlo_primitive::PortType type;
  quarlo_primitive::PortMode mode;
  const char* thirdColumn;

  bool isBuses() const { return mode == quarlo_primitive::kBusPort; }
  bool isAudioPairs() const { return !isBuses() && type == quarlo_primitive::kAudioPort; }
  bool isMidiDevices() const { return !isBuses() && type == quarlo_primitive::kMidiPort; }
};
std::span<const PortList> portLists();

struct Row {
  std::string name;
  std::string device = {};  // of a MIDI port: one that is there now, else kOffline
  bool enabled = true;      // of an audio pair
  std::string bus = {};     // what a bus is, whatever its name
  std::string boundTo = {};  // the device of a MIDI port, though it may be unplugged
  bool operator==(const Row&) const = default;
};
std::vector<Row> rowsOf(const quarlo_model::PatchbaySpec&, const PortList&, std::span<const std::string> midiDevices);

// Only what the user has changed: devices can have come since the rows were read.
struct Edit {
  const PortList* list;
  size_t row;
  std::optional<std::string> name = {}, device = {};
  std::optional<bool> enabled = {};
};
std::optional<Edit> editBetween(const PortList&, size_t row, const Row& before, const Row& after);  // none: no change
void apply(const Edit&, quarlo_model::PatchbaySpec&);

}  // namespace patchbay
