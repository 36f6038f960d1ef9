/*
 * Builds and refreshes one row of the mapping list. layout makes the controls, showDetail fills
 * them from the parameter's detail, and the two updateLayoutFor methods hide what has no use at
 * the moment. A choice made in the row passes through viewChangedIntValue, which adjusts the row
 * and then hands the event to the base class, while the OSC address goes straight to the delegate.
 * layout has to run first, since the other methods use the controls that it makes.
 */
#include "oc_ctl/editors/kv_mapping_list_item.h"

#include "model/rack/module/param_detail.h"
#include "platform/midi_bytes.h"
#include "views/decorations.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_view_manager.h"

using namespace quarlo_model;
using ui::Rect;

namespace {
// A note can only be learned: the menu has it while the row shows one.
ui::Ref<KVMenu> midiTypes(int shownType) {
  if (shownType != kNoteAssignment) return KVViewManager::instance().getMenu("MappingEventType");
  // Made once, for the first row that shows a note, and shared by later ones. It is a separate
  // menu so that the added entry doesn't turn up in the standard one.
  static const auto menu = [] {
    const auto made = std::make_shared<KVMenu>(0, ui::Size{55, 16});
    const auto standard = KVViewManager::instance().getMenu("MappingEventType");
    for (int i = 0; i < standard->numItems(); ++i) made->addItem(standard->itemAtIndex(i));
    made->addItemWithTitle("MIDI Note", kNoteAssignment);
    return made;
  }();
  return menu;
}
}  // namespace

void KVMappingListItem::layout() {
  // The label tells whether the controls exist: a second call makes no second set.
  if (nameLbl_) return KVListItem::layout();
  const ui::Color row = paletteColor("k4NavBg2"), midi = paletteColor("k4NavBg3");
  setBackgroundColor(row);
  setDetail1Color(paletteColor("Gray2Clr"));
  setDetail2Color(paletteColor("Gray0Clr"));
  // The scroller's width is taken off the right end. With bounds 900 wide, width is 886: the
  // address field runs from 500 to 756, the port menu starts at 764 and the learn button at 828.
  constexpr double kScroller = 14, y = 7;
  const double width = bounds().w - kScroller;
  for (const auto& [label, place] :
       {std::pair{&idLbl_, Rect{10, y + 2, 36, 18}}, {&nameLbl_, Rect{50, y + 2, 164, 18}}}) {
    add(*label, place, row);
    (*label)->setFontAttrKey("SuperWhite");
    (*label)->setJustification(KVLabel::Left);
    (*label)->setDrawBorder(false);
    (*label)->setViewStyle(KVView::Flat);
  }
  ui::Ref<KVBlock> midiBgBlock;
  // Added ahead of the MIDI controls that sit on it. It runs from 220 to 432 and they from 230 to
  // 422, which leaves 10 at either end.
  add(midiBgBlock, {220, 1, 212, bounds().h - 2}, midi, ui::FlexHeight);
  midiBgBlock->setViewStyle(KVView::Flat);
  midiBgBlock->setDrawBorder(false);

  addControl(midiTypeMenuBtn_, MidiType, {230, y, 85, 18}, midi);
  addControl(midiDataNumBox_, MidiNumber, {321, y, 45, 18}, midi);
  midiDataNumBox_->setMode(KVView::Whole);
  midiDataNumBox_->setValueYOffset(3);
  midiDataNumBox_->setMinValue(0);
  midiDataNumBox_->setMaxValue(midi::kHighestDataByte);
  addControl(midiLearnBtn_, MidiLearn, {374, y, 48, 18}, midi);
  addControl(oscTypeMenuBtn_, OscOn, {442, y, 50, 18}, row);
  oscTypeMenuBtn_->setKVMenu(KVViewManager::instance().getMenu("onOff"));
  add(oscAddrField_, {500, y - 1, width - 500 - 130, 20}, midi, ui::FlexWidth);
  oscAddrField_->setFont({"Liberation Sans", 12, paletteColor("Gray8Clr")});
  oscAddrField_->action = [this] {
    _delegate->viewChangedListItemObjectValue(OscAddress, *this, ObjectValue(oscAddrField_->text()));
  };
  addControl(oscPortMenuBtn_, OscPort, {width - 122, y, 56, 18}, row, ui::FlexLeft);
  addControl(oscLearnBtn_, OscLearn, {width - 58, y, 48, 18}, row, ui::FlexLeft);
  for (const auto& learn : {midiLearnBtn_, oscLearnBtn_}) {
    learn->setLabel("Learn");
    learn->setMainColor(paletteColor("KaleiBrightBlueClr"));
  }
  idLbl_->setStringValue(std::to_string(paramId));
  KVListItem::layout();
}

