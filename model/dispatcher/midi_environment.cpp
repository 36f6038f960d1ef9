/*
 * Keeps the MIDI inputs and outputs in two maps by display name and builds both anew at each
 * reading: the system's ports, then the host's buses, then the virtual ports. Outputs to devices
 * post through entries of ways_, which outlive a reading, so that pointers to them stay good.
 * Incoming messages go from the system's callback into queue_, tagged with the unique id of their
 * source, and readMidiInputQueue() turns them into events for its caller. It needs the inputs that
 * readMidiEnvironment() has made.
 */
#include "model/dispatcher/midi_environment.h"

#include <algorithm>
#include <thread>

#include "model/rack/device/former_names.h"
#include "model/rack/port/engine_buses.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

using quarlo_base::print;

namespace {
// Counts from 1: index 0 gives "Kaleidorum Out 1".
std::string virtualOutputName(size_t index) { return "Kaleidorum Out " + std::to_string(index + 1); }

// The first of equal names keeps it, the others are numbered: X, X-2, X-3.
std::string freeName(const HashMap& taken, const std::string& name) {
  std::string candidate = name.empty() ? "Unknown" : name;
  const std::string stem = candidate;
  // Numbered names are looked up too. If "X" comes twice and another device is really called
  // "X-2", the second "X" becomes "X-3" and overwrites neither.
  for (int n = 2; taken.get(candidate); ++n) candidate = stem + "-" + std::to_string(n);
  return candidate;
}

// The program's own ports as a device inside another program: stacks there don't play to themselves.
bool allowMidiEndpointWithName(const std::string& name) { return name.find("Kaleidorum4RW") == std::string::npos; }

void add(HashMap* endpoints, MidiEndpoint* endpoint, EndpointMode mode, const platform::MidiPortDesc& port) {
  MemoryManager* mm = endpoints->mm();
  if (port.name.empty()) endpoints->warn("no display name for midi source: %d\n", port.uniqueId);
  const std::string name = freeName(*endpoints, port.name);
  endpoint->portName = String::newFromCString(mm, name);
  endpoint->deviceName = String::newFromCString(mm, name);
  endpoint->mode = mode;
  endpoint->uniqueId = port.uniqueId;
  endpoint->address = port.address;
  endpoint->isIacBuss = name.find("IAC") != std::string::npos;
  endpoints->put(String::newFromCString(mm, name), endpoint);
}
}  // namespace

// Called while the render thread may be posting: the old output may only end once no call of
// post() or mishaps() can still hold it.
void MidiEnvironment::Way::lead(uint32_t address, std::unique_ptr<platform::MidiOut> out) {
  address_ = address;
  // Has to come before the wait. A post() that starts now already gets the new pointer, so only
  // calls that were counted earlier can hold the old one.
  current_ = out.get();
  while (posting_) std::this_thread::yield();  // for the render thread, which may be in the middle of a message
  out_ = std::move(out);
}

bool MidiEnvironment::Way::post(uint64_t dueNs, std::span<const uint8_t> message) noexcept {
  // Counted before current_ is read. The other way round, lead() could see zero and destroy the
  // output between the read and its use.
  ++posting_;
  platform::MidiOut* out = current_;
  // Without a device the message counts as taken, so the sender has no reason to try it again.
  const bool taken = !out || out->post(dueNs, message);
  --posting_;
  return taken;
}

unsigned MidiEnvironment::Way::mishaps() const noexcept {
  ++posting_;
  const platform::MidiOut* out = current_;
  const unsigned count = out ? out->mishaps() : 0;
  --posting_;
  return count;
}

bool MidiEnvironment::takeChanged() { return system_->takeSetupChanged(); }

