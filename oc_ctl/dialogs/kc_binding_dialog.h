#pragma once
#include <span>

#include "oc_ctl/base/kc_binding_ctlr.h"
#include "oc_ctl/dialogs/kc_dialog.h"

// A dialog for some of a module's values. Each choice counts at once: closing it sends nothing, however it is done.
class KCBindingDialog : public KCBindingCtlr, public KCDialog {
 public:
  struct Files {
    const char *name, *panel;
  };
  KCBindingDialog(Files file, std::string moduleName, entityId module, KCController* parent, std::string refString)
      : KCBindingCtlr(std::move(moduleName), module, parent, std::move(refString)), KCDialog(file.name, file.panel) {}
  void init() override;
  ui::Ref<ui::View> bodyView() const override { return panel_; }
  using KCBindingCtlr::out;
};
