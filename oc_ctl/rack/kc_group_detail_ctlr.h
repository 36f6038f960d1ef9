#pragma once
#include <functional>

#include "oc_ctl/dialogs/kc_dialog.h"
#include "platform/ui/color.h"
#include "views/view_delegate.h"

// What the musician may change of a stack.
struct StackEdit {
  std::string name;
  ui::Color color;
  int resetOnPresetChange = 0;
  // Presets answer MIDI by their order: notes (1) or program changes (2) from a number on. Channels count from 0.
  struct AutoAssign {
    int on = 0, type = 1, number = 0, channel = 0;
  } presets;
};

// Name, colour and preset behaviour of a stack.
class KCGroupDetailCtlr : public KCDialog, private ViewDelegate {
 public:
  KCGroupDetailCtlr();
  bool editGroupDetail(StackEdit&);  // false: cancelled, and nothing changed

 private:
  void viewChangedIntValue(int tag, int value) override;
  void updateAutoAssignMode(bool on);
  void updateNumberBoxMode(int type);
};
