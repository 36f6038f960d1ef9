/*
 * Builds a module's ports and keeps two records of its cables in step: port refs in parameter
 * lists, held per preset, and live connections between Port objects. Changes made here go to the
 * list first; updateConnections(paramId) then brings the port in line with it and tells partners,
 * module and group. On top of that, insert routing puts the module into an existing cable and
 * joins the ends again when it leaves. A move within the group needs willBeMoved before it and
 * wasMoved after it. The lookups find nothing until initPorts has run.
 */
#include "model/rack/module/module_stack.h"
#include "model/rack/port/bus_port.h"

namespace quarlo_model {

void StandardModule::initPorts(const EngineContext* context) {
  ports_.clear();
  for (const PortMeta* meta : getModuleMeta()->getPortMetaList()->as<PortMeta>()) {
    Port* port = dynamic_cast<const BusPortMeta*>(meta) ? BusPort::newBusPort(mm(), meta, 0, nullptr, context, this)
                                                        : Port::newPort(mm(), meta, 0, nullptr, context, this);
    // A port that the table has no place for is logged and left out; the loop goes on with the
    // others.
    if (!ports_.set(port)) error("StdMod.initPorts, no such port: %u.%u\n", meta->portType, meta->portId);
  }
}

Port* StandardModule::getPort(PortType type, PortMode mode, unsigned id) const {
  Port* port = ports_.get(type, mode, id);
  // Logged only when the module has no port at all of this type and mode. An unknown id among
  // existing ports gives null without a message.
  if (!port && ports_.list(type, mode).empty())
    error("StdMod.getPort None Found! module: %s type: %d mode: %d id: %u modId: %u\n", nameText(), type, mode, id,
          getModuleId());
  return port;
}

Port* StandardModule::getPortByParamId(unsigned paramId) const {
  const PortMeta* meta = getModuleMeta()->getPortMetaForParamId(paramId);
  // Null when the parameter doesn't belong to a port, so callers can pass any parameter id.
  return meta ? ports_.get(meta->getPortType(), meta->getPortMode(), meta->portId) : nullptr;
}

bool StandardModule::isPortConnected(PortType type, PortMode mode, unsigned id) const {
  const Port* port = ports_.get(type, mode, id);
  return port && port->isConnected();
}

bool StandardModule::canUseInputBufferForOutput(unsigned paramId) const {
  const Port* port = getPortByParamId(paramId);
  return port && port->canUseBufferForProcessing();
}

// Finding partners ---------------------------------------------------------------------------------------------------

void StandardModule::autoConnect() {
  const std::optional<InsertPorts> ports = insertPorts();
  if (!ports) return;
  autoConnectPortsAsInsertFX(ports->inParamId, ports->outParamId, ports->type, ports->subType);
  // Set even if no source was found, as the call above reports nothing back. A later wasMoved can
  // then try again at the new place.
  setIsAutoRouted(true);
}

void StandardModule::willBeMoved() {
  ports_.forEach([](Port& port) { port.orderWillChange(); });
}

void StandardModule::wasMoved() {
  const std::optional<InsertPorts> ports = insertPorts();
  // A user's own routing, with the flag cleared, is left alone, and so is a module whose cables
  // still fit its new place.
  if (!ports || !getIsAutoRouted() || isStillBetween(*ports)) return;
  // The old neighbours are joined first, so that the search in autoConnect meets a whole cable
  // that it can cut at the new place. The qualified name below bypasses any override.
  disconnectPortsAsInsertFX(ports->inParamId, ports->outParamId, false);
  StandardModule::autoConnect();
}

// It has only passed what its cables don't touch.
bool StandardModule::isStillBetween(const InsertPorts& ports) const {
  const Port *in = getPortByParamId(ports.inParamId), *out = getPortByParamId(ports.outParamId);
  // The source is looked up from the new place: being connected isn't enough, it must be to the
  // port that a fresh search would pick.
  const Port* source = getGroup()->searchForPort(this, ports.type, ports.subType, kOutputPort);
  if (!in || !out || !source || !in->isConnectedTo(source) || !out->isConnected()) return false;
  const int here = getGroup()->getIndexForModule(this);
  for (const Port* end : {in, out})
    for (unsigned i = 0; const Port* other = end->getConnectedPort(i); ++i)
      if (isNeighbour(*other) && (getGroup()->getIndexForModule(other->getModule()) < here) != (end == in))
        return false;
  return true;
}

bool StandardModule::isNeighbour(const Port& port) const {
  const StandardModule* other = port.getModule();
  return other && other != this && other->getGroup() == getGroup();
}

bool StandardModule::feedsEffect(const Port& input) const {
  const std::optional<InsertPorts> ports = isNeighbour(input) ? input.getModule()->insertPorts() : std::nullopt;
  // True just for the input that the neighbour itself names as its insert input, not for its other
  // inputs.
  return ports && ports->inParamId == input.getPortMeta()->paramId;
}

void StandardModule::updateAutoRoutedFlagOnParamChange(unsigned paramId) {
  const std::optional<InsertPorts> ports = insertPorts();
  // A module without insert ports loses the flag on any change; one that has them loses it only
  // when one of those two parameters changes.
  if (!ports || paramId == ports->inParamId || paramId == ports->outParamId) setIsAutoRouted(false);
}

Port* StandardModule::searchForPort(PortType type, unsigned subType, PortMode mode) const {
  return ports_.find(type, mode, [&](const Port& port) {
    // Hidden ports are never offered for automatic routing, though searchForConnectedPort below
    // still finds them.
    return !(port.getPortMeta()->flags & kPortHidden) && port.getPortMeta()->portSubType == subType;
  });
}

Port* StandardModule::searchForConnectedPort(const Port* other, unsigned subType) const {
  // A cable joins an output to an input, so the search covers the mode opposite to that of the
  // other port.
  return ports_.find(other->getPortType(), other->isInput() ? kOutputPort : kInputPort, [&](const Port& port) {
    return port.getPortMeta()->portSubType == subType && port.isConnectedTo(other);
  });
}

Port* StandardModule::autoConnectPort(unsigned paramId, PortType type, unsigned subType, PortMode mode) {
  Port* port = getGroup() ? getGroup()->searchForPort(this, type, subType, mode) : nullptr;
  if (!port) return nullptr;
  addPortRefParam(paramId, port->getPortRef());
  updateConnections(paramId);
  return port;
}

// Turns a cable A -> B into A -> this -> B. Without a cable to cut, it connects to the source and
// then looks for a free-standing input as the target. With no group or no source nothing changes.
void StandardModule::autoConnectPortsAsInsertFX(unsigned inParamId, unsigned outParamId, PortType type,
                                                unsigned subType) {
  if (!getGroup()) return;
  Port* source = getGroup()->searchForPort(this, type, subType, kOutputPort);
  if (!source) return;
  Port* target = getGroup()->searchForConnectedPort(this, source, subType);
  for (unsigned i = 0; !target && i < source->getNumConnectedPorts(); ++i)  // or an effect that stands above its source
    if (feedsEffect(*source->getConnectedPort(i))) target = source->getConnectedPort(i);
  if (target && source->getModule()) {  // in between
    const unsigned sourceParam = source->getPortMeta()->paramId;
    // The direct cable goes before the new ones are made; otherwise A would be heard at B both
    // directly and through this module. The ref is on the source's list, so its own module has to
    // remove it.
    source->getModule()->removePortRefParam(sourceParam, target->getPortRef());
    source->getModule()->updateConnections(sourceParam);
  }
  addPortRefParam(inParamId, source->getPortRef());
  updateConnections(inParamId);
  // Reached with no target when the source fed nothing suitable. The source's other cables then
  // stay as they are.
  if (!target) target = getGroup()->searchForPort(this, type, subType, kInputPort);
  if (!target) return;
  addPortRefParam(outParamId, target->getPortRef());
  updateConnections(outParamId);
}

// Whoever was heard through it is heard on. Cables to other stacks don't depend on its place, and go only with itself.
void StandardModule::disconnectPortsAsInsertFX(unsigned inParamId, unsigned outParamId, bool forGood) {
  const auto takeCables = [&](unsigned paramId) {
    // Partners are collected before anything is removed, since updateConnections changes the list
    // that getConnectedPort(i) walks through.
    std::vector<Port*, PoolAllocator<Port*>> others;
    const Port* port = getPortByParamId(paramId);
    for (unsigned i = 0; Port* other = port ? port->getConnectedPort(i) : nullptr; ++i)
      if (forGood ? other->getModule() != this : isNeighbour(*other)) others.push_back(other);
    for (const Port* other : others) removePortRefParam(paramId, other->getPortRef());
    updateConnections(paramId);
    return others;
  };
  // Both ends are taken off before any are joined. With A -> this -> B and C, sources is {A} and
  // targets {B, C}, and A then gets a ref to each of the two.
  const auto sources = takeCables(inParamId), targets = takeCables(outParamId);
  for (const Port* source : sources) {
    StandardModule* before = source->getModule();
    // A source without a module has no parameter list to write the new refs to.
    if (!before) continue;
    const unsigned paramId = source->getPortMeta()->paramId;
    // A target in the source's own module is skipped, so that closing the gap doesn't feed a
    // module back into itself.
    for (const Port* target : targets)
      if (target->getModule() != before) before->addPortRefParam(paramId, target->getPortRef());
    before->updateConnections(paramId);
  }
}

void StandardModule::autoConnectToPatchbayPort(unsigned paramId, PortType type, PortMode mode, unsigned portId) {
  const PortRef ref{type, mode, int16_t(portId), kEnginePatchbay};
  // The ref is put down only if the patchbay has such a port, so no list gets a ref that leads
  // nowhere.
  if (!getPatchbay() || !getPatchbay()->findPort(ref)) return;
  addPortRefParam(paramId, ref);
  updateConnections(paramId);
}

// Live connections ---------------------------------------------------------------------------------------------------

void StandardModule::updateConnections(unsigned paramId) {
  Port* port = getPortByParamId(paramId);
  // A false result ends it here: neither partners nor group are notified.
  if (!port || !port->updateConnections(getPortRefList(paramId))) return;
  // A partner that takes one connection only has just struck the former one off its list.
  for (unsigned i = 0; const Port* partner = port->getConnectedPort(i); ++i) {
    StandardModule* other = partner->getModule();
    // With fewer than two connections a partner has no former one to give up.
    if (!other || partner->getNumConnectedPorts() < 2) continue;
    const ParamMeta* list = other->getModuleMeta()->getParamMetaForParamId(partner->getPortMeta()->paramId);
    if (list && list->has(kPfSingleConnection)) other->updateConnections(list->paramId);
  }
  connectionsWereChanged(paramId);
  if (getGroup()) getGroup()->connectionsWereChanged(paramId);
}

void StandardModule::updateConnections() {
  if (isInRenderLoop()) forEachPortRefParam([this](unsigned paramId) { updateConnections(paramId); });
}

void StandardModule::shutdownConnections() {
  if (preparedFor_ != RenderSizes{})  // before that it has no ports
    forEachPortRefParam([this](unsigned paramId) {
      const ParamValueArray* refs = getPortRefList(paramId);  // a kit has lists for inputs that it lacks
      if (!getPortByParamId(paramId) && refs && refs->size())
        error("StdMod.removeAllConnections, null port, paramId: %u\n", paramId);
    });
  ports_.forEach([](Port& port) { port.disconnectAll(); });
}

// A connection made from the other side is put down on this one, too.
void StandardModule::portWasConnected(Port* own, Port* other) {
  // Parameter id 0 marks a port without a parameter, so there is no list to keep in step.
  const unsigned paramId = own->getPortMeta()->paramId;
  if (!paramId) return;
  const ParamValueArray* refs = getPortRefList(paramId);
  if (!refs) return error("StdMod: unexpected null pRefArray, paramId: %u\n", paramId);
  // The usual case when the connection was made from this module's own list.
  if (refs->contains(other->getPortRef())) return;
  warn("StdMod.portWasConnected, mod: %u paramId: %u port param NOT set, manually updating!\n", getModuleId(), paramId);
  const bool toOtherStack = other->getModule() && other->getModule()->getGroup() != getGroup();
  // With presets 0 to 2 and preset 1 current, a cable to another stack is put down in all three,
  // one within the group in preset 1 only. A partner without a module counts as the latter.
  for (unsigned n = 0; n < numPresets(); ++n)
    if (toOtherStack || n == currPresetNum()) addPortRefParamForPreset(paramId, other->getPortRef(), n, false);
}

void StandardModule::printConnections() const {
  quarlo_base::print("\nCONNS: %s modId: %u (all connections)\n", nameText(), getModuleId());
  ports_.forEach([](const Port& port) { port.printConnections(); });
  quarlo_base::print("<<<\n");
}

}  // namespace quarlo_model
