// The parameters of a stack that a plug-in shows to its host. They are numbered from 1 on.
#include "model/rack/document/group.h"
#include "model/rack/module/au_param_meta.h"

namespace quarlo_model {

void Group::buildAuParamMap() {
  auParamMap_ = ArrayList::newArray(mm(), 16);
  auParamMap_->add(AuParamMeta::newAuParamMeta(mm(), 0, 0, 0, nullptr));
  forEachModule([this](StandardModule* module) { module->addAuParamsToMap(auParamMap_); });
}

unsigned Group::getNumAuParams() const { return auParamMap_ ? unsigned(auParamMap_->size()) - 1 : 0; }

AuParamMeta* Group::getAuParamMeta(unsigned auParamId) const {
  return auParamMap_ && auParamId > 0 ? auParamMap_->get<AuParamMeta>(auParamId) : nullptr;
}

float Group::getAuParamValue(unsigned auParamId) const {
  const AuParamMeta* param = getAuParamMeta(auParamId);
  const StandardModule* module = param ? getModuleByModId(param->moduleId) : nullptr;
  return module ? module->getFloatParamById(param->getKaleidorumParamMeta()->paramId, param->paramIndex) : 0;
}

void Group::setAuParamValue(unsigned auParamId, float value) {
  const AuParamMeta* param = getAuParamMeta(auParamId);
  StandardModule* module = param ? getModuleByModId(param->moduleId) : nullptr;
  if (!module) return;
  const ParamMeta* meta = param->getKaleidorumParamMeta();
  module->setParamById(meta->paramId, param->paramIndex,
                       meta->type == kFloatParam ? ParamValue(value) : ParamValue(quarlo_primitive::clampToInt(value)));
}

}  // namespace quarlo_model