// Null names and names without a source in inputs_ are left out. Any call sets heard_, even with
// no names, and from then on readings open no outputs.
void MidiEnvironment::hearOnly(std::span<const String* const> names) {
  std::vector<uint32_t> addresses;
  for (const String* name : names)
    if (const auto* source = name && inputs_ ? findStored<MidiEndpoint>(*inputs_, name->view()) : nullptr)
      addresses.push_back(source->address);
  // An unset heard_ differs even from an empty list, so the first call reaches the system in any
  // case; later ones do only when the addresses change.
  if (std::exchange(heard_, addresses) != addresses) system_->hearOnly(addresses);
}

void MidiEnvironment::readMidiEnvironment(MemoryManager* mm) {
  // Must come first: the addresses to disconnect are in the old map, which is replaced next. At
  // the first reading there is nothing to do.
  connectMidiInputSources(false);
  inputs_ = HashMap::newHashMap(mm, 16);
  outputs_ = HashMap::newHashMap(mm, 16);
  for (const platform::MidiPortDesc& port : system_->sources())
    add(inputs_, MidiEndpoint::newEndpoint(mm), kEndpointInput, port);
  const std::vector<platform::MidiPortDesc> destinations = system_->destinations();
  // Ways of devices that are gone lead nowhere but stay in the map, since endpoints still point to
  // them.
  for (auto& [id, way] : ways_)
    if (!std::ranges::count(destinations, way.getAddress(), &platform::MidiPortDesc::address)) way.lead(0, nullptr);
  for (const platform::MidiPortDesc& port : destinations) {
    if (!allowMidiEndpointWithName(port.name)) continue;
    // Made when a device is first seen. A std::map doesn't move its elements, so the pointer given
    // to the endpoint below stays valid when others are added.
    Way& way = ways_[port.uniqueId];
    // A device at the same address keeps its open output; one that came back at another address
    // gets a new one behind the same Way.
    if (!heard_ && way.getAddress() != port.address) {
      auto out = system_->openOutput(port.address);
      if (!out) print("MidiDomain  : error connecting MIDI Output! %s\n", port.name.c_str());
      const uint32_t reached = out ? port.address : 0;  // 0: the next reading tries again
      way.lead(reached, std::move(out));
    }
    add(outputs_, MidiOutputEndpoint::newEndpoint(mm, &way), kEndpointOutput, port);
  }
  addHostBuses(mm);
  addVirtualPorts(mm);
  // Opened once and kept for later readings, which only change the sources connected to it.
  if (!input_) {
    input_ = system_->openInput(
        [](void* queue, uint32_t tag, uint64_t hostNs, std::span<const uint8_t> message) {
          // Messages that start with kSystem or above stay out of the queue, as do empty ones.
          if (!message.empty() && message[0] < midi::kSystem)
            static_cast<MidiInputQueue*>(queue)->write(tag, hostNs, message);
        },
        &queue_);
  }
  // Comes last because it needs both input_ and the new map.
  connectMidiInputSources(true);
}

// Inside a mixing host its buses are devices too. What they send arrives with the audio.
void MidiEnvironment::addHostBuses(MemoryManager* mm) {
  for (int i = 0; i < int(hostBuses_.size()); ++i) {
    const std::string number = std::to_string(i + 1);
    MidiEndpoint* input = MidiEndpoint::newEndpoint(mm);
    MidiEndpoint* output = MidiOutputEndpoint::newEndpoint(mm, hostBuses_[size_t(i)]);
    // Address 0 keeps a bus out of connectMidiInputSources().
    add(inputs_, input, kEndpointInput, {"Kaleidorum4RW In " + number, platform::kFirstOwnInputId + i, 0});
    add(outputs_, output, kEndpointOutput, {"Kaleidorum4RW Out " + number, platform::kFirstOwnOutputId + i, 0});
    for (MidiEndpoint* endpoint : {input, output}) {
      endpoint->isReWirePort = 1;
      endpoint->portId = int(kFirstBusPort) + i;
    }
  }
}

