#pragma once
#include <functional>
#include <vector>

#include "oc_ctl/dialogs/kc_dialog.h"
#include "views/view_delegate.h"

class KVItemPicker;

// The stored settings of one kind of module, in a window that stays open: a click loads them into the module.
class KCModulePresetCtlr : public KCDialog, public ViewDelegate {
 public:
  explicit KCModulePresetCtlr(std::string folder);
  std::function<void(const std::string& path)> loadModuleSettings;  // without extension
  std::function<void()> exportModule;

  void show() override;
  void updatePresetList();
  void clearSelectedSetting();  // the module no longer is as it was stored

  int numItemsForPicker(int) override { return int(presetList_.size()); }
  std::string labelForItem(int item, int column, int picker) override;
  std::optional<ui::Color> colorForItem(int, int) override { return ui::Color::white(1); }
  void pickerItemChanged(int item, int picker, unsigned modFlags) override;

 private:
  ui::Ref<KVItemPicker> picker_;
  const std::string folder_;
  std::vector<std::string> presetList_;
};
