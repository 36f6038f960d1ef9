// The devices and buses that stacks connect to.
#include "model/engine/app_engine.h"
#include "model/rack/device/midi_direct_port.h"
#include "model/rack/port/engine_buses.h"
#include "model/runtime/base/values.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

using quarlo_base::DomainScope;
using quarlo_base::String;

namespace {
// Devices and patchbay see the two ends of a wire: what a device sends is what a port of the patchbay gives out.
constexpr PortMode otherEnd(PortMode mode) { return mode == kInputPort ? kOutputPort : kInputPort; }

// The parameters of one kind run on from a first id for each direction: the third input (position
// 2) gets first.input + 2. Devices pass their own mode here, not that of their port; a bus passes
// the mode of each half.
constexpr unsigned paramOf(patchbay_ids::FirstParams first, PortMode mode, unsigned position) {
  return (mode == kInputPort ? first.input : first.output) + position;
}

// The name is cloned, so renaming the port later leaves the set-up as it is. numChannels comes
// from the set-up too, but setupAudioPorts overwrites it.
PortMeta* describe(MemoryManager* mm, const PortSpec& spec, PortMode mode, unsigned id, unsigned paramId) {
  PortMeta* meta = PortMeta::newPortMeta(mm);
  meta->name = cloneOf(spec.name);
  meta->portType = spec.portType;
  meta->portSubType = spec.portSubType;
  meta->portMode = mode;
  meta->portId = id;
  meta->paramId = paramId;
  meta->numChannels = spec.numChannels;
  meta->patchbayLevel = quarlo_primitive::kEnginePatchbay;
  return meta;
}

// A null list counts as empty. An entry that gives no PortSpec is skipped but uses up its index,
// so the entries after it keep their positions, and with them their port and parameter ids.
template <class Visit>
void forEachSpec(const ArrayList* specs, Visit visit) {
  for (size_t i = 0; specs && i < specs->size(); ++i)
    if (auto* spec = specs->get<PortSpec>(i)) visit(*spec, unsigned(i));
}

// An engine's ports go by their place in the set-up, not by the ids that they have there.
unsigned audioPairId(unsigned position) { return 2 * position; }
// A mix bus keeps its id from the set-up, so that one named twice can be recognised. The others
// are numbered from kFirstBusPort on, above the MIDI devices, whose positions stay below it.
unsigned busId(const PortSpec& spec, unsigned position) {
  return spec.portSubType == kMixBus ? spec.portId : kFirstBusPort + position;
}

// The user has renamed them, or a new device has the place of one that is gone.
void takePortNames(const PatchbaySpec& setup, const Patchbay& patchbay) {
  const auto rename = [&](const PortSpec& spec, PortMode mode, unsigned id) {
    // There may be no port here, for instance for an audio pair that is switched off. An equal
    // name keeps its String object.
    Port* port = patchbay.ports().get(spec.getPortType(), mode, id);
    if (port && spec.name && !spec.name->equals(port->getPortMeta()->name))
      port->getPortMeta()->name = cloneOf(spec.name);
  };
  // For devices the mode is that of the device, so their port is looked up at the other end. The
  // list of a bus doesn't depend on the mode: each round renames one half.
  for (const PortMode mode : {kInputPort, kOutputPort}) {
    forEachSpec(setup.getSpecList(mode, kMidiPort), [&](PortSpec& spec, unsigned position) {
      if (position < kFirstBusPort) rename(spec, otherEnd(mode), position);
    });
    if (const AudioDeviceInfo* device = mode == kInputPort ? setup.inputAudioDeviceInfo : setup.outputAudioDeviceInfo)
      forEachSpec(setup.getAudioSpecList(mode, device->getDeviceName()),
                  [&](PortSpec& spec, unsigned position) { rename(spec, otherEnd(mode), audioPairId(position)); });
    for (const PortType type : {kCvPort, kMidiPort, kAudioPort})
      forEachSpec(setup.getSpecList(quarlo_primitive::kBusPort, type),
                  [&](PortSpec& spec, unsigned position) { rename(spec, mode, busId(spec, position)); });
  }
}
}  // namespace

// Reads the set-up, the MIDI maps and the audio endpoints, so these have to be in place. The audio
// step adds ports without asking whether they exist: this is for a fresh patchbay, while
// setupMidiPorts can be called again by itself.
void AppEngine::setupPatchbayDirectPorts() {
  setupMidiPorts(kInputPort);
  setupMidiPorts(kOutputPort);
  setupAudioPorts(kInputPort, patchbaySpec_->inputAudioDeviceInfo, audioInputs_);
  setupAudioPorts(kOutputPort, patchbaySpec_->outputAudioDeviceInfo, audioOutputs_);
  createPortsForBusses(kCvPort, patchbay_ids::kCvBuses);
  createPortsForBusses(kClockPort, patchbay_ids::kClockBuses);
  createPortsForBusses(kMidiPort, patchbay_ids::kMidiBuses);
  createPortsForBusses(kAudioPort, patchbay_ids::kAudioBuses);
}

