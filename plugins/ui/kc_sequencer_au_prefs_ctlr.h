#pragma once
#include "oc_ctl/rack/kc_group_detail_ctlr.h"

class KCGroupCtlr;
class KCPluginCtlr;

// The settings of an instance: how its stack's presets behave. The page for the scheduling of MIDI is not shown; where
// the build has such scheduling, OK hands on what the preferences say of it.
class KCSequencerAuPrefsCtlr : public KCPresetSettingsDialog {
 public:
  explicit KCSequencerAuPrefsCtlr(KCPluginCtlr&);
  void run(const ui::Ref<KCGroupCtlr>&);  // beside the editor

 private:
  void okAction();
  void updateUiFromPrefs();
  void updatePrefsAndPropertiesFromUi();
  void updateSettingsFromUi();
  void viewChangedIntValue(int tag, int value) override;

  KCPluginCtlr& plugin_;
  const bool schedules_;
  std::weak_ptr<KCGroupCtlr> stack_;
};
