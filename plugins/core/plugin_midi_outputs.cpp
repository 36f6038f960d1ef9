/*
 * Sends MIDI to a source that this process publishes itself, if the build wants one, and to one
 * chosen device of the system. choose only marks a device as wanted, openChosen opens it later,
 * and until then send drops what is meant for it. The list from newEndpointList has the order of
 * ways_, which is also what the offset given to choose counts in. own_ and chosen_ point into
 * ways_, so its entries must never move.
 */
#include "plugins/core/plugin_midi_outputs.h"

#include <algorithm>
#include <mutex>
#include <set>

namespace quarlo_plugin {

using namespace quarlo_model;

namespace {
// The system's list of sources lacks those of this process.
std::mutex ownSourcesMutex;
std::set<std::string> ownSources;

// Searching and reserving share one lock, so two instances can't get the same name. If another
// program has number 1 and this process holds 2, the result is 3.
std::string takeFreeSourceName(const std::vector<platform::MidiPortDesc>& ofOthers) {
  const std::lock_guard lock(ownSourcesMutex);
  for (int number = 1;; ++number) {
    const std::string name = "KaleidorumAU Out " + std::to_string(number);
    const auto hasIt = [&](const platform::MidiPortDesc& source) { return source.name.ends_with(name); };
    if (std::ranges::none_of(ofOthers, hasIt) && ownSources.insert(name).second) return name;
  }
}

void giveBackSourceName(const std::string& name) {
  const std::lock_guard lock(ownSourcesMutex);
  ownSources.erase(name);
}
}  // namespace

PluginMidiOutputs::PluginMidiOutputs(MidiEnvironment& midi, MemoryManager* mm, bool withOwnSource)
    : system_(midi.getSystem()) {
  const ArrayList* devices = MidiEnvironment::sorted(mm, midi.getMidiOutputEndpointMap());
  if (withOwnSource) publishOwnSource(devices->size());
  for (size_t i = 0; i < devices->size(); ++i) {
    const auto* device = devices->get<MidiOutputEndpoint>(i);
    ways_.emplace_back().desc = {device->deviceName->str(), device->uniqueId, device->address};
  }
}

PluginMidiOutputs::~PluginMidiOutputs() {
  if (own_) giveBackSourceName(own_->desc.name);
}

void PluginMidiOutputs::publishOwnSource(size_t numDevices) {
  const std::string name = takeFreeSourceName(system_.sources());
  std::unique_ptr<platform::MidiOut> out = system_.publishSource(name);
  if (!out) {
    giveBackSourceName(name);
    return quarlo_base::print("ENG : error creating MIDI Virtual Source!\n");
  }
  own_ = &ways_.emplace_back();
  // With three devices the id is the first own one plus 3, the same 3 that newEndpointList gives
  // as portId.
  own_->desc = {name, platform::kFirstOwnOutputId + int32_t(numDevices), 0};
  own_->out = std::move(out);
  // Set after out, which send uses as soon as it sees isOpen.
  own_->isOpen = true;
}

ArrayList* PluginMidiOutputs::newEndpointList(MemoryManager* mm) const {
  ArrayList* list = ArrayList::newArray(mm, ways_.size());
  for (const Way& way : ways_) {
    MidiOutputEndpoint* endpoint = MidiOutputEndpoint::newEndpoint(mm, nullptr);
    endpoint->portName = String::newFromCString(mm, way.desc.name);
    endpoint->deviceName = String::newFromCString(mm, way.desc.name);
    endpoint->mode = kEndpointOutput;
    endpoint->uniqueId = way.desc.uniqueId;
    endpoint->isVirtual = &way == own_;
    endpoint->portId = &way == own_ ? int(ways_.size()) - 1 : 0;
    endpoint->isIacBuss = way.desc.name.find("IAC") != std::string::npos;
    list->add(endpoint);
  }
  return list;
}

void PluginMidiOutputs::choose(int offset) {
  // An offset outside the list, such as -1, chooses no device.
  Way* way = offset >= 0 && size_t(offset) < ways_.size() ? &ways_[size_t(offset)] : nullptr;
  if (way == own_) way = nullptr;  // it gets everything anyway
  if (way == chosen_) return;
  if (chosen_) chosen_->endAllNotes();
  chosen_ = way;
  // Assigned from right to left: wanted is set before anyWanted_, so whoever sees the second finds
  // the first.
  if (way && !way->isOpen) anyWanted_ = way->wanted = true;
}

void PluginMidiOutputs::openChosen() {
  // Cleared before the search: a choice made during it sets the flag again and is served next
  // time.
  if (!anyWanted_.exchange(false)) return;
  for (Way& way : ways_) {
    if (!way.wanted.exchange(false) || way.out) continue;
    way.out = system_.openOutput(way.desc.address);
    // After a failure the way stays closed; choosing it again after another one makes a new
    // attempt.
    way.isOpen = way.out != nullptr;
    if (!way.out) quarlo_base::print("MidiDomain  : error connecting MIDI Output! %s\n", way.desc.name.c_str());
  }
}

void PluginMidiOutputs::send(uint64_t dueNs, std::span<const uint8_t> message) {
  // choose keeps these two apart, so nothing goes out twice by the same way.
  for (Way* way : {own_, chosen_})
    if (way) way->send(dueNs, message);
}

void PluginMidiOutputs::endAllNotes() {
  for (Way* way : {own_, chosen_})
    if (way) way->endAllNotes();
}

// Nothing overtakes what was sent before, however the host's clock jumps.
void PluginMidiOutputs::Way::send(uint64_t dueNs, std::span<const uint8_t> message) {
  if (!isOpen) return;
  // After a message due at 900, one due at 500 is posted for 900 as well.
  lastDueNs = std::max(dueNs, lastDueNs);
  // Notes are tracked only once they are posted, so a way that was never opened has none to end
  // and its null out stays untouched.
  if (out->post(lastDueNs, message)) return notes.track(message);
  quarlo_base::logLine(quarlo_base::kLogWarn, "MidiOutputEndpoint, %s is full\n", desc.name.c_str());
}

void PluginMidiOutputs::Way::endAllNotes() {
  notes.endAll([this](std::span<const uint8_t> off) { out->post(lastDueNs, off); });
}

}  // namespace quarlo_plugin