// Called again when devices came or went: ports that are there get their new endpoints, and none goes.
void AppEngine::setupMidiPorts(PortMode deviceMode) {
  const bool input = deviceMode == kInputPort;
  const HashMap* endpoints = input ? midiInputs_ : midiOutputs_;
  Patchbay* patchbay = getPatchbay();
  forEachSpec(patchbaySpec_->getSpecList(deviceMode, kMidiPort), [&](PortSpec& spec, unsigned position) {
    if (position >= kFirstBusPort) return;  // of an older file
    // No map, no name and no device of that name all give null, which means that the device is
    // away.
    auto* endpoint = endpoints && spec.deviceName ? endpoints->get<MidiEndpoint>(spec.deviceName.get()) : nullptr;
    // A port belongs to a place in the list, not to a device. If another device takes the place,
    // the same port gets the new endpoint.
    auto* port = dynamic_cast<MidiDirectPort*>(patchbay->ports().get(kMidiPort, otherEnd(deviceMode), position));
    // If there was no port yet, the code goes on and makes one with a null endpoint, so an absent
    // device has its place in the patchbay too.
    if (port && !endpoint) return port->deviceIsAway();
    if (!port) {
      PortMeta* meta = describe(mm(), spec, otherEnd(deviceMode), position,
                                paramOf(patchbay_ids::kMidiDevices, deviceMode, position));
      port = MidiDirectPort::newMidiDirectPort(mm(), meta, quarlo_primitive::kEnginePatchbay, patchbay,
                                               getRenderContext());
      patchbay->addPort(port);
    }
    if (endpoint && input) endpoint->portId = int(position);
    if (input) {
      port->setMidiInputEndpoint(endpoint);
    } else {
      port->setMidiOutputEndpoint(dynamic_cast<MidiOutputEndpoint*>(endpoint));
    }
  });
}

// A port for each pair of channels. One that the user has switched off keeps its number free.
void AppEngine::setupAudioPorts(PortMode deviceMode, const AudioDeviceInfo* device,
                                std::vector<AudioEndpoint>& endpoints) {
  if (!device) return;
  // The pointers reach into the vector, so they hold only while it keeps its storage. Past its end
  // they are null: with 8 channels, a pair that starts at channel 7 gets a null second endpoint.
  const auto channel = [&](unsigned c) { return c < endpoints.size() ? &endpoints[c] : nullptr; };
  forEachSpec(patchbaySpec_->getAudioSpecList(deviceMode, device->getDeviceName()), [&](PortSpec& spec, unsigned i) {
    // A skipped entry still counts in i. If the second of three is switched off, the others get
    // the ids 0 and 4, and 2 stays free.
    if (!spec.enabled || !channel(spec.deviceChannel)) return;
    PortMeta* meta =
        describe(mm(), spec, otherEnd(deviceMode), audioPairId(i), paramOf(patchbay_ids::kAudioDevices, deviceMode, i));
    meta->numChannels = 2;
    auto* port = AudioDirectPort::newAudioDirectPort(mm(), meta, quarlo_primitive::kEnginePatchbay, getPatchbay(),
                                                     getRenderContext());
    port->setAudioEndpoint(0, channel(spec.deviceChannel));
    port->setAudioEndpoint(1, channel(spec.deviceChannel + 1));
    getPatchbay()->addPort(port);
  });
}

void AppEngine::createPortsForBusses(PortType type, patchbay_ids::FirstParams params) {
  forEachSpec(patchbaySpec_->getSpecList(quarlo_primitive::kBusPort, type), [&](PortSpec& spec, unsigned position) {
    const bool master = spec.portSubType == kMixBus;
    const unsigned id = busId(spec, position);
    // Both halves are added together, so finding the input half is enough.
    if (master && getPatchbay()->ports().get(type, kInputPort, id)) return;  // older files name a master bus twice
    BusPort* halves[2];
    // The modes serve as indices into halves, so they have to be 0 and 1.
    for (const PortMode mode : {kInputPort, kOutputPort}) {
      PortMeta* meta = describe(mm(), spec, mode, id, paramOf(params, mode, position));
      halves[mode] =
          BusPort::newBusPort(mm(), meta, quarlo_primitive::kEnginePatchbay, getPatchbay(), getRenderContext());
      getPatchbay()->addPort(halves[mode]);
    }
    halves[0]->setSiblingPort(halves[1]);
    halves[1]->setSiblingPort(halves[0]);
  });
}

