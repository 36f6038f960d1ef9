#pragma once
#include <map>
#include <string>
#include <vector>

#include "model/runtime/base/array_list.h"
#include "model/runtime/primitive/port_ref.h"
#include "views/kv_menu.h"

// A port as the value of a menu's item. All that name no port are the same.
struct KMPortRef : KVObject {
  using PortRef = quarlo_primitive::PortRef;
  explicit KMPortRef(PortRef ref) : ref(ref) {}
  bool isEqual(const KVObject& other) const override {
    const auto* port = dynamic_cast<const KMPortRef*>(&other);
    return port && (port->ref == ref || !(namesPort(port->ref) || namesPort(ref)));
  }
  const PortRef ref;
};

// What modules may be connected to outside their stack: the ports of devices, and the buses. A menu stays the same
// object while ports come and go, so that whoever shows it is always up to date.
class PortMenus {
 public:
  using PortType = quarlo_primitive::PortType;
  using PortMode = quarlo_primitive::PortMode;

  // Mode kOutputPort: what can be heard; kInputPort: what can be played to. The first item, "None", disconnects.
  const ui::Ref<KVMenu>& menuFor(PortType, PortMode, bool withBuses = true);
  std::string nameOf(quarlo_primitive::PortRef) const;               // empty: no such port
  void setPorts(PortMode, const quarlo_base::ArrayList& portMetas);  // as the engine lists them

 private:
  struct Key {
    PortType type;
    PortMode mode;
    bool withBuses;
    auto operator<=>(const Key&) const = default;
  };
  struct Port {
    std::string name;
    quarlo_primitive::PortRef ref;
    bool offline, isBus;
  };
  void fill(const Key&, KVMenu&) const;
  std::map<Key, ui::Ref<KVMenu>> menus_;
  std::map<PortMode, std::vector<Port>> ports_;
};
