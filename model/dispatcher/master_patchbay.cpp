/*
 * Builds, updates, reads and writes the list of ports that the master patchbay offers: audio and
 * MIDI devices, and the buses. On first use the dispatcher reads the saved list or makes a default
 * one, fits it to the devices present, writes it back and keeps it. When the MIDI devices change,
 * it reads the file again, fits and saves the list in the same way, and then tells the engines,
 * the user interfaces and the remotes. Device names tie a saved port to its device.
 */
#include "model/dispatcher/master_patchbay.h"

#include <optional>

#include "model/dispatcher/dispatcher.h"
#include "model/engine/app_engine.h"
#include "model/media/files/file_header.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/rack/device/former_names.h"
#include "model/rack/port/engine_buses.h"
#include "model/runtime/base/text_stream.h"

namespace quarlo_model {

using quarlo_event::PropertyChangedMessage;

namespace {
PortSpec* newSpec(MemoryManager* mm, PortType type, PortMode mode, unsigned id, const std::string& name) {
  PortSpec* spec = PortSpec::newPortSpec(mm);
  spec->portType = type;
  spec->portMode = mode;
  spec->portId = id;
  spec->numChannels = type == kAudioPort ? 2 : 1;
  spec->patchbayLevel = quarlo_primitive::kEnginePatchbay;
  spec->name = String::newFromCString(mm, name);
  return spec;
}

void addBus(PatchbaySpec* spec, PortType type, unsigned id, const std::string& name, uint32_t subType) {
  PortSpec* bus = newSpec(spec->mm(), type, kBusPort, id, name);
  bus->portSubType = subType;
  spec->addPortSpec(bus);
}

// The file remembers devices for good, and there are only so many places. When all are taken, a newcomer gets that of
// the latest device that is gone: the early ones are the musician's own gear, the late ones programs that came by.
std::optional<size_t> placeForNewDevice(const ArrayList& known, const HashMap& present) {
  if (known.size() < kFirstBusPort) return known.size();
  // Goes from the last place down to 0, and ends without a result if each device is present. Were
  // there four places, with the devices of 1 and 2 gone, the answer would be 2. An entry that is
  // no port, or has no device name, counts as free.
  for (size_t place = known.size(); place--;) {
    const auto* port = known.get<PortSpec>(place);
    if (!port || !port->deviceName || !present.get(port->deviceName->view())) return place;
  }
  return {};
}

// What the user has called it stays.
void rename(PortSpec& port, const MidiEndpoint& device) {
  const auto newName = [&] { return String::newFromCString(port.mm(), device.deviceName->view()); };
  // The label follows the device only while it equals the old device name; a label of the user's
  // own differs and is kept. So the test must come before deviceName is replaced.
  if (port.name && port.name->equals(port.deviceName)) port.name = newName();
  port.deviceName = newName();
  port.uniqueId = device.uniqueId;
}

void createPortSpecsForMidiDevices(PatchbaySpec* spec, PortMode mode, const HashMap* endpoints) {
  ArrayList& known = *spec->getSpecList(mode, kMidiPort);
  while (known.size() > kFirstBusPort) known.removeItemAt(known.size() - 1);  // they never had a port
  const Ref<ArrayList> all = MidiEnvironment::sorted(spec->mm(), endpoints);
  for (size_t i = 0; i < all->size(); ++i) {
    const auto* endpoint = all->get<MidiEndpoint>(i);
    // The test also changes the list: a port known by a former name of the device is renamed
    // first, and then matches. Without that, the device would get a second port and lose its
    // connections.
    const bool isThere = std::ranges::any_of(known, [&](const Ref<Object>& item) {
      auto* port = dynamic_cast<PortSpec*>(item.get());
      if (!port || !port->deviceName) return false;
      if (isFormerName(port->deviceName->view(), endpoint->deviceName->view())) rename(*port, *endpoint);
      return port->deviceName->equals(endpoint->deviceName);
    });
    if (isThere) continue;
    const std::optional<size_t> place = placeForNewDevice(known, *endpoints);
    if (!place) {
      spec->error("Dispatcher, too many MIDI devices, no port for: %s\n", endpoint->deviceName->getCString());
      continue;
    }
    // The buses of a mixing host keep their numbers.
    const bool isBus = mode == kOutputPort && endpoint->portId >= int(kFirstBusPort);
    // A port's id is its place in the list, except for such a bus: it has the endpoint's id,
    // though its entry fills an ordinary place.
    PortSpec* port = newSpec(spec->mm(), kMidiPort, mode, isBus ? unsigned(endpoint->portId) : unsigned(*place),
                             endpoint->deviceName->str());
    port->deviceName = String::newFromCString(spec->mm(), endpoint->deviceName->view());
    port->uniqueId = endpoint->uniqueId;
    // While there is room, the place equals the size of the list and the port is added at the end.
    // Later it replaces the port of a device that is gone.
    known.set(*place, port);
  }
}

// Pairs of channels. Those that are there keep the names that the user gave them, and stay switched off.
void createAudioIOPortSpecs(PatchbaySpec* spec, PortMode mode, const platform::AudioDeviceDesc* device) {
  MemoryManager* mm = spec->mm();
  String* name = String::newFromCString(mm, device ? device->name : "Unknown");
  const unsigned channels = !device ? 2 : mode == kInputPort ? device->inputs : device->outputs;
  ArrayList* pairs = spec->getAudioSpecList(mode, name);
  if (pairs &&
      std::ranges::any_of(*pairs, [](const Ref<Object>& pair) { return !dynamic_cast<PortSpec*>(pair.get()); }))
    pairs->clear();  // a damaged file
  while (pairs && 2 * pairs->size() > channels + 1) pairs->removeItemAt(pairs->size() - 1);
  // Adds just the pairs that are missing. With 6 inputs and 2 stored pairs, first starts at 4 and
  // makes one pair, with id 2 and the name "In 5-6". If 4 pairs were stored, the loop above has
  // dropped the last, since 8 is more than 7. An odd last channel gets a pair too.
  for (unsigned first = pairs ? 2 * unsigned(pairs->size()) : 0; first < channels; first += 2) {
    PortSpec* pair =
        newSpec(mm, kAudioPort, mode, first / 2,
                (mode == kInputPort ? "In " : "Out ") + std::to_string(first + 1) + "-" + std::to_string(first + 2));
    pair->deviceName = String::newFromCString(mm, name->view());
    pair->deviceChannel = first;
    spec->addAudioSpec(mode, name, pair);
  }
  (mode == kInputPort ? spec->inputAudioDeviceInfo : spec->outputAudioDeviceInfo) = newInfoFor(mm, device);
}
}  // namespace

PatchbaySpec* createDefaultPatchbaySpec(MemoryManager* mm, const AudioDevices& audio) {
  PatchbaySpec* spec = PatchbaySpec::newPatchbaySpec(mm, quarlo_primitive::kEnginePatchbay);
  for (const PortMode mode : {kInputPort, kOutputPort}) {
    for (const auto* device : mode == kInputPort ? audio.inputs() : audio.outputs()) {
      // Taken before the port is added, so the ids count from 0 for each direction, in the order
      // of the devices.
      const auto id = unsigned(spec->getSpecList(mode, kAudioPort)->size());
      PortSpec* port = newSpec(mm, kAudioPort, mode, id, device->name);
      port->deviceName = String::newFromCString(mm, device->name);
      spec->addPortSpec(port);
    }
  }
  for (const char* name : {"Clock Bus A", "Clock Bus B", "Clock Bus C"})
    addBus(spec, kClockPort, 0, name, kPlainSignal);
  const struct {
    PortType type;
    const char* name;
    unsigned count;
  } kBuses[] = {{kCvPort, "CV Bus ", 16}, {kMidiPort, "MIDI Bus ", 8}, {kAudioPort, "Audio Bus ", 12}};
  // Ids count from 0 and names from 1: the CV buses run from id 0, "CV Bus 1", to id 15, "CV Bus
  // 16".
  for (const auto& bus : kBuses)
    for (unsigned i = 0; i < bus.count; ++i) addBus(spec, bus.type, i, bus.name + std::to_string(i + 1), kPlainBus);
  return spec;
}

void updateMasterPatchbaySpec(PatchbaySpec* spec, const MidiEnvironment& midi, const AudioDevices& audio) {
  createPortSpecsForMidiDevices(spec, kInputPort, midi.getMidiInputEndpointMap());
  createPortSpecsForMidiDevices(spec, kOutputPort, midi.getMidiOutputEndpointMap());
  // The main mix answers for both: a list that has it gets neither again. A new default list has
  // no mix buses, and receives them here.
  if (!spec->getPortSpec(kBusPort, kAudioPort, kMainMixPort)) {
    addBus(spec, kAudioPort, kMainMixPort, "Main Mix", kMixBus);
    addBus(spec, kAudioPort, kAltMixPort, "Alt Mix", kMixBus);
  }
  createAudioIOPortSpecs(spec, kInputPort, audio.getInput());
  createAudioIOPortSpecs(spec, kOutputPort, audio.getOutput());
}

PatchbaySpec* readMasterPatchbaySpec(MemoryManager* mm, const std::string& path) {
  if (!platform::factsOf(path).exists) return nullptr;
  quarlo_base::TextFileObjectInputStream stream(mm, path);
  if (stream.readMagicNumber() != KaleiFileUtils::getPatchbaySetupMagicCode()) {
    quarlo_base::print("Dispatcher: illegal magic number for file!\n");
    return nullptr;
  }
  PatchbaySpec* spec = nullptr;
  // Reads on to the end. Objects of other classes, such as the file header, are passed over, and
  // if there are several patchbays the last one counts. With none the result is null, as for a
  // file that does not exist.
  while (Object* object = stream.readObject())
    if (auto* found = dynamic_cast<PatchbaySpec*>(object)) spec = found;
  return spec;
}

bool writeMasterPatchbaySpec(PatchbaySpec* spec, const std::string& path, unsigned productVersion) {
  if (path.empty()) return false;
  quarlo_base::TextFileObjectOutputStream out(path);
  out.writeMagicNumber(KaleiFileUtils::getPatchbaySetupMagicCode());
  // The magic number must stay in front, because the reader checks it before it reads any object.
  out.writeObject(FileHeader::newFileHeader(spec->mm(), FileHeader::kPartVersion, productVersion));
  out.writeObject(spec);
  // Whether the writing worked is known only after closing, so the result is taken from here.
  const int failure = out.close();
  if (failure) spec->error("Dispatcher, %s: error %d\n", path.c_str(), failure);
  return !failure;
}

// The dispatcher's own ------------------------------------------------------------------------------------------------

PatchbaySpec* Dispatcher::getMasterPatchbaySpec() {
  // Later calls get the same object, without another look at the file or the devices.
  if (patchbaySpec_) return patchbaySpec_;
  const std::string path = KaleiFileUtils::getPathnameForPatchbaySetup();
  patchbaySpec_ = readMasterPatchbaySpec(mm(), path);
  if (!patchbaySpec_) patchbaySpec_ = createDefaultPatchbaySpec(mm(), audioDevices_);
  updateMasterPatchbaySpec(patchbaySpec_, midi_, audioDevices_);
  writeMasterPatchbaySpec(patchbaySpec_, path);
  return patchbaySpec_;
}

void Dispatcher::handleMidiEnvironmentChanged() {
  // Comes first: the update below compares the ports with the endpoints read here, and the same
  // maps go out in the messages.
  midi_.readMidiEnvironment(mm());
  // The user may have edited the patchbay since: the file knows.
  if (PatchbaySpec* saved = readMasterPatchbaySpec(mm(), KaleiFileUtils::getPathnameForPatchbaySetup()))
    patchbaySpec_ = saved;
  updateMasterPatchbaySpec(patchbaySpec_, midi_, audioDevices_);
  writeMasterPatchbaySpec(patchbaySpec_, KaleiFileUtils::getPathnameForPatchbaySetup());
  const auto tell = [this](Object* value) {
    return PropertyChangedMessage::newMsg(mm(), getEntityId(), {}, kMidiEnvironment, nullptr, value);
  };
  // The order is fixed: input endpoints, output endpoints, patchbay. Engines get this list, while
  // user interfaces get the same kind of message with no value, as a mere sign that something
  // changed.
  ArrayList* news = ArrayList::newArray(mm(), 3);
  for (Object* part :
       std::initializer_list<Object*>{midi_.getMidiInputEndpointMap(), midi_.getMidiOutputEndpointMap(), patchbaySpec_})
    news->add(part);
  sendMessageToAllEngines(tell(news));
  sendMessageToAllUiDomains(tell(nullptr));
  remotes_.midiDevicesChanged(midi_.getMidiInputEndpointMap(), midi_.getMidiOutputEndpointMap());
}

}  // namespace quarlo_model
