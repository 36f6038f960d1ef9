#pragma once
#include "model/rack/module/module_meta.h"
#include "model/runtime/primitive/boxes.h"

namespace quarlo_model {

class Binding;
class StandardModule;

// Ties a parameter that a composite module shows to one of a module inside it.
class CompParamMapping : public Class<CompParamMapping, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("cpmp"), "CompParamMapping", "CompParamMapping"};
  static CompParamMapping* newParamMapping(MemoryManager* mm, unsigned pubParamId, unsigned subModTag,
                                           unsigned subParamId);
  void fields(Fields& f) override {
    f.segment();
    f.u32(pubParamId);
    f.u32(subModTag);
    f.u32(subParamId);
    f.requiredSoFar();
  }
  Object* clone() override { return newParamMapping(mm(), pubParamId, subModTag, subParamId); }
  StandardModule* getSubModule() const { return subModule_; }  // not held, and not part of a copy
  void setSubModule(StandardModule* module) { subModule_ = module; }

  uint32_t pubParamId = 0, subModTag = 0, subParamId = 0;

 private:
  StandardModule* subModule_ = nullptr;
};

// One module inside a composite: its type, and the values that it starts with.
class SubModMeta : public Class<SubModMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("subm"), "SubModMeta", "PrmMeta"};
  static SubModMeta* newSubModMeta(MemoryManager*, const char* name, const char* refString, unsigned tag);
  void fields(Fields&) override;
  void wasRead() override {
    if (!paramValues_) initSelf();
  }
  Object* clone() override { return copy(); }

  void setValueForParamId(int paramId, ParamValue);
  ParamValue getValueForParamId(int paramId) const;  // integer 0: none is given

  Ref<String> name, refString;
  uint32_t flags = 0;
  uint32_t tag = 0;  // its name within the composite

 protected:
  void initSelf() override { paramValues_ = HashMap::newHashMap(mm()); }

 private:
  Ref<HashMap> paramValues_;
};

// Describes a module made of others.
class CompModMeta : public Class<CompModMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("cpmm"), "CompModMeta", "PrmMeta"};
  static CompModMeta* newCompModMeta(MemoryManager*, const char* displayName, const char* refString);
  void fields(Fields&) override;
  void wasRead() override;
  Object* clone() override { return copy(); }

  String* getInternalName() const { return internalName ? internalName : displayName; }
  void addParamMapping(unsigned pubParamId, unsigned subModTag, unsigned subParamId);
  ArrayList* getParamMapping(unsigned pubParamId) const { return paramMappings->get<ArrayList>(int(pubParamId)); }
  // Shows a parameter of a module inside, under an id of the composite's own.
  void copyParamFromModuleMeta(unsigned pubParamId, unsigned subParamId, const ModuleMeta&, unsigned subModTag);
  void addParamMetaToModuleMeta(ModuleMeta*) const;
  void addUiBinding(int tag, Binding*);

  Ref<String> displayName, internalName, refString, interfaceBuilderFilename, controllerClassName;
  Ref<ArrayList> subModMetaList, paramMetaList;
  Ref<HashMap> paramMappings, uiBindings;  // by public parameter id; by a control's tag
  uint32_t flags = 0;

 protected:
  void initSelf() override;
};

}  // namespace quarlo_model
