/*
 * Builds a window of controls for a plugin from the parameter list that the unit reports. makeRows
 * lays out one row per parameter and rows_ keeps the same order as that list, which showValues
 * relies on. Changes made by hand arrive by tag, are turned into parameter values and go through
 * edit, which writes to the unit and reads all values back. A timer does the same reading while
 * the window is visible, so changes made elsewhere appear too.
 */
#include "oc_ctl/editors/hosted/kc_au_edit_window_ctlr.h"

#include "platform/ui/scroll_view.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"
#include "views/palette.h"

using platform::UnitParam;

namespace {

// Twenty looks a second.
constexpr double kUnitLookSeconds = 0.05;

namespace unit_sheet {
constexpr double kWidth = 604, kScrollerWidth = 16, kMargin = 8, kRowStep = 24, kRowHeight = 18, kTallestWindow = 560;
struct Column {
  double x, width;
  ui::Rect at(double y) const { return {x, y, width, kRowHeight}; }
};
// Columns must not overlap: a slider ends at 426, the number runs from 432 to 504 and the note
// from 510 to 600, inside the width of 604.
constexpr Column kHeading{8, 580}, kName{8, 190}, kControl{206, 220}, kSwitch{206, 48}, kNumber{432, 72},
    kNote{510, 90};
}  // namespace unit_sheet

// A slider runs from 0 to 1.
float sliderPlaceOf(const UnitParam& param, float value) {
  // An empty range would divide by zero below.
  if (param.max <= param.min) return 0;
  // From 20 to 20000, the value 200 sits at one third on a logarithmic slider. That form needs
  // values above zero.
  return param.kind == UnitParam::kLogarithmic ? std::log(value / param.min) / std::log(param.max / param.min)
                                               : (value - param.min) / (param.max - param.min);
}

// The inverse of sliderPlaceOf: one third of the way from 20 to 20000 gives 200 again.
float valueAtSliderPlace(const UnitParam& param, float place) {
  return param.kind == UnitParam::kLogarithmic ? param.min * std::pow(param.max / param.min, place)
                                               : std::lerp(param.min, param.max, place);
}

int decimalsFor(const UnitParam& param) {  // for a thousand steps or more
  const float extent = param.kind == UnitParam::kLogarithmic ? param.min * 10 : param.max - param.min;
  // An extent of 1 gives 3 decimals and 100 gives 1; 20000 would give -1 and is held at 1.
  return extent > 0 ? int(std::clamp(std::ceil(3 - std::log10(extent)), 1.f, 4.f)) : 1;
}

int nearestLabelTo(const UnitParam& param, float value) {
  const auto distance = [value](const UnitParam::Label& label) { return std::abs(label.value - value); };
  // The index is also the menu item's number. On a tie the first label wins, and an empty list
  // gives 0.
  return int(std::ranges::min_element(param.labels, {}, distance) - param.labels.begin());
}

bool beginsAGroup(std::span<const UnitParam> params, size_t i) {
  // Compares neighbours only, so a group that comes back later gets a second heading.
  return i ? params[i].group != params[i - 1].group : !params[i].group.empty();
}

ui::Ref<KVLabel> addUnitLabel(ui::View& sheet, ui::Rect frame, const std::string& text, int justification) {
  const auto label = ui::make<KVLabel>(frame);
  label->setStringValue(text);
  label->setJustification(justification);
  sheet.addSubview(label);
  return label;
}

}  // namespace

KCAuEditWindowCtlr::KCAuEditWindowCtlr(platform::Unit& unit, const std::string& title)
    : KCDialog("CocoaAuEditWindowRW", "_cocoaAuEditWindow"), unit_(&unit), timer_(kUnitLookSeconds, true, [this] {
        if (visible()) showValues();
      }) {
  using namespace unit_sheet;
  setTitle(title);
  // Comes before the height is read, since it installs the sheet that is measured.
  makeRows();
  const auto scroller = out<ui::ScrollView>("_cocoaAuScrollView");
  const double height = scroller->documentView()->frame().h;
  panel_->panel()->setResizable(true);
  panel_->panel()->setMinSize({kControl.x, kRowStep});
  panel_->panel()->setSize({kWidth + kScrollerWidth, std::min(height, kTallestWindow)});
  // y grows upwards, so the full height is the top of the sheet.
  scroller->scrollTo({0, height});
}

void KCAuEditWindowCtlr::show() {
  // The timer skips a hidden window, so the values may be old by now.
  showValues();
  KCDialog::show();
}

void KCAuEditWindowCtlr::setUnit(platform::Unit& unit) {
  // Only the address is kept, so the unit has to outlive its use here.
  unit_ = &unit;
  makeRows();  // ranges may follow the rate
  showValues();
}

