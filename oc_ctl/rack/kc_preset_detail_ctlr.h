#pragma once
#include "model/rack/document/preset_detail.h"
#include "oc_ctl/dialogs/kc_dialog.h"
#include "platform/ui/color.h"
#include "platform/ui/timer.h"
#include "views/view_delegate.h"

// What the musician may change of a preset.
struct PresetEdit : quarlo_model::PresetSettings {
  std::string name;
  ui::Color color;
};

// Name, colour, length, key, rating and MIDI assignment of a preset.
class KCPresetDetailCtlr : public KCDialog, private ViewDelegate {
 public:
  // What the preset's owner does
  struct Owner {
    std::function<void(const PresetEdit&)> update;  // after OK
    std::function<void(bool)> learnMidiAssign;      // whether the next note or program change is the preset's
    std::function<void()> listen;                   // hears what came from the stack; called while the dialog learns
  };

  KCPresetDetailCtlr();
  void editPresetDetail(PresetEdit, Owner);
  bool isVisible() const { return visible_; }
  // By the owner, when the stack has a new assignment for the preset that is edited.
  void midiAssignLearned(const quarlo_model::PresetSettings&);

  static std::string stripNewlineAndTab(const std::string&);  // from both ends

 private:
  void viewChangedIntValue(int tag, int value) override;
  void updateDialogFields();
  void updateMidiFields();
  void updateNumberBoxMode();
  void keyFieldChanged();
  void learn(bool);

  PresetEdit edit_;
  Owner owner_;
  std::unique_ptr<ui::Timer> learning_;
  bool visible_ = false;
};
