#pragma once
#include <string>
#include <vector>

#include "oc_ctl/dialogs/kc_dialog.h"
#include "oc_ctl/editors/cv/kc_param_mod_helper.h"

// Asks which kind of modulator to add, and what it should move: any parameter of the stack, or one that is given.
class KCAddModulationCtlr : public KCDialog, public ViewDelegate {
 public:
  KCAddModulationCtlr();

  // Both answer whether the user wants it.
  bool runModalForGroup(KCStackCtlr&);
  bool runModalForParam(KCModuleCtlr& target, const quarlo_model::ParamMeta&, int index);

  int targetModId() const;
  int targetParamId() const;
  int targetParamIndex() const;  // counted from 1
  float minParamValue() const;
  float maxParamValue() const;
  std::vector<std::string> modRefStringArray() const;  // the modulator, and what triggers it

  void viewChangedIntValue(int tag, int value) override;

 private:
  KCParamModHelper::Views views() const;
  template <class T>
  T& control(const char* outlet) const {
    return *const_cast<ui::InterfaceFile&>(file_).out<T>(outlet);
  }
  void showTarget(bool choose);
  bool run(const std::string& title);

  KCParamModHelper helper_;
};