void MidiEnvironment::setupVirtualMidiPorts() {
  constexpr size_t kVirtualPorts = 4;
  // Only without host buses: both kinds number their ids from kFirstOwnInputId and
  // kFirstOwnOutputId, so together they would clash. A port that fails stays as null and counts,
  // so the loop ends and the others keep their numbers.
  while (hostBuses_.empty() && virtualOutputs_.size() < kVirtualPorts)
    if (!virtualOutputs_.emplace_back(system_->publishSource(virtualOutputName(virtualOutputs_.size()))))
      print("ENG : error creating MIDI Virtual Source!\n");
}

void MidiEnvironment::addVirtualPorts(MemoryManager* mm) {
  for (int i = 0; i < int(virtualOutputs_.size()); ++i) {
    const auto asVirtual = [i](MidiEndpoint* endpoint) {
      endpoint->isVirtual = 1;
      endpoint->portId = i;
      return endpoint;
    };
    add(inputs_, asVirtual(MidiEndpoint::newEndpoint(mm)), kEndpointInput,
        {"Kaleidorum In " + std::to_string(i + 1), platform::kFirstOwnInputId + i, 0});
    // A failed output is left out, but its input isn't: if the second one failed, there are
    // outputs 1, 3 and 4 and inputs 1 to 4.
    if (platform::MidiOut* out = virtualOutputs_[size_t(i)].get())
      add(outputs_, asVirtual(MidiOutputEndpoint::newEndpoint(mm, out)), kEndpointOutput,
          {virtualOutputName(size_t(i)), platform::kFirstOwnOutputId + i, 0});
  }
}

void MidiEnvironment::connectMidiInputSources(bool connect) {
  if (!input_ || !inputs_) return;
  inputs_->forEach([&](Object*, Object* value) {
    const auto* endpoint = as<MidiEndpoint>(value);
    if (!endpoint->address) return;  // a bus of the host, or a virtual port
    if (!connect) return input_->disconnect(endpoint->address);
    // The unique id becomes the tag of each message from here, by which readMidiInputQueue() finds
    // the source again.
    if (!input_->connect(endpoint->address, uint32_t(endpoint->uniqueId)))
      print("MidiDomain  : error connecting MIDI Input! %s\n", endpoint->nameText());
  });
}

void MidiEnvironment::close() {
  input_ = nullptr;
  inputs_ = outputs_ = nullptr;
}

ArrayList* MidiEnvironment::sorted(MemoryManager* mm, const HashMap* endpoints) {
  std::vector<MidiEndpoint*> all;
  endpoints->forEach([&](Object*, Object* value) { all.push_back(as<MidiEndpoint>(value)); });
  std::ranges::sort(all, [](const MidiEndpoint* a, const MidiEndpoint* b) {
    // Names compare as text, so "Port 10" comes before "Port 2".
    return a->isVirtual != b->isVirtual ? a->isVirtual > b->isVirtual : a->deviceName->view() < b->deviceName->view();
  });
  ArrayList* list = ArrayList::newArray(mm, all.size());
  for (MidiEndpoint* endpoint : all) list->add(endpoint);
  return list;
}

void MidiEnvironment::readMidiInputQueue(MemoryManager* mm, const Receive& receive) {
  queue_.readAll([&](const MidiInputQueue::Message& message) {
    const MidiEndpoint* source = nullptr;  // its device may have gone meanwhile
    inputs_->forEach([&](Object*, Object* value) {
      const auto* endpoint = as<MidiEndpoint>(value);
      if (uint32_t(endpoint->uniqueId) == message.tag) source = endpoint;
    });
    MidiEvent* event = MidiEvent::newBlankEvent(mm);
    // Messages from a source that is no longer in the map, or that don't make an event, are
    // dropped here.
    if (source && event->fillFromMidiData(message.bytes())) receive(*source, event);
  });
  if (const unsigned lost = queue_.takeLost()) print("MidiDomain: midiInput queue overflow! (%u)\n", lost);
}

}  // namespace quarlo_model
