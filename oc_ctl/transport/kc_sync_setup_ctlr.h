#pragma once
#include "oc_ctl/base/kc_binding_ctlr.h"

// How a project's master clock follows others and leads them. It stays open; every choice counts at once.
class KCSyncSetupCtlr : public KCBindingCtlr {
 public:
  KCSyncSetupCtlr(entityId clock, KCController* parent) : KCBindingCtlr("Sync-Clock", clock, parent, "Qz05_GrvClk") {}
  void init() override;
  ui::Ref<ui::View> bodyView() const override { return find("dialogPanel"); }
  void show();
  void registerUndoableCommand(quarlo_base::Command*, const std::string&) override {}
};
