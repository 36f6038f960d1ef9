#pragma once
#include <array>

#include "model/rack/port/port.h"

namespace quarlo_model {

// The ports of a module or a patchbay, by type, mode and number.
class PortTable {
 public:
  static constexpr unsigned kNumTypes = 7, kMaxPortId = 1023;
  using List = std::vector<Ref<Port>, PoolAllocator<Ref<Port>>>;  // by number, with gaps

  // False when the description's numbers, which may come from a file, are out of range.
  bool set(Port* port) {
    const PortMeta& meta = *port->getPortMeta();
    if (meta.portType >= kNumTypes || meta.portId > kMaxPortId) return false;
    List& ports = lists_[index(meta.getPortType(), meta.getPortMode())];
    if (ports.size() <= meta.portId) ports.resize(meta.portId + 1);
    ports[meta.portId] = port;
    return true;
  }
  const List& list(PortType type, PortMode mode) const {
    static const List none;
    return type < kNumTypes ? lists_[index(type, mode)] : none;
  }
  Port* get(PortType type, PortMode mode, unsigned id) const {
    const List& ports = list(type, mode);
    return id < ports.size() ? ports[id].get() : nullptr;
  }
  template <class Matches>
  Port* find(PortType type, PortMode mode, Matches matches) const {
    for (const Ref<Port>& port : list(type, mode))
      if (port && matches(*port)) return port;
    return nullptr;
  }
  template <class Visit>
  void forEach(Visit visit) const {
    for (const List& ports : lists_)
      for (const Ref<Port>& port : ports)
        if (port) visit(*port);
  }
  void clear() {
    for (List& ports : lists_) ports.clear();
  }
  void fields(Fields& f) {
    for (List& ports : lists_)
      for (Ref<Port>& port : ports) f.own(port);
  }

 private:
  static size_t index(PortType type, PortMode mode) { return type + (mode == kInputPort ? 0 : kNumTypes); }
  std::array<List, 2 * kNumTypes> lists_;
};

}  // namespace quarlo_model
