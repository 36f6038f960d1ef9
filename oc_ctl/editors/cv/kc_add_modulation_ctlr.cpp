/*
 * Runs the dialog for adding a modulator, with menus to choose a target in a stack or with the
 * target already fixed. The constructor sets up the controls once; the two modal calls then fill
 * them for their own case and answer true if the panel closed with Ok. While it is up, changes of
 * the module and parameter menus come back through viewChangedIntValue, which refills the
 * dependent controls by way of helper_. The answers are not stored: the getters read the controls,
 * so a caller asks before the next run changes them.
 */
#include "oc_ctl/editors/cv/kc_add_modulation_ctlr.h"

#include <algorithm>

#include "model/rack/module/module_meta.h"
#include "model/rack/module/param_meta.h"
#include "model/runtime/base/string.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "views/kv_label.h"
#include "views/kv_view_manager.h"

namespace {
enum Tag { TypeTag = -100, MinTag = -101, MaxTag = -102, ModuleTag = -103, ParamTag = -104, IndexTag = -105 };

// The numbers of Type have to match the item tags of AddModTypeMenu, since the selected tag is
// passed in as it is. The modulator comes first and its trigger, if it has one, second: type 2
// gives Qz05_Envelope and Qz05_GateSeq, type 3 the envelope alone. An unknown number gives an
// empty list.
std::vector<std::string> modulesFor(int type) {
  enum Type { Lfo, Sequencer, TriggeredEnvelope, ManualEnvelope };
  switch (type) {
    case Lfo:
      return {"Qz05_Lfo"};
    case Sequencer:
      return {"Qz05_ModSeq"};
    case TriggeredEnvelope:
      return {"Qz05_Envelope", "Qz05_GateSeq"};
    case ManualEnvelope:
      return {"Qz05_Envelope"};
    default:
      return {};
  }
}

}  // namespace

KCAddModulationCtlr::KCAddModulationCtlr() : KCDialog("AddModProto", "_dialogPanel") {
  static constexpr std::pair<const char*, const char*> kLabels[] = {
      {"_modLbl", "Module:"},        {"_paramLbl", "Param:"},       {"_typeLbl", "Type"},
      {"_minValueLbl", "Min Value"}, {"_maxValueLbl", "Max Value"}, {"_paramIndexLbl", "Index"}};
  for (const auto& [outlet, text] : kLabels) {
    control<KVLabel>(outlet).setStringValue(text);
    control<KVLabel>(outlet).setJustification(KVLabel::Right);
  }
  auto& prompt = control<KVLabel>("_promptLbl");
  prompt.setJustification(KVLabel::Centred);
  prompt.setFontAttrKey("KGroupWhiteTitleFont");
  const auto own = [this](KVView& view, int tag) {
    view.setTag(tag);
    view.setDelegate(this);
  };
  own(control<KVMenuButton>("_modMenu"), ModuleTag);
  own(control<KVMenuButton>("_paramMenu"), ParamTag);
  own(control<KVMenuButton>("_typeMenu"), TypeTag);
  own(control<KVNumberBox>("_minValueNumBox"), MinTag);
  own(control<KVNumberBox>("_maxValueNumBox"), MaxTag);
  own(control<KVNumberBox>("_paramIndexNumBox"), IndexTag);
  auto& type = control<KVMenuButton>("_typeMenu");
  type.setKVMenu(KVViewManager::instance().getMenu("AddModTypeMenu"));
  // Tag 0 is Lfo in modulesFor, so modRefStringArray has an answer even if the user leaves the
  // menu alone.
  type.selectItemWithTag(0);
  auto& index = control<KVNumberBox>("_paramIndexNumBox");
  index.setMode(KVView::Whole);
  // The box counts from 1. 128 is just the starting limit: updateViewsForParamId replaces it with
  // the number of elements of the chosen parameter.
  index.setMinValue(1);
  index.setMaxValue(128);
  index.setIntValue(1);
  for (const char* outlet : {"_minValueNumBox", "_maxValueNumBox"})
    control<KVNumberBox>(outlet).setMode(KVView::Decimal);
}

KCParamModHelper::Views KCAddModulationCtlr::views() const {
  return {control<KVMenuButton>("_modMenu"), control<KVMenuButton>("_paramMenu"),
          control<KVNumberBox>("_paramIndexNumBox"), control<KVNumberBox>("_minValueNumBox"),
          control<KVNumberBox>("_maxValueNumBox")};
}

