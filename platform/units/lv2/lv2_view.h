#pragma once
#include "platform/units/lv2/lv2_events.h"

namespace platform {

// What a plug-in's own editor gets of its unit. All of it outlives the editor.
struct Lv2Viewed {
  Unit& unit;
  const std::string& uri;
  LilvInstance* instance;
  std::span<const Lv2Port> ports;
  std::span<const std::atomic<float>> meters;  // by port: what the control outputs said last
  Lv2Urids& urids;
  Lv2Events& events;
  const void* options;
};

std::unique_ptr<UnitView> openLv2View(const Lv2Editor&, const Lv2Viewed&, UnitView::Place);  // null: it won't

}  // namespace platform
