/*
 * Builds the menus that offer outside ports to modules and keeps them in step with the engine's
 * lists. A menu is made and filled when it is first asked for, then kept under its type, mode and
 * bus filter. A new list for a mode replaces the ports held for it and refills the menus of that
 * mode in place, so that those who hold a menu need no new object.
 */
#include "oc_ctl/base/port_menus.h"

#include <algorithm>

#include "model/rack/module/port_meta.h"

using quarlo_model::PortMeta;

const ui::Ref<KVMenu>& PortMenus::menuFor(PortType type, PortMode mode, bool withBuses) {
  const Key key{type, mode, withBuses};
  auto& menu = menus_[key];
  if (!menu) {
    menu = std::make_shared<KVMenu>(0, ui::Size{150, 15});
    fill(key, *menu);
  }
  return menu;
}

std::string PortMenus::nameOf(quarlo_primitive::PortRef ref) const {
  const auto ports = ports_.find(PortMode(ref.portMode));
  if (ports == ports_.end()) return {};
  const auto found = std::ranges::find(ports->second, ref, &Port::ref);
  return found == ports->second.end() ? "" : found->name;
}

void PortMenus::setPorts(PortMode mode, const quarlo_base::ArrayList& portMetas) {
  auto& ports = ports_[mode];
  ports.clear();
  // Entries that are no port or have no name are left out.
  for (const auto& item : portMetas)
    if (const auto* port = dynamic_cast<const PortMeta*>(item.get()); port && port->name)
      ports.push_back(
          {port->name->str(),
           {uint16_t(port->portType), uint16_t(mode), int16_t(port->portId), int16_t(port->patchbayLevel)},
           (port->flags & quarlo_model::kPortOffline) != 0,
           port->portSubType == quarlo_primitive::kPlainBus || port->portSubType == quarlo_primitive::kMixBus});
  for (const auto& [key, menu] : menus_)
    if (key.mode == mode) fill(key, *menu);
}

void PortMenus::fill(const Key& key, KVMenu& menu) const {
  menu.removeAllItems();
  const auto add = [&](const Port& port, int tag) {
    const auto item = menu.addItemWithTitle(port.name, tag);
    item->setObjectValue(std::make_shared<KMPortRef>(port.ref));
    item->setEnabled(!port.offline);
  };
  add({"None", {key.type, key.mode, 0, 0}, false, false}, 0);
  const auto ports = ports_.find(key.mode);
  if (ports == ports_.end()) return;
  for (const Port& port : ports->second) {
    if (port.ref.portType != key.type || (!key.withBuses && port.isBus)) continue;
    // It depends on neither position nor filter: port 3 with moduleId 0 gets 1 + 3 - 1000 = -996,
    // with buses listed or without.
    add(port, 1 + port.ref.portId - 1000 * (port.ref.moduleId + 1));  // the tag stays the port's
  }
}
