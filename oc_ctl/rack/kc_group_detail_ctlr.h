#pragma once
#include <functional>

#include "model/rack/document/preset_detail.h"
#include "oc_ctl/dialogs/kc_dialog.h"
#include "platform/ui/color.h"
#include "views/view_delegate.h"

class KVMenu;

// What the musician may change of a stack.
struct StackEdit {
  std::string name;
  ui::Color color;
  int resetOnPresetChange = 0;
  // Presets answer MIDI by their order: notes or program changes from a number on. Channels count from 0.
  struct AutoAssign {
    int on = 0, type = quarlo_model::kPresetOnNote, number = 0, channel = 0;
  } presets;
};

// A dialog with the controls for the preset behaviour of a stack.
class KCPresetSettingsDialog : public KCDialog, protected ViewDelegate {
 protected:
  KCPresetSettingsDialog(const std::string& fileName, const std::string& panelOutlet);
  void showPresetSettings(const StackEdit&);
  void readPresetSettings(StackEdit&);
  void setupMenu(const char* outlet, int tag, const ui::Ref<KVMenu>& items);
  void viewChangedIntValue(int tag, int value) override;

 private:
  void updateAutoAssignMode(bool on);
  void updateNumberBoxMode(int type);
};

// Name, colour and preset behaviour of a stack.
class KCGroupDetailCtlr : public KCPresetSettingsDialog {
 public:
  KCGroupDetailCtlr() : KCPresetSettingsDialog("GroupDetailProto", "_groupDetailPanel") {}
  bool editGroupDetail(StackEdit&);  // false: cancelled, and nothing changed
};
