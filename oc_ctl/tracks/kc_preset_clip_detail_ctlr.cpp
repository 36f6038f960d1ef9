/*
 * Lets the user pick one of a stack's presets from a scrolling list. The picker asks this dialog
 * for its rows, which passes the questions on to the stack's controller, so the list follows the
 * stack's present state. editClipDetail fits the list to the number of presets before each run and
 * returns the choice.
 */
#include "oc_ctl/tracks/kc_preset_clip_detail_ctlr.h"

#include "oc_ctl/rack/kc_group_ctlr.h"
#include "platform/ui/scroll_view.h"
#include "views/kv_item_picker.h"

KCPresetClipDetailCtlr::KCPresetClipDetailCtlr(KCGroupCtlr& group)
    : KCDialog("PresetClipDetailProto", "_detailPanel"), group_(group), presetPicker_(ui::make<KVItemPicker>()) {
  const ui::Color background = ui::Color::hsb(0.625, 0.04, 0.35);
  presetPicker_->setDelegate(this);
  presetPicker_->setItemHeight(18);
  presetPicker_->setViewStyle(KVView::Flat);
  presetPicker_->setAllowDoubleClick(true);
  presetPicker_->setBackgroundColor(background);
  presetPicker_->setBorderColor(background);
  presetPicker_->setDetail1Color(ui::Color::hsb(0.625, 0.09, 0.25));
  presetPicker_->setDetail2Color(ui::Color::white(0.8));
  // Only the first opening starts at the preset the stack shows; later ones keep the picker's last
  // selection.
  presetPicker_->setSelectedItem(group.shownPresetNum());
  out<ui::ScrollView>("_presetScrollView")->setDocumentView(presetPicker_);
}

std::optional<int> KCPresetClipDetailCtlr::editClipDetail() {
  const ui::Rect room = out<ui::ScrollView>("_presetScrollView")->frame();
  // The list is at least as high as its scroll view and grows beyond it when needed: 20 presets at
  // 18 each make 360, which scrolls in a room of 200.
  presetPicker_->setFrameSize({room.w, std::max(room.h, double(presetPicker_->itemHeight()) * group_.numPresets())});
  // Presets may have been removed since the last use, so a selection past the end falls back to
  // the last one.
  presetPicker_->setSelectedItem(std::min(presetPicker_->selectedItem(), group_.numPresets() - 1));
  presetPicker_->scrollToVisible(presetPicker_->itemRect(presetPicker_->selectedItem()));
  presetPicker_->setNeedsDisplay();
  // A double click ends the panel with Ok too, so it counts as a choice.
  if (runPanel() != Ok) return {};
  return presetPicker_->selectedItem();
}

int KCPresetClipDetailCtlr::numItemsForPicker(int) { return group_.numPresets(); }

std::string KCPresetClipDetailCtlr::labelForItem(int item, int column, int picker) {
  return group_.labelForItem(item, column, picker);
}

std::optional<ui::Color> KCPresetClipDetailCtlr::colorForItem(int item, int picker) {
  return group_.colorForItem(item, picker);
}
