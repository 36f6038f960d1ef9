#pragma once
#include <functional>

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
    f.own(subModules_);
  }
  Object* clone() override;
  void removeFromDomain() override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;

  // In the dispatcher: copies of the library's prototypes, prepared to render, in a scope of their own.
  using FindPrototype = std::function<StandardModule*(std::string_view refString)>;
  void createSubModules(EngineContext*, const FindPrototype&);
  bool hasSubModules() const override { return true; }
  StandardModule* getSubModuleByTag(int tag) const;  // null: there is none
  void initProductionData() override;
  void deInitProductionData() override;

 private:
  template <class Visit>
  void forEachSubModule(Visit) const;

  Ref<ArrayList> subModules_;  // null until they are made
};

}  // namespace quarlo_module
