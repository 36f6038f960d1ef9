#pragma once
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"

namespace quarlo_model {

enum ParamType : uint32_t { kFloatParam = 0, kIntParam = 1, kPortRefListParam = 2 };

enum ParamFlag : uint32_t {
  kPfStatus = 0x1,      // a value that the module produces
  kPfAssignable = 0x4,  // in menus, on remotes, recorded as automation
  kPfNotify = 0x8,      // a set with notice calls paramWasSet()
  kPfKeep = 0x10,       // kept by resets and copies of all values
  kPfWillSet = 0x20,    // a set with notice calls paramWillBeSet()
  kPfList = 0x40,
  kPfStartsEmpty = 0x80,  // in a new preset
  kPfOneBased = 0x100,    // shown as the stored number plus one
  kPfQuiet = 0x400,       // not in the notice of all values
  kPfNoPreset = 0x1000,   // no offset, no value in presets; declared after all that have one
  kPfFromSubModule = 0x2000,
  kPfSingleConnection = 0x4000,
  kPfAllPresets = 0x8000,  // one value for all presets
  kPfRandomize = 0x10000,
  kPfAction = 0x20000,
  kPfRunState = 0x80000,
  kPfEditorSetting = 0x100000,
  // What a reset to the initial values leaves alone, and what is not copied from another module.
  kPfNeverReset = kPfStatus | kPfKeep | kPfQuiet | kPfAction | kPfRunState | kPfEditorSetting,
  kPfNeverCopied = kPfStatus | kPfKeep | kPfAction | kPfRunState,
};

// Describes one parameter of a module type.
class ParamMeta : public Class<ParamMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("prmm"), "ParamMeta", "PrmMeta"};
  static ParamMeta* newParamMeta(MemoryManager* mm, std::string_view name = {}, unsigned paramId = 0) {
    ParamMeta* meta = make(mm);
    if (!name.empty()) meta->displayName = String::newFromCString(mm, name);
    meta->paramId = paramId;
    return meta;
  }
  void fields(Fields&) override;
  void subObjects(Fields&) override;
  Object* clone() override { return copy(); }

  uint32_t getParamId() const { return paramId; }
  String* getDisplayName() const { return displayName; }
  String* getInternalName() const { return internalName ? internalName : displayName; }
  uint32_t getType() const { return type; }
  uint32_t getFlags() const { return flags; }
  bool has(ParamFlag flag) const { return flags & flag; }
  // Whether it plays or records, or where: neither an edit nor a setting. What the live sampler's zones and buffers
  // hold outside presets has the flag too.
  bool isRunState() const { return has(kPfRunState) && !has(kPfNoPreset); }
  // Carried out when it is set. The live sampler's buffers hold states that have the flag too.
  bool isOrder() const { return has(kPfAction) && !has(kPfNoPreset) && type == kIntParam; }
  uint32_t getNumIndexedItems() const { return numIndexedItems; }
  bool isIndexed() const { return numIndexedItems != 0; }
  int getOffset() const { return offset; }
  ParamValue getInitialValue() const { return initialValue; }

  float getMinValueAsFloat() const { return type == kPortRefListParam ? 0 : minValue.asFloat(); }
  float getMaxValueAsFloat() const { return maxValue.asFloat(); }
  float getDefaultValueAsFloat() const { return type == kPortRefListParam ? 0 : initialValue.asFloat(); }

  Ref<String> displayName, internalName, paramGroupName;
  uint32_t paramId = 0;
  uint32_t numIndexedItems = 0;  // 0: one value; n: a list of n
  uint32_t flags = 0;
  uint32_t type = kFloatParam;
  uint32_t subType = 0, extraFlags = 0;  // of a hosted unit's parameter
  uint32_t leadParamId = 0;
  ParamValue minValue = 0.f, maxValue = 1.f,
             initialValue = 0.f;  // for a port-reference list the minimum is the port's id
  int32_t offset = 0;             // among the preset parameters; -1: not in presets
  int32_t probabilityOfRnd = 100;
  bool perStep = false;  // a lane: it has as many items as its sequencer has steps. Of the type, so not in files
};

}  // namespace quarlo_model
