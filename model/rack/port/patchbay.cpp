/*
 * Turns the numbers in a PortRef into ports and modules, and passes the work of each pass on to
 * the ports of one level. Lookups of modules and of references climb the chain of parents, while
 * getPort() and the rendering calls stay on this level. The buffers made in reinitializeBuffers()
 * are the silence that Port::source() gives to inputs without a cable. MIDI ports are tied to
 * devices through two maps by name, and queueMidiEvent() then finds the ports by the id of their
 * endpoint.
 */
#include "model/rack/port/patchbay.h"

#include "model/rack/device/midi_direct_port.h"
#include "model/rack/module/standard_module.h"
#include "model/rack/port/bus_port.h"

namespace quarlo_model {

Patchbay* Patchbay::newPatchbay(MemoryManager* mm, const EngineContext* context, Patchbay* parent, int level) {
  Patchbay* patchbay = make(mm);
  patchbay->parent_ = parent;
  patchbay->level_ = level;
  patchbay->reinitializeBuffers(context);
  return patchbay;
}

// The parent and the modules are left out: they are bare pointers, so each has to be taken out or
// replaced before its target goes.
void Patchbay::fields(Fields& f) {
  ports_.fields(f);
  for (auto& buffer : zeroBuffers_) f.own(buffer);
  f.own(midiInputs_);
  f.own(midiOutputs_);
}

void Patchbay::reinitializeBuffers(const EngineContext* context) {
  for (const PortType type : {kCvPort, kMidiPort, kClockPort})
    zeroBuffers_[type] = MediaBuffer::newBuffer(mm(), type, EngineContext::getElementSizeForType(type),
                                                context->getBufferLengthForType(type));
  // Two channels, whatever the input that reads it has; Port::applyVolume() works on the smaller
  // count of the two sides.
  zeroBuffers_[kAudioPort] = MediaBufferAudio::newBuffer(mm(), context->audioBufferLength, 2);
  // Each port makes a new buffer as well, so a buffer pointer from before this call may no longer
  // be the one that the port uses.
  ports_.forEach([&](Port& port) { port.reinitializeBuffers(context); });
}

MediaBuffer* Patchbay::zeroBufferForType(PortType type) const {
  // The array ends with kClockPort; a type beyond it gets null here instead of a read past the
  // end.
  return type < std::size(zeroBuffers_) ? zeroBuffers_[type].get() : nullptr;
}

Patchbay* Patchbay::getParent(int level) {
  for (Patchbay* p = this; p; p = p->parent_)
    if (p->level_ == level) return p;
  return nullptr;
}

void Patchbay::addModule(StandardModule* module) { modules_[module->getModuleId()] = module; }

void Patchbay::removeModule(StandardModule* module) {
  // Another module may have registered under the same id since, and its entry has to stay. If the
  // match comes from a parent, nothing happens, because erase() looks at this level only.
  if (findModule(module->getModuleId()) == module) modules_.erase(module->getModuleId());
}

StandardModule* Patchbay::findModule(unsigned moduleId) const {
  // The nearest level wins when an id is known at more than one.
  for (const Patchbay* p = this; p; p = p->parent_)
    if (const auto found = p->modules_.find(moduleId); found != p->modules_.end()) return found->second;
  return nullptr;
}

void Patchbay::addPort(Port* port) {
  const PortMeta& meta = *port->getPortMeta();
  if (ports_.get(meta.getPortType(), meta.getPortMode(), meta.portId))
    warn("Patchbay.addPort, existing port! portId = %u\n", meta.portId);
  if (!ports_.set(port)) error("Patchbay.addPort, no such port: %u.%u\n", meta.portType, meta.portId);
}

Port* Patchbay::getPort(PortType type, PortMode mode, unsigned id) const {
  // Only an empty list is reported here. An unknown id in a list that has ports is left to the
  // answer of the table, so callers have to be ready for null.
  if (ports_.list(type, mode).empty())
    error("Patchbay.getPort type: %d mode: %d id: %u modId: %d\n", type, mode, id, level_);
  return ports_.get(type, mode, id);
}

Port* Patchbay::searchForPort(PortType type, unsigned subType, PortMode mode) const {
  return ports_.find(type, mode, [&](const Port& port) { return port.getPortMeta()->portSubType == subType; });
}

Port* Patchbay::findPort(PortRef ref) const {
  // A positive moduleId is a module, zero or less is the level of a patchbay: 12 goes to
  // findModule(), 0 to the nearest patchbay whose level is 0. Levels therefore must not be
  // positive, or no reference could reach their ports. A module that is not found gives null
  // without a message.
  if (ref.moduleId > 0) {
    const StandardModule* module = findModule(unsigned(ref.moduleId));
    return module ? module->getPort(PortType(ref.portType), PortMode(ref.portMode), unsigned(ref.portId)) : nullptr;
  }
  for (const Patchbay* p = this; p; p = p->parent_)
    if (p->level_ == ref.moduleId)
      return p->getPort(PortType(ref.portType), PortMode(ref.portMode), unsigned(ref.portId));
  error("Patchbay, no patchbay found, level: %d\n", ref.moduleId);
  return nullptr;
}

void Patchbay::preRender(RenderContext* context) {
  ports_.forEach([&](Port& port) { port.preRender(context); });
}

void Patchbay::postRender(RenderContext* context) {
  ports_.forEach([&](Port& port) { port.postRender(context); });
}

void Patchbay::setMidiEndpointMaps(HashMap* inputs, HashMap* outputs) {
  midiInputs_ = inputs;
  midiOutputs_ = outputs;
}

void Patchbay::queueMidiEvent(MidiEvent* event, int uniqueId, RenderContext* context) {
  for (const Ref<Port>& item : ports_.list(kMidiPort, kOutputPort)) {
    auto* port = dynamic_cast<MidiDirectPort*>(item.get());
    if (!port || !port->getMidiInputEndpoint() || port->getMidiInputEndpoint()->uniqueId != uniqueId) continue;
    // The buffer has to fit this pass before receive() compares the frame with the number of
    // active elements.
    port->getOwnBuffer()->adjustBuffers(*context);
    // A clone for each port: events of one frame are chained through their next pointers, so one
    // event can't stand in the slots of two ports.
    port->receive(cloneOf(event), 0);
  }
}

void Patchbay::setMidiDeviceName(PortRef device, const String* name) {
  const PortMode here = device.portMode == kInputPort ? kOutputPort : kInputPort;
  if (auto* port = dynamic_cast<MidiDirectPort*>(getPort(PortType(device.portType), here, unsigned(device.portId))))
    updateMidiDirectPortDeviceName(port, name);
}

void Patchbay::updateMidiDirectPortDeviceName(MidiDirectPort* port, const String* name) {
  // Three outcomes: a null name gives null, which detaches the port; a known name gives its
  // endpoint; with an unknown name, or without a map, the port keeps what it has.
  const auto find = [&]<class T>(const HashMap* endpoints, T* there) {  // an unknown name changes nothing
    T* endpoint = name && endpoints ? endpoints->get<T>(name) : nullptr;
    if (name && !endpoint)
      error("Patchbay.updateMidiDirectPortDeviceName, dev: %s, no endpoint found!\n", name->getCString());
    return name && !endpoint ? there : endpoint;
  };
  // What an input collects here goes out to a device, so it takes an output endpoint; for an
  // output it is the other way round.
  if (port->isInput()) {
    port->setMidiOutputEndpoint(find(midiOutputs_, port->getMidiOutputEndpoint()));
  } else {
    port->setMidiInputEndpoint(find(midiInputs_, port->getMidiInputEndpoint()));
  }
}

void Patchbay::createPortAndParamMetaLists(PortMode mode, ArrayList* ports, ArrayList* params) const {
  // The order of the lists: by kind first, and within a kind from this level upwards, so a
  // parent's MIDI devices come before this level's audio devices. Clock and CV are in the table as
  // buses only; other ports of these types are not listed.
  constexpr struct {
    PortType type;
    bool bus;
  } kOrder[] = {{kMidiPort, false}, {kAudioPort, false}, {kClockPort, true},
                {kCvPort, true},    {kMidiPort, true},   {kAudioPort, true}};
  for (const auto [type, bus] : kOrder)
    for (const Patchbay* p = this; p; p = p->parent_) p->createMetaForTypeAndMode(type, mode, bus, ports, params);
}

void Patchbay::createMetaForTypeAndMode(PortType type, PortMode mode, bool bus, ArrayList* ports,
                                        ArrayList* params) const {
  for (const Ref<Port>& port : ports_.list(type, mode)) {
    // The table may have gaps between its ports.
    if (!port || bus != (dynamic_cast<BusPort*>(port.get()) != nullptr)) continue;
    const PortMeta& meta = *port->getPortMeta();
    BusPortMeta* description = BusPortMeta::newBusPortMeta(mm());
    description->name = String::newFromCString(mm(), port->nameText());
    description->portType = type;
    description->portMode = mode;
    description->portId = description->linkedPortId = meta.portId;
    description->portSubType = meta.portSubType;
    description->numChannels = meta.numChannels;
    description->paramId = meta.paramId;
    description->patchbayLevel = description->linkedModuleId = level_;
    description->flags = port->isOffline() ? uint32_t(kPortOffline) : 0;
    ports->add(description);

    // One entry for each port in both lists, so that equal positions belong together if the lists
    // came in with equal lengths.
    ParamMeta* param = ParamMeta::newParamMeta(mm(), port->nameText(), meta.paramId);
    param->flags = kPfList | kPfStartsEmpty;
    param->numIndexedItems = 1;
    param->type = kPortRefListParam;
    // Carries the number of the port, not a limit: port 100 gives a minimum of 100 beside a
    // maximum of 0.
    param->minValue = int(meta.portId);
    param->maxValue = param->initialValue = 0;
    params->add(param);
  }
}

}  // namespace quarlo_model
