/*
 * Holds the entries from which a menu of ports is built as a tree, where a heading leads to
 * further entries through its submenu.
 */
#pragma once
#include "model/rack/module/port_meta.h"
#include "model/runtime/base/array_list.h"

namespace quarlo_model {

// An entry of a menu of ports: a module's port, or a heading with the entries below it.
class PortMenuItem : public Class<PortMenuItem, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("ptmi"), "PortMenuItem", "PortMenuItem"};
  static PortMenuItem* newItem(MemoryManager* mm, String* longName, String* shortName, int moduleId, PortMeta* port) {
    PortMenuItem* item = make(mm);
    item->longName = longName;
    item->shortName = shortName;
    item->moduleId = moduleId;
    item->portMeta = port;
    return item;
  }
  // Makes a heading: the names, the port and the submenu stay null and moduleId stays 0. The
  // caller attaches the submenu afterwards, since neither factory fills it.
  static PortMenuItem* newItem(MemoryManager* mm, String* title) {
    PortMenuItem* item = make(mm);
    item->title = title;
    return item;
  }
  // The order here differs from that of the declarations: title comes after portMeta.
  void fields(Fields& f) override {
    f.segment();
    f.ref(longName);
    f.ref(shortName);
    f.s32(moduleId);
    f.ref(portMeta);
    f.ref(title);
    f.ref(submenu);
    f.requiredSoFar();
  }
  Object* clone() override { return copy(); }

  Ref<String> longName, shortName, title;
  int32_t moduleId = 0;
  Ref<PortMeta> portMeta;
  Ref<quarlo_base::ArrayList> submenu;
};

}  // namespace quarlo_model
