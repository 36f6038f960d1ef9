/*
 * Keeps the controls for a modulation target consistent with each other: the module decides which
 * parameters are offered, and the parameter decides the elements and the range. KCParamModHelper
 * does the filling, for the dialog that adds a modulation and for ModTarget, which ties it to the
 * stored parameters of an editor. ModTarget receives parameter changes and new module lists, and
 * both can end in showParam. The helper finds modules through its stack; without one the parameter
 * button gets a null menu and a nonzero parameter is not shown.
 */
#include "oc_ctl/editors/cv/kc_param_mod_helper.h"

#include <cmath>

#include "model/rack/module/param_meta.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "views/kv_label.h"

using quarlo_model::ParamMeta;

void KCParamModHelper::updateViewsForModuleId(int moduleId, KVMenuButton& module, KVMenuButton& param) const {
  if (module.selectedItemTag() != moduleId) module.selectItemWithTag(moduleId);
  const auto editor = stack_ ? stack_->getModuleCtlrForModId(moduleId) : nullptr;
  param.setKVMenu(editor ? editor->getParamMenu() : nullptr);
}

bool KCParamModHelper::updateViewsForParamId(int paramId, int index, const Views& views, Range range) const {
  // No parameter puts the range back to 0 to 1, whatever Range says. A caller that wants stored
  // values kept has to show them again, as ModTarget::showParam does.
  if (paramId == 0) {
    views.param.selectItemWithTag(0);
    for (KVNumberBox* box : {&views.min, &views.max}) box->setMode(KVView::Decimal);
    views.min.setFloatValue(0);
    views.max.setFloatValue(1);
    return false;
  }
  const int moduleId = views.module.selectedItemTag();
  const auto editor = stack_ && moduleId ? stack_->getModuleCtlrForModId(moduleId) : nullptr;
  const ParamMeta* meta = editor ? editor->paramMetaForParamId(paramId) : nullptr;
  if (!meta) {
    if (stack_)
      stack_->debug(moduleId ? "KCParamModCtlr, paramId menu set, paramId: %d, no paramMeta!\n"
                             : "KCParamModCtlr, paramId menu set, but no legal module! paramId: %d\n",
                    paramId);
    return false;
  }
  if (views.param.selectedItemTag() != paramId) views.param.selectItemWithTag(paramId);
  const int elements = editor->getNumIndexedValuesForParamId(paramId);
  // The box counts from 1, so 16 elements give a top of 16. A parameter without elements gets the
  // single position 1.
  views.index.setMaxValue(float(std::max(elements, 1)));
  if (elements == 0) views.index.setIntValue(1);
  float min = 0, max = 1;
  editor->getMinMaxValuesForParamId(paramId, index, min, max);
  updateNumBoxesForParamMeta(*meta, min, max, views.min, views.max, range);
  return elements > 0;
}

void KCParamModHelper::updateNumBoxesForParamMeta(const ParamMeta& meta, float min, float max, KVNumberBox& minBox,
                                                  KVNumberBox& maxBox, Range range) {
  const bool whole = meta.type == quarlo_model::kIntParam;
  // Parameters that are neither whole nor float leave the boxes as they are.
  if (!whole && meta.type != quarlo_model::kFloatParam) return;
  // A one-based parameter has its range shifted for display: 0 to 15 becomes 1 to 16 in the boxes.
  if (whole && meta.has(quarlo_model::kPfOneBased)) {
    ++min;
    ++max;
  }
  for (KVNumberBox* box : {&minBox, &maxBox}) {
    box->setPrecision(whole ? 0 : 2);
    box->setMinValue(min);
    box->setMaxValue(max);
  }
  // Limits and precision follow the target in either case, the values just when asked for.
  if (range == KeepValues) return;
  minBox.setFloatValue(whole ? std::trunc(min) : min);
  maxBox.setFloatValue(whole ? std::trunc(max) : max);
}

// The section of an editor --------------------------------------------------------------------------------------------

KCParamModHelper::Views ModTarget::views() {
  const std::string n = std::to_string(channel_ + 1);
  return {editor_.out<KVMenuButton>("_module" + n + "Menu"), editor_.out<KVMenuButton>("_param" + n + "Menu"),
          editor_.out<KVNumberBox>("_paramIndex" + n + "NBox"), editor_.out<KVNumberBox>(boxes_.min),
          editor_.out<KVNumberBox>(boxes_.max)};
}

KCParamModHelper ModTarget::helper() {
  KCParamModHelper helper;
  helper.setStackCtlr(editor_.parentStackCtlr());
  return helper;
}

void ModTarget::showParam(int paramId, KCParamModHelper::Range range) {
  const auto controls = views();
  if (boxes_.ofTarget) range = KCParamModHelper::SetMinAndMax;
  // The stored index counts from 1 and the helper's from 0, so 3 becomes 2; a stored 0 also gives
  // the first element.
  const int item = std::max(editor_.knownValue(quarlo_module::kModTargetIndex, channel_).asInt() - 1, 0);
  const bool hasElements = helper().updateViewsForParamId(paramId, item, controls, range);
  if (!paramId && !boxes_.ofTarget)  // without a target the modulator still has its own range
    for (const KVNumberBox* box : {&controls.min, &controls.max}) editor_.showKnownValues(box->tag());
  // The box stays visible while no parameter is chosen, and goes when the chosen one has no
  // elements.
  controls.index.setHidden(paramId && !hasElements);
  const auto second = editor_.find("_paramIndex2NBox");  // one caption stands above both
  editor_.out<KVLabel>("_indexLabel")
      .setHidden(editor_.out<KVNumberBox>("_paramIndex1NBox").hidden() && (!second || second->hidden()));
}

void ModTarget::paramChanged(int id, int index, quarlo_primitive::ParamValue value, int ignoreTag) {
  // Target parameters are indexed by channel, so a change for another row is not for this section.
  if (index != channel_) return;
  if (id == quarlo_module::kModTargetModule) {
    const auto controls = views();
    helper().updateViewsForModuleId(value.asInt(), controls.module, controls.param);
  } else if (id == quarlo_module::kModTargetParam) {
    // Only the user's own choice sets the range: a stored one stays.
    showParam(value.asInt(), ignoreTag ? KCParamModHelper::SetMinAndMax : KCParamModHelper::KeepValues);
  } else if (id == quarlo_module::kModTargetIndex) {  // faders have a range each
    if (const int param = views().param.selectedItemTag()) showParam(param, KCParamModHelper::KeepValues);
  }
}

void ModTarget::moduleListChanged(const ui::Ref<KVMenu>& modules) {
  const auto controls = views();
  // Both choices are read before the new menus go in and then put back by tag, since positions in
  // the new list may differ. KeepValues leaves the stored range alone.
  const int module = controls.module.selectedItemTag(), param = controls.param.selectedItemTag();
  controls.module.setKVMenu(modules);
  controls.module.selectItemWithTag(module);
  helper().updateViewsForModuleId(module, controls.module, controls.param);
  if (param) showParam(param, KCParamModHelper::KeepValues);
}
