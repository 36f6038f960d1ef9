#pragma once
#include "model/rack/module/module.h"

namespace quarlo_model {

// The root of a module file: a known place for the module.
class ModuleWrapper : public Class<ModuleWrapper, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("mwrp"), "ModuleWrapper", "ModuleWrapper"};
  static ModuleWrapper* newModuleWrapper(MemoryManager* mm, Module* module) {
    ModuleWrapper* wrapper = make(mm);
    wrapper->module_ = module;
    return wrapper;
  }
  void fields(Fields& f) override {
    f.segment();
    f.ref(module_);
    f.requiredSoFar();
  }
  Object* clone() override { return newModuleWrapper(mm(), module_); }  // around the same module

  Module* getModule() const { return module_; }
  void setModule(Module* module) { module_ = module; }

 private:
  Ref<Module> module_;
};

}  // namespace quarlo_model