void KCAuEditWindowCtlr::makeRows() {
  using namespace unit_sheet;
  const std::vector<UnitParam>& params = unit_->facts().params;
  size_t lines = std::max<size_t>(params.size(), 1);
  for (size_t i = 0; i < params.size(); ++i) lines += beginsAGroup(params, i);
  // Three parameters in one group make 4 lines and a height of 106: the heading is at 80 and the
  // rows at 56, 32 and 8.
  const double height = 2 * kMargin + kRowStep * double(lines - 1) + kRowHeight;
  const auto sheet = ui::make<ui::View>(ui::Rect{0, 0, kWidth, height});

  // makeRow derives tags from the size of rows_, so it must start empty.
  rows_.clear();
  double y = height - kMargin - kRowHeight;
  if (params.empty()) addUnitLabel(*sheet, kHeading.at(y), "This plugin has no parameters.", KVLabel::Centred);
  for (size_t i = 0; i < params.size(); ++i, y -= kRowStep) {
    if (beginsAGroup(params, i))
      addUnitLabel(*sheet, kHeading.at(std::exchange(y, y - kRowStep)), params[i].group, KVLabel::Left)
          ->setFontAttrKey("KGroupWhiteTitleFont");
    rows_.push_back(makeRow(*sheet, params[i], y));
  }
  dress(*sheet);
  out<ui::ScrollView>("_cocoaAuScrollView")->setDocumentView(sheet);
}

KCAuEditWindowCtlr::Row KCAuEditWindowCtlr::makeRow(ui::View& sheet, const UnitParam& param, double y) {
  using namespace unit_sheet;
  addUnitLabel(sheet, kName.at(y), param.name, KVLabel::Right)->setToolTip(param.name);
  Row row;
  if (param.kind == UnitParam::kToggle) {
    const auto button = ui::make<KVButton>(kSwitch.at(y));
    button->setLabel("On");
    button->setOffLabel("Off");
    row.control = button;
  } else if (param.kind == UnitParam::kChoice) {
    const auto menu = std::make_shared<KVMenu>();
    // numItems() before the addition numbers the items from 0, in step with param.labels.
    for (const UnitParam::Label& label : param.labels) menu->addItemWithTitle(label.text, menu->numItems());
    const auto button = ui::make<KVMenuButton>(kControl.at(y));
    button->setKVMenu(menu);
    row.control = button;
  } else {
    row.control = ui::make<KVSlider>(kControl.at(y));
    row.control->setBackgroundColor(paletteColor("k4NavBg2"));
    const auto number = ui::make<KVNumberBox>(kNumber.at(y));
    number->setMinValue(param.min);
    number->setMaxValue(param.max);
    number->setMode(param.kind == UnitParam::kWhole ? KVView::Whole : KVView::Decimal);
    // Whole numbers must report as floats too, as viewChangedIntValue handles only toggles and
    // choices.
    number->setBindingMode(KVView::Decimal);
    if (param.kind != UnitParam::kWhole) number->setPrecision(decimalsFor(param));
    row.number = number;
    row.note = addUnitLabel(sheet, kNote.at(y), "", KVLabel::Left);
  }
  // Row 0 gets tags 1 and 2, row 3 gets 7 and 8: odd for the control, even for the number box.
  int tag = 2 * int(rows_.size());
  for (const ui::Ref<KVView>& view : {row.control, row.number}) {
    if (!view) continue;
    view->setTag(++tag);
    view->setDelegate(this);
    sheet.addSubview(view);
  }
  return row;
}

void KCAuEditWindowCtlr::showValues() {
  for (size_t i = 0; i < rows_.size(); ++i) {
    const UnitParam& param = unit_->facts().params[i];
    Row& row = rows_[i];
    const float value = unit_->param(param.id);
    // Stores the new value while comparing it with the old, so unchanged rows are left alone.
    if (value == std::exchange(row.shown, value)) continue;
    if (param.kind == UnitParam::kToggle) row.control->setIntValue(value > 0);
    if (param.kind == UnitParam::kChoice) row.control->setIntValue(nearestLabelTo(param, value));
    if (!row.number) continue;
    row.control->setFloatValue(sliderPlaceOf(param, value));
    row.number->setFloatValue(value);
    // Only an exact match shows a label's text; other values show the unit's symbol.
    const auto label = std::ranges::find(param.labels, value, &UnitParam::Label::value);
    row.note->setStringValue(label == param.labels.end() ? param.symbolOfUnit : label->text);
  }
}

void KCAuEditWindowCtlr::viewChangedIntValue(int tag, int value) {
  const UnitParam& param = paramOfTag(tag);
  // Off is zero where the range reaches below it: from -1 to 1 it sends 0, which showValues reads
  // as off.
  if (param.kind == UnitParam::kToggle) edit(tag, value ? param.max : std::max(param.min, 0.f));
  if (param.kind == UnitParam::kChoice) edit(tag, param.labels.at(size_t(value)).value);
}

void KCAuEditWindowCtlr::viewChangedFloatValue(int tag, float value) {
  const UnitParam& param = paramOfTag(tag);
  // Odd tags are sliders, which report a place from 0 to 1; number boxes already give the value.
  if (tag % 2) value = valueAtSliderPlace(param, value);
  edit(tag, param.kind == UnitParam::kWhole ? std::round(value) : value);
}

void KCAuEditWindowCtlr::edit(int tag, float value) {
  unit_->editParam(paramOfTag(tag).id, value);
  // Reading back brings the row's other control and its note into line with what the unit now
  // holds.
  showValues();
}
