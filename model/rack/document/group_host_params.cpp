// The parameters of a stack that a plug-in shows to its host. They are numbered from 1 on.
#include "model/rack/document/group.h"
#include "model/rack/module/au_param_meta.h"

namespace quarlo_model {

// The entry added first is a placeholder at index 0, so a parameter's id is also its index in the
// list and id 0 can stand for no parameter. The modules are asked in forEachModule() order, which
// therefore decides the ids the host sees.
void Group::buildAuParamMap() {
  auParamMap_ = ArrayList::newArray(mm(), 16);
  auParamMap_->add(AuParamMeta::newAuParamMeta(mm(), 0, 0, 0, nullptr));
  forEachModule([this](StandardModule* module) { module->addAuParamsToMap(auParamMap_); });
}

// The placeholder is not counted: a list of 4 entries gives 3 parameters, with ids 1 to 3. Before
// the map is built the answer is 0.
unsigned Group::getNumAuParams() const { return auParamMap_ ? unsigned(auParamMap_->size()) - 1 : 0; }

AuParamMeta* Group::getAuParamMeta(unsigned auParamId) const {
  return auParamMap_ && auParamId > 0 ? auParamMap_->get<AuParamMeta>(auParamId) : nullptr;
}

// Index 0 is not refused here as it is in getAuParamMeta(); it gives the placeholder.
AuParamMeta* Group::getAuParamMetaByIndex(unsigned index) const {
  return auParamMap_ ? auParamMap_->get<AuParamMeta>(index) : nullptr;
}

// The id leads to a module id, and the module is looked up anew on each call. An unknown id or a
// module that is gone reads as 0.
float Group::getAuParamValue(unsigned auParamId) const {
  const AuParamMeta* param = getAuParamMeta(auParamId);
  const StandardModule* module = param ? getModuleByModId(param->moduleId) : nullptr;
  if (!module) return 0;
  const ParamMeta* meta = param->getKaleidorumParamMeta();
  if (!meta) error("Group.getAuParamValue, no param meta!\n");
  return meta ? module->getFloatParamById(meta->paramId, param->paramIndex) : 0;
}

void Group::setAuParamValue(unsigned auParamId, float value) {
  const AuParamMeta* param = getAuParamMeta(auParamId);
  StandardModule* module = param ? getModuleByModId(param->moduleId) : nullptr;
  const ParamMeta* meta = module ? param->getKaleidorumParamMeta() : nullptr;
  if (!meta) return;
  // Float parameters take the host's value as it is; the other types get it clamped to an integer
  // first.
  module->setParamById(meta->paramId, param->paramIndex,
                       meta->type == kFloatParam ? ParamValue(value) : ParamValue(quarlo_primitive::clampToInt(value)),
                       {.origin = Origin::kPlayed});
}

void Group::saveExtraAuPresetData(platform::PropertyList& data) {
  forEachModule([&](StandardModule* module) { module->saveExtraAuPresetData(data); });
}

void Group::restoreExtraAuPresetData(const platform::PropertyList& data) {
  forEachModule([&](StandardModule* module) { module->restoreExtraAuPresetData(data); });
}

}  // namespace quarlo_model
