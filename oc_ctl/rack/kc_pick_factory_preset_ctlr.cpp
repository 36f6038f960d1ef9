/*
 * Offers a list of preset names in a modal dialog and tells which one was chosen, by its name or
 * by its number in the unit. Names and numbers are parallel lists that the picker's row indexes
 * both, so their order must match. The picker asks this object for its rows, and the selection is
 * read from the picker whenever it is asked for.
 */
#include "oc_ctl/rack/kc_pick_factory_preset_ctlr.h"

#include "platform/ui/scroll_view.h"
#include "views/kv_item_picker.h"
#include "views/palette.h"

namespace {
constexpr double kFactoryRowHeight = 15;
}  // namespace

KCPickFactoryPresetCtlr::KCPickFactoryPresetCtlr(std::vector<std::string> names, std::vector<int> numbers)
    : KCDialog("PickFactoryPresetProto", "_detailPanel"),
      presetNames_(std::move(names)),
      presetNumbers_(std::move(numbers)) {
  const auto view = out<ui::ScrollView>("_presetScrollView");
  // The height is worked out from presetNames_, which the initializer list has filled by now.
  presetPicker_ = ui::make<KVItemPicker>(ui::Rect{0, 0, view->contentView().frame().w, calcPresetPickerTargetHeight()});
  presetPicker_->setItemHeight(kFactoryRowHeight);
  presetPicker_->setDelegate(this);
  const ui::Color background = ui::Color::hsb(0.625, 0.04, 0.35);
  presetPicker_->setBackgroundColor(background);
  presetPicker_->setBorderColor(background);
  presetPicker_->setDetail1Color(ui::Color::hsb(0.625, 0.09, 0.25));
  presetPicker_->setDetail2Color(ui::Color::white(0.8));
  view->setDocumentView(presetPicker_);
  view->scrollTo({0, presetPicker_->frame().h});
}

double KCPickFactoryPresetCtlr::calcPresetPickerTargetHeight() {
  // At least the visible height: 40 names need 600, while 10 names in a room of 300 give 300.
  return std::max(kFactoryRowHeight * double(presetNames_.size()),
                  out<ui::ScrollView>("_presetScrollView")->contentView().frame().h);
}

void KCPickFactoryPresetCtlr::runModal() {
  presetPicker_->setNeedsDisplay();
  // Kept as an int, 1 for OK and 0 for any other end. The selection can be read in either case, so
  // callers check this first.
  result_ = runPanel() == Ok;
}

std::string KCPickFactoryPresetCtlr::labelForItem(int item, int, int) {
  return item >= 0 && size_t(item) < presetNames_.size() ? presetNames_[size_t(item)] : "";
}

int KCPickFactoryPresetCtlr::currPresetNum() const {
  // A selection of -1 becomes a huge value and fails the range check. With the numbers 0, 4 and 9,
  // row 1 gives 4.
  const auto item = size_t(presetPicker_->selectedItem());
  return item < presetNumbers_.size() ? presetNumbers_[item] : -1;
}

std::string KCPickFactoryPresetCtlr::currPresetName() const {
  const auto item = size_t(presetPicker_->selectedItem());
  return item < presetNames_.size() ? presetNames_[item] : "";
}
