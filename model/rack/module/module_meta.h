#pragma once
#include <utility>
#include <vector>

#include "model/rack/module/param_meta.h"
#include "model/rack/module/port_meta.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/hash_map.h"

namespace quarlo_model {

// Describes a module type: its names, parameters and ports. Read-only once it is built, so that every thread may use
// it.
//
// Three numberings rest on it: a parameter's id names it in all files, commands and mappings, for all module types; its
// offset is its place among the values of a preset, never stored; a port's id is its place among ports of its kind.
class ModuleMeta : public Class<ModuleMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("modm"), "ModuleMeta", "ModMeta"};
  static ModuleMeta* newModuleMeta(MemoryManager* mm) { return make(mm); }
  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void wasRead() override { setupParamMetaMap(); }
  Object* clone() override;

  String* getModuleTitle() const { return moduleTitle; }
  String* getShortName() const { return shortName; }
  String* getRefString() const { return refString; }  // the type in files: "Qz05_MonoNote"
  String* getInterfaceBuilderFilename() const { return interfaceBuilderFilename; }
  String* getControllerClassName() const { return controllerClassName; }
  ArrayList* getParamMetaList() const { return paramMetaList; }
  auto paramMetas() const { return paramMetaList->as<ParamMeta>(); }
  ArrayList* getPortMetaList() const { return portMetaList; }

  void addParamMeta(ParamMeta* meta) { paramMetaList->add(meta); }
  void addPortMeta(PortMeta* meta) { portMetaList->add(meta); }
  // For a type that comes in sizes: takes a port and its list of connections out. Such lists stand last in the table,
  // or the offsets of the rows after them would move.
  void removePort(unsigned paramId);
  void setupParamMetaMap();  // after the last parameter: numbers the offsets and makes them findable

  ParamMeta* getParamMetaForParamId(unsigned paramId) const;  // null: there is none
  int getOffsetForParamId(unsigned paramId) const;            // -1: none, or not in presets
  ParamMeta* getParamMetaByOffset(unsigned offset) const;
  PortMeta* getPortMetaForParamId(unsigned paramId) const;
  unsigned getNumPresetParams() const { return numPresetParams_; }
  unsigned numPortsOfTypeAndMode(PortType, PortMode) const;
  bool offersPort(PortType, PortMode) const;  // one that is not hidden

  struct IdAndIndex {
    uint32_t paramId, index;
  };
  const std::vector<IdAndIndex>& getRandomizationPairs() const { return randomizationPairs_; }

  // Parameters that older files know under another id.
  void setDeprecatedParamMapForParam(int oldId, int newId);
  int getDeprecatedParamMapForParam(int oldId) const;  // -1: not replaced

  Ref<String> moduleTitle, shortName, refString;
  Ref<String> interfaceBuilderFilename, controllerClassName;  // the panel's file and its editor
  Ref<String> routingIBFilename, routingCtlrClassName;        // of a second panel, if any
  Ref<ArrayList> paramMetaList, portMetaList;
  Ref<Object> compModMeta;
  uint32_t flags = 0;

  // What a module of this type starts with beyond the initial values of its parameters.
  struct Setting {
    uint32_t paramId, index;
    ParamValue value;
  };
  std::vector<Setting> settings;

 protected:
  void initSelf() override;

 private:
  Ref<HashMap> deprecatedParams_;
  unsigned numPresetParams_ = 0;
  std::vector<std::pair<uint32_t, ParamMeta*>> byId_;  // sorted
  std::vector<IdAndIndex> randomizationPairs_;
};

// The descriptions of all module types that this process knows, by reference string. They live as long as it does.
// Never from a thread that renders.
void registerModuleMeta(ModuleMeta*);
const ModuleMeta* lookupModuleMetaByRef(std::string_view refString);  // null: unknown
std::vector<const ModuleMeta*> registeredModuleMetas();

}  // namespace quarlo_model
