#pragma once
#include "model/rack/module/kalei_model_object.h"

namespace quarlo_model {

class ModuleStack;

// A module's place in the model: its id, its stack, its patchbay. Everything else that a module does is StandardModule.
class Module : public Class<Module, KaleiModelObject> {
 public:
  static constexpr ClassInfo kClass{typeCode("mod "), "Module", "Module"};
  void fields(Fields& f) override {
    KaleiModelObject::fields(f);
    f.segment();
    f.ref(ioConfig);
  }
  void subObjects(Fields& f) override {
    KaleiModelObject::subObjects(f);
    f.ref(ioConfig);
  }
  void init() { Entity::init(-1, kModuleEntity); }

  unsigned getModuleId() const { return getEntityId().id; }
  void setGroup(ModuleStack* group) { group_ = group; }
  ModuleStack* getGroup() const { return group_; }  // null outside a stack
  Patchbay* getPatchbay() const override;           // its own, else that of its stack
  void setSessionChanged();                         // its project has something to save

  // A module with buses of its own layout has a description of its own, under the type's reference string, a colon and
  // the module's id.
  static String* CreateCustomRefString(MemoryManager*, const String* refString, int moduleId);
  static bool IsCustomRefString(const String* refString) { return refString->hasChar(':'); }
  static String* GetBaseForCustomRefString(const String* refString);  // null: not a custom one
  static int GetSubtypeIdForCustomRefString(const String* refString);  // the number; -1: not a custom one

  std::string createExtraDataKey() const;  // its place in the state of a plug-in

  Ref<Object> ioConfig;  // the bus layout, for types that offer several

 private:
  ModuleStack* group_ = nullptr;
};

}  // namespace quarlo_model
