#pragma once
#include <string>
#include <vector>

#include "oc_ctl/dialogs/kc_dialog.h"
#include "views/view_delegate.h"

class KVItemPicker;

// One of the presets that a hosted unit brings.
class KCPickFactoryPresetCtlr : public KCDialog, private ViewDelegate {
 public:
  KCPickFactoryPresetCtlr(std::vector<std::string> names, std::vector<int> numbers);  // of the same size
  void runModal();
  int result() const { return result_; }  // 1 after OK
  int currPresetNum() const;              // of the unit; -1: there is none
  std::string currPresetName() const;

 private:
  int numItemsForPicker(int) override { return int(presetNames_.size()); }
  std::string labelForItem(int item, int column, int picker) override;
  double calcPresetPickerTargetHeight();

  const std::vector<std::string> presetNames_;
  const std::vector<int> presetNumbers_;
  ui::Ref<KVItemPicker> presetPicker_;
  int result_ = 0;
};
