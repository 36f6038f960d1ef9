#pragma once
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

  void setStackCtlr(KCStackCtlr* stack) { stack_ = stack; }

  void updateViewsForModuleId(int moduleId, KVMenuButton& module, KVMenuButton& param) const;
  // Answers whether the parameter has elements to choose from.
  bool updateViewsForParamId(int paramId, int index, const Views&, Range) const;
  static void updateNumBoxesForParamMeta(const quarlo_model::ParamMeta&, float min, float max, KVNumberBox& minBox,
                                         KVNumberBox& maxBox, Range);

 private:
  KCStackCtlr* stack_ = nullptr;
};

// The target section that several modulators' panels have: menus 120 and 121, the element's box, the range's boxes.
class ModTarget {
 public:
  struct RangeBoxes {
    const char *min = "_minValueNumBox", *max = "_maxValueNumBox";
    bool ofTarget = false;  // they show the range that the target has, else the one that the modulator uses of it
  };
  explicit ModTarget(KCModuleCtlr& editor) : editor_(editor) {}
  ModTarget(KCModuleCtlr& editor, RangeBoxes boxes) : editor_(editor), boxes_(boxes) {}
  void paramChanged(int id, int index, quarlo_primitive::ParamValue, int ignoreTag);
  void moduleListChanged(const ui::Ref<KVMenu>& modules);

 private:
  enum : int { kModuleParam = 120, kParamParam = 121 };
  KCParamModHelper::Views views();
  KCParamModHelper helper();
  void showParam(int paramId, KCParamModHelper::Range);
  KCModuleCtlr& editor_;
  RangeBoxes boxes_;
};
