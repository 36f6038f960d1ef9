#pragma once
#include "model/rack/composite/comp_mod_meta.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// A module that a CompModMeta describes. It keeps the values of its public parameters; nothing plays them.
class CompositeMod final : public Class<CompositeMod, StandardModule> {
 public:
  static constexpr ClassInfo kClass{typeCode("comp"), "CompositeMod", "CompMod"};
  static constexpr unsigned kPropUiBindings = 1018;
  static ModuleMeta* createModuleMeta(MemoryManager*, CompModMeta*);

  void fields(Fields& f) override {
    StandardModule::fields(f);
    f.segment();
  }
  Object* clone() override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
};

}  // namespace quarlo_module
