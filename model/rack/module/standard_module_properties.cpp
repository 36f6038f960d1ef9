/*
 * Gives access to a module's properties by id, with integers wrapped as objects. Ids that the
 * switch doesn't handle go to the evolution properties and from there to Module, so the more
 * specific class answers first.
 */
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/domain.h"

namespace quarlo_model {

Object* StandardModule::getProperty(unsigned id, int index, Object* arg) {
  const auto integer = [this](int value) { return Integer::newInteger(mm(), value); };
  switch (id) {
    case kPropParamMetaList:
      // A clone, so that a caller's changes don't reach the meta shared by the module's own
      // lookups.
      return getModuleMeta()->getParamMetaList()->clone();
    case kPropPortMetaList:
      return getModuleMeta()->getPortMetaList()->clone();
    case kPropModuleSize:
      return integer(int(moduleSize_));
    case kPropModuleError:
      return integer(moduleError_);
    case kPropMinimized:
      return integer(int(minimized_));
    case kPropParamDetailMap:
      return paramDetailMap_->clone();
    case kPropGeneratorAlgName:
      return cloneOf(generatorAlgName_);
    case kPropGeneratorSupportedAlgs:
      return supportedGeneratorAlgs();
    case kPropGeneratorAlgIndex:
      // A negative index, meaning none is selected, is reported as 0.
      return integer(std::max(0, generatorAlgIndex()));
  }
  // Null means that the id isn't an evolution property or has no value, and Module is asked next.
  if (Object* value = getEvolutionProperty(id, index)) return value;
  return Module::getProperty(id, index, arg);
}

void StandardModule::setProperty(unsigned id, int index, Object* value, Object* arg) {
  switch (id) {
    case kPropModuleSize:
      // A value that isn't an integer falls back to 0.
      moduleSize_ = uint32_t(integerOr(value, 0));
      return notifyProperty(id, value);
    case kPropModuleError:
      moduleError_ = integerOr(value, 0);
      return notifyProperty(id, value);
    case kPropMinimized:
      minimized_ = uint32_t(integerOr(value, 0));
      return;
    case kPropParamDetail:
      // An object of another type is ignored. The module keeps its own copy of the detail.
      if (auto* detail = ParamDetail::cast(value)) replaceParamDetailForParam(cloneOf(detail));
      return;
    case kPropAllParamsChanged:
      return setAllParamsChanged();
    case kPropGeneratorAlgName:
      // Null or an object of another type clears the name.
      generatorAlgName_ = dynamic_cast<String*>(value);
      return;
    case kPropGeneratorAlgIndex:
      return selectGeneratorAlg(integerOr(value, 0));
  }
  if (!setEvolutionProperty(id, index, value)) Module::setProperty(id, index, value, arg);
}

}  // namespace quarlo_model
