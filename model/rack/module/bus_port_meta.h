#pragma once
#include "model/rack/module/port_meta.h"

namespace quarlo_model {

// Describes a port that reads through to a sibling (see BusPort), and, in the lists of a patchbay, the port it stands
// for.
class BusPortMeta : public Class<BusPortMeta, PortMeta> {
 public:
  static constexpr ClassInfo kClass{typeCode("bspm"), "BusPortMeta", "BusPortMeta"};
  static BusPortMeta* newBusPortMeta(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    PortMeta::fields(f);
    f.segment();
    f.u32(linkedPortId);
    f.s32(linkedModuleId);
    f.requiredSoFar();
  }
  Object* clone() override { return copy(); }

  uint32_t linkedPortId = 0;
  int32_t linkedModuleId = 0;  // or a patchbay's level
};

}  // namespace quarlo_model
