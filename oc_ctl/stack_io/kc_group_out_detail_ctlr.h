#pragma once
#include "oc_ctl/dialogs/kc_binding_dialog.h"

// Whether each of a stack's sends is taken before or after its fader.
class KCGroupOutDetailCtlr final : public KCBindingDialog {
 public:
  KCGroupOutDetailCtlr(std::string moduleName, entityId module, KCController* parent, std::string refString)
      : KCBindingDialog({"GroupOutDetailProto", "_groupDetailPanel"}, std::move(moduleName), module, parent,
                        std::move(refString)) {}
  void init() override;

  void setPrePostValueForIndex(int value, int index);  // shows it, and sends nothing
  void runModal() { runPanel(); }
};