// MIDI devices --------------------------------------------------------------------------------------------------------

void AppEngine::setMidiEndpointMaps(const HashMap* inputs, const HashMap* outputs) {
  const DomainScope scope(*this);
  // The engine keeps clones; null stays null and means no devices. This has to come before
  // setupMidi and setupMidiPorts, which read the maps.
  midiInputs_ = inputs ? cloneOf(inputs) : nullptr;
  midiOutputs_ = outputs ? cloneOf(outputs) : nullptr;
  getPatchbay()->setMidiEndpointMaps(midiInputs_, midiOutputs_);
}

void AppEngine::setupMidi(platform::MidiSystem& system) {
  const DomainScope scope(*this);
  midiInput_ = system.openInput(
      [](void* self, uint32_t tag, uint64_t hostNs, std::span<const uint8_t> bytes) {
        auto& engine = *static_cast<AppEngine*>(self);
        // Channel messages wait in the queue, with source and time, for readMidiQueue. System
        // messages skip it and count only if they come from the source that followSync chose; the
        // rest are dropped. An empty block fails the first test before its first byte is read.
        if (!bytes.empty() && bytes[0] < midi::kSystem) {
          engine.midiQueue_.write(tag, hostNs, bytes);
        } else if (tag == engine.syncSource_.load(std::memory_order_relaxed)) {
          engine.syncFollower_.bytesArrived(hostNs, bytes);
        }
      },
      this);
  // Has to follow the assignment: connecting does nothing while midiInput_ is null.
  connectMidiInputSources(true);
}

// Their messages bear the endpoint's unique id, never a pointer: some are still waiting when their device has gone.
void AppEngine::connectMidiInputSources(bool connect) {
  if (!midiInput_ || !midiInputs_) return;
  midiInputs_->forEach([&](Object*, Object* value) {
    const auto* endpoint = dynamic_cast<MidiEndpoint*>(value);
    if (!endpoint || !endpoint->address) return;
    if (!connect) return midiInput_->disconnect(endpoint->address);
    // The tag is the unique id, cast as in followSync, so that the callback can compare the two. A
    // failure is reported and the next endpoint still gets its turn.
    if (!midiInput_->connect(endpoint->address, uint32_t(endpoint->uniqueId)))
      error("MidiDomain  : error connecting MIDI Input!\n");
  });
}

music::SyncFollower& AppEngine::followSync(const MidiEndpoint* source) {
  syncSource_.store(source ? uint32_t(source->uniqueId) : 0, std::memory_order_relaxed);
  return syncFollower_;
}

void AppEngine::readMidiQueue() {
  // Bytes that make no event are dropped. The tag turns back into a signed id: -5 would travel as
  // 4294967291 and arrive as -5.
  midiQueue_.readAll([this](const MidiInputQueue::Message& message) {
    MidiEvent* event = MidiEvent::newBlankEvent(mm());
    if (event->fillFromMidiData(message.bytes()))
      getPatchbay()->queueMidiEvent(event, int(message.tag), getRenderContext());
  });
  if (const unsigned lost = midiQueue_.takeLost()) error("MidiDomain: midiInput queue overflow! (%u)\n", lost);
}

void AppEngine::handleMidiEnvironmentChanged(const ArrayList* news) {
  auto* inputs = news ? news->get<HashMap>(0) : nullptr;
  auto* outputs = news ? news->get<HashMap>(1) : nullptr;
  auto* spec = news ? news->get<PatchbaySpec>(2) : nullptr;
  // All or nothing: if one of the three is missing, the old devices stay.
  if (!inputs || !outputs || !spec) return;
  // Done while the old map is in place, since the new one may no longer name the sources that have
  // to be disconnected.
  connectMidiInputSources(false);
  midiInputs_ = inputs;
  midiOutputs_ = outputs;
  patchbaySpec_ = spec;
  getPatchbay()->setMidiEndpointMaps(inputs, outputs);
  connectMidiInputSources(true);
  // Needs the new maps and set-up from above. Ports that exist keep their old names here, so
  // takePortNames has to follow.
  setupMidiPorts(kInputPort);
  setupMidiPorts(kOutputPort);
  takePortNames(*patchbaySpec_, *getPatchbay());
  info("AppEngine.handleMidiEnvironmentChanged DONE\n");
}

}  // namespace quarlo_model