void KCAddModulationCtlr::showTarget(bool choose) {
  for (const char* outlet : {"_modLbl", "_modMenu", "_paramLbl", "_paramMenu"})
    control<KVView>(outlet).setHidden(!choose);
  control<KVView>("_promptLbl").setHidden(choose);
  // The index row stays hidden in both cases until viewChangedIntValue finds that the chosen
  // parameter has elements.
  for (const char* outlet : {"_paramIndexLbl", "_paramIndexNumBox"}) control<KVView>(outlet).setHidden(true);
}

bool KCAddModulationCtlr::run(const std::string& title) {
  setTitle(title);
  return runPanel() == Ok;
}

bool KCAddModulationCtlr::runModalForGroup(KCStackCtlr& stack) {
  showTarget(true);
  helper_.setStackCtlr(&stack);
  const auto controls = views();
  const auto modules = stack.addModModuleMenu();
  controls.module.setKVMenu(modules);
  // The first module is normally the stack's input.
  const int module = modules->tagAtIndex(modules->numItems() > 1 ? 1 : 0);
  controls.module.selectItemWithTag(module);
  controls.param.selectItemWithTag(0);
  helper_.updateViewsForModuleId(module, controls.module, controls.param);
  // The call above gave the button a new menu, so the entry for no parameter is selected anew.
  controls.param.selectItemWithTag(0);
  return run("Add Modulation");
}

// The module and parameter menus are hidden and not filled here, so the caller goes on with the
// target and meta it passed in, not with targetModId and targetParamId. An index of 0 shows as 1
// in both the box and the prompt.
bool KCAddModulationCtlr::runModalForParam(KCModuleCtlr& target, const quarlo_model::ParamMeta& meta, int index) {
  showTarget(false);
  helper_.setStackCtlr(target.parentStackCtlr());
  const auto controls = views();
  controls.index.setIntValue(index + 1);
  control<KVLabel>("_promptLbl")
      .setStringValue("Add modulation to " + target.moduleName() + ", param: " + textOf(meta.displayName) +
                      ", index: " + std::to_string(index + 1));
  float min = 0, max = 1;
  target.getMinMaxValuesForParamId(int(meta.paramId), index, min, max);
  KCParamModHelper::updateNumBoxesForParamMeta(meta, min, max, controls.min, controls.max,
                                               KCParamModHelper::SetMinAndMax);
  return run("Add Modulation To Parameter");
}

void KCAddModulationCtlr::viewChangedIntValue(int tag, int value) {
  const auto controls = views();
  // A parameter id means something just within its module, so a new module resets the choice to 0,
  // no parameter.
  if (tag == ModuleTag) {
    helper_.updateViewsForModuleId(value, controls.module, controls.param);
    controls.param.selectItemWithTag(0);
  } else if (tag == ParamTag) {
    const bool hasElements =
        helper_.updateViewsForParamId(value, controls.index.intValue(), controls, KCParamModHelper::SetMinAndMax);
    for (const char* outlet : {"_paramIndexLbl", "_paramIndexNumBox"}) control<KVView>(outlet).setHidden(!hasElements);
    const KCStackCtlr* stack = helper_.stackCtlr();
    // This lookup merely serves the error report. A value of 0 is no parameter and is passed over,
    // as is a module that the stack does not find.
    const auto target = stack && value ? stack->getModuleCtlrForModId(targetModId()) : nullptr;
    if (target && !target->paramMetaForParamId(value))
      target->error("KCAddModCtlr, no param meta for param id: %d\n", value);
  }
}

int KCAddModulationCtlr::targetModId() const { return views().module.selectedItemTag(); }
int KCAddModulationCtlr::targetParamId() const { return views().param.selectedItemTag(); }
int KCAddModulationCtlr::targetParamIndex() const { return views().index.intValue(); }
float KCAddModulationCtlr::minParamValue() const { return views().min.floatValue(); }
float KCAddModulationCtlr::maxParamValue() const { return views().max.floatValue(); }

std::vector<std::string> KCAddModulationCtlr::modRefStringArray() const {
  return modulesFor(control<KVMenuButton>("_typeMenu").selectedItemTag());
}
