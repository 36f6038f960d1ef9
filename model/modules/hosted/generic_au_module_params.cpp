// The unit's parameters as those of the module.
#include "model/modules/hosted/generic_au_module.h"
#include "model/rack/module/class_descriptions.h"
#include "model/runtime/kalei_domain.h"

namespace quarlo_module {

namespace {
// Set once a description lists the unit's parameters. setupAuParams tests it before each fill, so
// the same parameters are not added twice.
constexpr uint32_t kDescribesItsUnit = 8;  // a flag of a description

void printUnitParams(const ModuleMeta& meta, const platform::UnitFacts& facts) {
  quarlo_base::print("GenericAuModule.setupAuParams\nref str: %s\n.. numAllAuParams: %zu\n",
                     meta.refString->getCString(), facts.params.size());
  for (const platform::UnitParam& param : facts.params)
    quarlo_base::print(".. paramId: %u name: %s clump: %s AudioUnitParameterUnit: %d min: %f max: %f default: %f\n",
                       param.id, param.name.c_str(), param.group.empty() ? "none" : param.group.c_str(), param.kind,
                       param.min, param.max, param.initial);
}

// Adds a description for each named parameter at kFirstUnitParam plus the unit's own id: unit
// parameter 5 becomes kFirstUnitParam + 5, and getParamById and setParamById subtract the same
// offset. The map is set up last, when the list is complete.
void describeUnitIn(ModuleMeta* meta, const platform::UnitFacts& facts) {
  MemoryManager* mm = meta->mm();
  for (const platform::UnitParam& param : facts.params) {
    // A nameless parameter gets no description, though its value can still be reached by id.
    if (param.name.empty()) continue;
    ParamMeta* described = ParamMeta::newParamMeta(mm, param.name, GenericAuModule::kFirstUnitParam + param.id);
    if (!param.group.empty()) described->paramGroupName = String::newFromCString(mm, param.group);
    described->flags = kPfNoPreset | kPfQuiet | kPfNotify | kPfAssignable;
    described->subType = param.kind;
    described->minValue = param.min;
    described->maxValue = param.max;
    described->initialValue = param.initial;
    meta->addParamMeta(described);
  }
  // Nobody is to connect to an input that the unit doesn't have.
  if (PortMeta* input = meta->getPortMetaForParamId(GenericAuModule::kAudioIn); input && facts.inputs.empty())
    input->flags |= kPortHidden;
  meta->flags |= kDescribesItsUnit;
  meta->setupParamMetaMap();
}
}  // namespace

// Descriptions never change, so the first module of a unit registers a complete one in the place of the bare one.
void GenericAuModule::setupAuParams() {
  // Needs an open unit, as unit_ is used here without a test.
  const platform::UnitFacts& facts = unit_->facts();
  // Looked up again by reference string, because another module of the same unit may have
  // registered the complete description since this one got its pointer.
  const ModuleMeta* shared = lookupModuleMetaByRef(getSharedModuleMeta()->refString->view());
  if (!shared) return warn("GenAU: no mod meta!\n");
  if (!(shared->flags & kDescribesItsUnit)) {
    if (facts.params.empty()) error("GenAuMod.setupAuParams, no params!\n");
    const auto* domain = dynamic_cast<const KaleiDomain*>(Domain::current());
    if (domain && domain->getSettings().flag("PrintAuParamDetail").value_or(false)) printUnitParams(*shared, facts);
    const quarlo_base::HeapScope heap;
    auto* complete = cloneOf(shared);
    describeUnitIn(complete, facts);
    registerModuleMeta(complete);
    registerClassDescription(getTypeCode(), complete);
    shared = complete;
  }
  // Must be asked before setSharedModuleMeta changes one side of the comparison.
  const bool hasOwn = getModuleMeta() != getSharedModuleMeta();
  setSharedModuleMeta(shared);
  auto* own = hasOwn ? cloneOf(getModuleMeta()) : nullptr;
  // A module's own description that already lists the parameters is only cloned; filling it again
  // would double them.
  if (own && !(own->flags & kDescribesItsUnit)) describeUnitIn(own, facts);
  setCustomModuleMeta(own);
  initPorts(getEngineContext());
  setModuleMetaUpdated(true);
}

// The unit holds the values of its own parameters, so without a unit they read as 0. The index
// plays no part for them.
ParamValue GenericAuModule::getParamById(unsigned id, unsigned index) const {
  if (id < kFirstUnitParam) return ModuleType::getParamById(id, index);
  return unit_ ? unit_->param(id - kFirstUnitParam) : 0.f;
}

// The unit's parameters have no value per preset: any presetNum gives the present one.
ParamValue GenericAuModule::getParamByIdForPreset(unsigned id, unsigned index, unsigned presetNum) const {
  return id < kFirstUnitParam ? ModuleType::getParamByIdForPreset(id, index, presetNum) : getParamById(id, index);
}

// Without a unit the value is dropped, not kept for later.
void GenericAuModule::setParamById(unsigned id, unsigned index, ParamValue value, SetOptions options) {
  if (id < kFirstUnitParam) return ModuleType::setParamById(id, index, value, options);
  if (unit_) unit_->setParam(id - kFirstUnitParam, value.asFloat());
}

// A module from a file has no unit, so it has no values for ours.
void GenericAuModule::loadParamValuesFromModule(StandardModule* source) {
  // With unit_ null, setParamById ignores the unit's ids, so what the base class copies can't
  // change the sound of the open unit. The local pointer keeps the unit alive until it is put
  // back.
  std::shared_ptr<platform::Unit> spared = std::exchange(unit_, nullptr);
  ModuleType::loadParamValuesFromModule(source);
  unit_ = std::move(spared);
}

}  // namespace quarlo_module
