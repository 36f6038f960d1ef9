#pragma once
#include "model/modules/cv/param_modulation.h"
#include "model/runtime/events/model_edit.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"

// Fills the controls that choose what a modulator moves: module, parameter, element and range.
class KCParamModHelper {
 public:
  struct Views {
    KVMenuButton& module;
    KVMenuButton& param;
    KVNumberBox& index;
    KVNumberBox& min;
    KVNumberBox& max;
  };
  enum Range { KeepValues, SetMinAndMax };

  KCStackCtlr* stackCtlr() const { return stack_; }
  void setStackCtlr(KCStackCtlr* stack) { stack_ = stack; }

  void updateViewsForModuleId(int moduleId, KVMenuButton& module, KVMenuButton& param) const;
  // Answers whether the parameter has elements to choose from.
  bool updateViewsForParamId(int paramId, int index, const Views&, Range) const;
  static void updateNumBoxesForParamMeta(const quarlo_model::ParamMeta&, float min, float max, KVNumberBox& minBox,
                                         KVNumberBox& maxBox, Range);

 private:
  KCStackCtlr* stack_ = nullptr;
};

// The target section that several modulators' panels have: menus for module and parameter, the element's box, the
// range's boxes.
class ModTarget {
 public:
  struct RangeBoxes {
    const char *min = "_minValueNumBox", *max = "_maxValueNumBox";
    bool ofTarget = false;  // they show the range that the target has, else the one that the modulator uses of it
  };
  // A module with several targets has a section for each: channel 0 has the outlets with a 1, and so on.
  ModTarget(KCModuleCtlr& editor, RangeBoxes boxes, int channel = 0)
      : editor_(editor), boxes_(boxes), channel_(channel) {}
  void paramChanged(int id, int index, quarlo_primitive::ParamValue, int ignoreTag);
  void moduleListChanged(const ui::Ref<KVMenu>& modules);

 private:
  KCParamModHelper::Views views();
  KCParamModHelper helper();
  void showParam(int paramId, KCParamModHelper::Range);
  KCModuleCtlr& editor_;
  RangeBoxes boxes_;
  int channel_;
};

// The editor of a module that moves a parameter of another one. With `kRangeBoxes` it names its own boxes; with an
// array of them it has a target for each.
template <class Self, class Base = KCModuleCtlr>
class ModulatorEditor : public ModuleEditor<Self, Base> {
 public:
  using ModuleEditor<Self, Base>::ModuleEditor;
  void createBindings() override {
    ModuleEditor<Self, Base>::createBindings();
    this->subscribeToEvent(quarlo_event::kSessionUiState, this->sessionEid());
  }
  void handleEvent(quarlo_base::Event* event) override {
    if (event->getEventType() == quarlo_event::kSessionUiState)
      this->sendEvent(quarlo_event::kFindTargetAgain);  // it may be there now
    else
      ModuleEditor<Self, Base>::handleEvent(event);
  }
  void updateParamId(int id, int index, quarlo_primitive::ParamValue value, int ignoreTag) override {
    for (ModTarget& target : targets_) target.paramChanged(id, index, value, ignoreTag);
    ModuleEditor<Self, Base>::updateParamId(id, index, value, ignoreTag);
  }
  void groupModListMenuUpdated(const ui::Ref<KVMenu>& modules) override {
    for (ModTarget& target : targets_) target.moduleListChanged(modules);
  }

 private:
  std::vector<ModTarget> makeTargets() {
    std::vector<ModTarget> targets;
    if constexpr (requires { Self::kRangeBoxes[0]; })
      for (const auto& boxes : Self::kRangeBoxes) targets.emplace_back(*this, boxes, int(targets.size()));
    else if constexpr (requires { Self::kRangeBoxes; })
      targets.emplace_back(*this, Self::kRangeBoxes);
    else
      targets.emplace_back(*this, ModTarget::RangeBoxes{});
    return targets;
  }
  std::vector<ModTarget> targets_ = makeTargets();
};
