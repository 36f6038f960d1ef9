#pragma once
#include "oc_ctl/dialogs/kc_binding_dialog.h"

// How a project's master clock follows others and leads them. It stays open; every choice counts at once.
class KCSyncSetupCtlr : public KCBindingDialog {
 public:
  KCSyncSetupCtlr(entityId clock, KCController* parent)
      : KCBindingDialog({"SyncSetupProto", "dialogPanel"}, "Sync-Clock", clock, parent, "Qz05_GrvClk") {}
  void init() override;
  void show() override;
  void registerUndoableCommand(const UndoableEdit&, const std::string&) override {}
};
