#pragma once
#include <optional>

#include "oc_ctl/dialogs/kc_dialog.h"
#include "views/view_delegate.h"

class KCGroupCtlr;
class KVItemPicker;

// Asks which of a stack's presets a new clip plays.
class KCPresetClipDetailCtlr final : public KCDialog, public ViewDelegate {
 public:
  explicit KCPresetClipDetailCtlr(KCGroupCtlr&);
  std::optional<int> editClipDetail();  // the preset's number; none: cancelled

  int numItemsForPicker(int picker) override;
  std::string labelForItem(int item, int column, int picker) override;
  std::optional<ui::Color> colorForItem(int item, int picker) override;
  void pickerItemDoubleClicked(int, int, unsigned) override { endPanel(Ok); }

 private:
  KCGroupCtlr& group_;
  ui::Ref<KVItemPicker> presetPicker_;
};