void KVMappingListItem::setTitle(std::string title) {
  nameLbl_->setStringValue(title);
  KVListItem::setTitle(std::move(title));
}

void KVMappingListItem::setOscPortsMenu(const ui::Ref<KVMenu>& menu) { oscPortMenuBtn_->setKVMenu(menu); }

void KVMappingListItem::showDetail(const ParamDetail* detail) {
  const int type = detail ? detail->midiAssnType : kNoAssignment;
  // The menu is set before the selection, because the entry for a note exists only in the menu
  // made for it.
  midiTypeMenuBtn_->setKVMenu(midiTypes(type));
  midiTypeMenuBtn_->selectItemWithTag(type);
  updateLayoutForMidiEventType(type);
  midiDataNumBox_->setIntValue(detail ? detail->midiAssnNum : 0);
  const auto* address = detail ? detail->oscAssignAddr.get() : nullptr;
  // A refresh while the user is typing leaves the text alone.
  if (!oscAddrField_->isEditing()) oscAddrField_->setText(textOf(address));
  if (address) awaitsOscAddress_ = false;
  // With OSC just switched on there is no address yet, and the flag keeps the field in sight so
  // that one can be entered. Once an address has come the flag is cleared, so OSC shows as off if
  // the address goes away later.
  const bool oscIsOn = address || awaitsOscAddress_;
  oscTypeMenuBtn_->selectItemWithTag(oscIsOn);
  updateLayoutForOscEventType(oscIsOn);
  // Without a detail the port menu keeps its selection.
  if (detail) oscPortMenuBtn_->selectItemWithTag(int(detail->oscPortNum));
  midiLearnBtn_->setIntValue(0);
  oscLearnBtn_->setIntValue(0);
}

void KVMappingListItem::updateLayoutForMidiEventType(int type) {
  midiDataNumBox_->setDisplayMode(type == kNoteAssignment ? KVNumberBox::NoteName : KVNumberBox::Number);
  midiDataNumBox_->setHidden(type == kNoAssignment);
}

void KVMappingListItem::updateLayoutForOscEventType(bool on) {
  oscAddrField_->setHidden(!on);
  oscPortMenuBtn_->setHidden(!on);
}

void KVMappingListItem::viewChangedIntValue(int tag, int value) {
  if (tag == MidiType) updateLayoutForMidiEventType(value);
  if (tag == OscOn) {
    // Set before the event goes on, so that a showDetail that follows from it finds the new state.
    // Switching off clears the flag too.
    awaitsOscAddress_ = value != 0;
    updateLayoutForOscEventType(value != 0);
  }
  KVPanelListItem::viewChangedIntValue(tag, value);
}

int KVMappingListItem::oscPort() const { return oscPortMenuBtn_->selectedItemTag(); }

int KVMappingListItem::setDefaultOscPort() {
  const auto first = oscPortMenuBtn_->getKVMenu() ? oscPortMenuBtn_->getKVMenu()->itemAtIndex(0) : nullptr;
  if (first) oscPortMenuBtn_->selectItemWithTag(first->tag());
  return first ? first->tag() : 0;
}
