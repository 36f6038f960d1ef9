/*
 * Finds the partners that a module could be connected to within its stack. One walk, search(),
 * goes from neighbour to neighbour in one direction and puts a question to each module; the public
 * searches differ in direction and question. The search by port kind also passes over modules that
 * would feed a module its own output.
 */
#include "model/rack/module/module_stack.h"

namespace quarlo_model {

int ModuleStack::getIndexForModule(const StandardModule* module) const {
  const int index = getModuleList()->indexOf(module);
  if (index < 0) error("Group.getIndexForModule, can't find srcModule index!\n");
  return index;
}

template <class Ask>
Port* ModuleStack::search(const StandardModule* from, int step, Ask ask) const {
  const ArrayList& modules = *getModuleList();
  const int start = getIndexForModule(from);
  if (start < 0) {
    warn("Group.searchForPort, invalid modId: %u\n", from->getModuleId());
    return nullptr;
  }
  // Begins beside the module, so it never finds itself. From index 2 of 5, step -1 asks 1 and 0,
  // step 1 asks 3 and 4.
  for (int i = start + step; i >= 0 && i < int(modules.size()); i += step) {
    const auto* module = as<StandardModule>(modules.get(size_t(i)));
    bool blocked = false;
    Port* port = module ? ask(*module, blocked) : nullptr;
    // The first port found ends the walk either way: if its module blocks, the answer is null and
    // not a port from farther off.
    if (port) return blocked ? nullptr : port;
  }
  return nullptr;
}

namespace {

// The one makes notes of control values, the other makes control values of notes.
bool wouldHearItself(const ModuleMeta& sender, const ModuleMeta& listener) {
  return sender.offersPort(kCvPort, kInputPort) && !sender.offersPort(kMidiPort, kInputPort) &&
         listener.offersPort(kCvPort, kOutputPort) && !listener.offersPort(kMidiPort, kOutputPort) &&
         !listener.offersPort(kAudioPort, kOutputPort);
}

// A sequence of gates makes it play, so it doesn't wait for those of a listener.
bool hasGates(const StandardModule& module) {
  for (unsigned i = 0; i < module.getNumPorts(kCvPort, kInputPort); ++i) {
    const Port* in = module.getPort(kCvPort, kInputPort, i);
    // Looks at the first connection of each control input only.
    const Port* source = in ? in->getConnectedPort(0) : nullptr;
    if (source && source->getPortMeta()->portSubType == kGateSignal) return true;
  }
  return false;
}

}  // namespace

Port* ModuleStack::searchForPort(const StandardModule* from, PortType type, unsigned subType, PortMode mode,
                                 const char* refString) const {
  return search(from, mode == kOutputPort ? -1 : 1, [&](const StandardModule& module, bool& blocked) -> Port* {
    if (refString && !module.getRefString()->equals(refString)) return nullptr;
    const ModuleMeta &own = *from->getModuleMeta(), &other = *module.getModuleMeta();
    // The roles follow the direction. When an output is wanted, the other module is the sender,
    // and gates that already drive it lift the ban; when an input is wanted, this module is the
    // sender and gates aren't considered.
    if (type == kMidiPort && (mode == kOutputPort ? wouldHearItself(other, own) && !hasGates(module)
                                                  : wouldHearItself(own, other)))
      return nullptr;
    blocked = module.isBlockerForPortSearch(type, subType, mode);
    return module.searchForPort(type, subType, mode);
  });
}

Port* ModuleStack::searchForConnectedPort(const StandardModule* from, const Port* port, unsigned subType) const {
  // Leaves the blocking flag alone, so only a port or the end of the list stops this search.
  return search(from, 1,
                [&](const StandardModule& module, bool&) { return module.searchForConnectedPort(port, subType); });
}

}  // namespace quarlo_model
