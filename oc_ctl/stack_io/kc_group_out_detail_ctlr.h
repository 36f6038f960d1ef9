#pragma once
#include "oc_ctl/base/kc_binding_ctlr.h"
#include "platform/ui/panel.h"

// Whether each of a stack's sends is taken before or after its fader. A choice holds at once, however the dialog ends.
class KCGroupOutDetailCtlr final : public KCBindingCtlr {
 public:
  using KCBindingCtlr::KCBindingCtlr;
  void init() override;
  ui::Ref<ui::View> bodyView() const override { return find("_groupDetailPanel"); }

  void setPrePostValueForIndex(int value, int index);  // shows it, and sends nothing
  void runModal() { out<ui::Panel>("_groupDetailPanel").panel()->runModal(); }
};
