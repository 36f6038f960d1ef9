/*
 * Lists the stored settings of one folder in a picker and hands the path of the chosen one to
 * loadModuleSettings. The list is read again by show() and each time the window becomes key, so
 * settings stored meanwhile turn up. The picker gets its rows through the delegate calls, which
 * index presetList_.
 */
#include "oc_ctl/editors/kc_module_preset_ctlr.h"

#include "oc_ctl/editors/module_presets.h"
#include "platform/ui/scroll_view.h"
#include "views/kv_box.h"
#include "views/kv_item_picker.h"
#include "views/palette.h"

KCModulePresetCtlr::KCModulePresetCtlr(std::string folder)
    : KCDialog("ModulePresetProto", "panel"), picker_(out<KVItemPicker>("picker")), folder_(std::move(folder)) {
  out<KVBox>("boxView")->setBackgroundColor(paletteColor("Gray2Clr"));
  picker_->setDelegate(this);
  picker_->setItemHeight(15);
  picker_->setViewStyle(KVView::Flat);
  picker_->setBackgroundColor(ui::Color::hsb(0.625f, 0.04f, 0.35f));
  picker_->setBorderColor(ui::Color::hsb(0.625f, 0.04f, 0.35f));
  picker_->setDetail2Color(ui::Color::white(0.8f));
  picker_->setSelectedItem(-1);
  file_.onAction("exportAction", [this] { exportModule(); });
  panel_->panel()->didBecomeKey = [this] { updatePresetList(); };
}

void KCModulePresetCtlr::show() {
  updatePresetList();
  KCDialog::show();
}

void KCModulePresetCtlr::updatePresetList() {
  auto presets = presetListForModule(folder_);
  // Compare before the move below: in a changed list the selected index may stand for another
  // file, so the selection goes.
  if (presets != presetList_) picker_->setSelectedItem(-1);
  presetList_ = std::move(presets);
  const auto scrollView = out<ui::ScrollView>("pickerScrollView");
  const ui::Size room = scrollView->contentView().frame().size();
  // At least as tall as the visible area: 30 presets of height 15 make 450.
  picker_->setFrameSize({room.w, std::max(room.h, picker_->itemHeight() * double(presetList_.size()))});
  scrollView->scrollTo({0, picker_->frame().h});
  picker_->setNeedsDisplay();
}

void KCModulePresetCtlr::clearSelectedSetting() { picker_->setSelectedItem(-1); }

std::string KCModulePresetCtlr::labelForItem(int item, int, int) {
  const std::string& path = presetList_[size_t(item)];
  // Without a slash rfind() gives npos, and npos + 1 is 0: the whole path is the label.
  return path.substr(path.rfind('/') + 1);
}

void KCModulePresetCtlr::pickerItemChanged(int item, int, unsigned) {
  if (item >= 0 && item < int(presetList_.size())) loadModuleSettings(presetList_[size_t(item)]);
}
