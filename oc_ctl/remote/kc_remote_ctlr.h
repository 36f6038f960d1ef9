#pragma once
#include <array>

#include "model/remote/remote_status.h"
#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/dialogs/kc_dialog.h"

class KCGroupCtlr;
class KCModuleCtlr;
class KVLabel;

// A window that mirrors a controller with knobs: its stack, module, page and section, and what lies under each knob.
class KCRemoteCtlr : public KCController, public KCDialog {
 public:
  struct Rack {  // each answers null for what the windows don't know
    std::function<KCGroupCtlr*(int groupId)> groupCtlrForGroup;
    std::function<KCModuleCtlr*(int moduleId)> moduleCtlrForModId;
  };
  KCRemoteCtlr(KCMainCtlr&, Rack);
  void init() override;

  bool hudVisible() { return panel_->panel()->visible(); }
  void toggleHUD() { hudVisible() ? hideHUD() : showHUD(); }
  void showHUD() { show(); }
  void hideHUD() { hide(); }
  ui::Ref<ui::View> bodyView() const override { return panel_; }

  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;

 private:
  static constexpr int kNumParams = 8;
  void layoutParamLabels();
  void setupForRemoteManager(entityId);
  void updateFromRemoteStatus(const quarlo_model::RemoteStatus&);
  void showParam(int slot, const quarlo_model::RemoteStatus::Param&, KCModuleCtlr*);

  Rack rack_;
  std::array<ui::Ref<KVLabel>, kNumParams> paramNames_, paramValues_;
};
