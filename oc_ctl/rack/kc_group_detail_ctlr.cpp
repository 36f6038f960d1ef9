/*
 * Lets the user edit a stack's name, colour and preset behaviour in a modal panel. The base dialog
 * owns the preset controls: it fills them from a StackEdit, adapts them while the user changes a
 * menu, and reads them back. editGroupDetail wraps this with name and colour, and writes to the
 * caller's StackEdit only after OK.
 */
#include "oc_ctl/rack/kc_group_detail_ctlr.h"

#include "platform/midi_bytes.h"
#include "platform/ui/color_well.h"
#include "platform/ui/text_field.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/kv_view_manager.h"

using ui::TextField;

namespace {
enum DetailTag { AssignType = -200, AssignNumber = -201, AssignChannel = -202, AutoAssign = -203 };
// These numbers serve both as menu tags and as the type kept in StackEdit, so they cannot change
// for the menu alone.
enum AssignTo { Notes = 1, ProgramChanges = 2 };
}  // namespace

KCPresetSettingsDialog::KCPresetSettingsDialog(const std::string& fileName, const std::string& panelOutlet)
    : KCDialog(fileName, panelOutlet) {
  const auto reset = out<KVMultiButton>("_resetOnPresetChangeMBtn");
  reset->addItem("No");
  reset->addItem("Yes");

  const auto types = std::make_shared<KVMenu>(0, ui::Size{90, 16});
  types->addItemWithTitle("Note", Notes);
  types->addItemWithTitle("ProgChange", ProgramChanges);
  auto& manager = KVViewManager::instance();
  setupMenu("_autoAssnMenu", AutoAssign, manager.getMenu("onOff"));
  setupMenu("_midiAssnTypeMenu", AssignType, types);
  setupMenu("_midiAssnChannelMenu", AssignChannel, manager.getMenu("1to16M"));
  const auto number = out<KVNumberBox>("_midiAssnNumBox");
  number->setTag(AssignNumber);
  number->setMode(KVView::Whole);
  number->setMinValue(0);
  // A MIDI data byte has seven bits, so notes and programs run from 0 to 127.
  number->setMaxValue(midi::kHighestDataByte);
}

void KCPresetSettingsDialog::setupMenu(const char* outlet, int tag, const ui::Ref<KVMenu>& items) {
  const auto button = out<KVMenuButton>(outlet);
  button->setTag(tag);
  button->setDelegate(this);
  button->setKVMenu(items);
}

void KCPresetSettingsDialog::showPresetSettings(const StackEdit& stack) {
  out<KVMultiButton>("_resetOnPresetChangeMBtn")->setIntValue(stack.resetOnPresetChange);
  out<KVMenuButton>("_autoAssnMenu")->selectItemWithTag(stack.presets.on ? 1 : 0);
  out<KVMenuButton>("_midiAssnTypeMenu")->selectItemWithTag(stack.presets.type);
  out<KVNumberBox>("_midiAssnNumBox")->setIntValue(stack.presets.number);
  // Channels are stored from 0 but tagged from 1: a stored 9 selects tag 10, and
  // readPresetSettings takes the 1 off again.
  out<KVMenuButton>("_midiAssnChannelMenu")->selectItemWithTag(stack.presets.channel + 1);
  // Called directly, so that visibility and number format fit the values before the panel opens.
  updateAutoAssignMode(stack.presets.on);
  updateNumberBoxMode(stack.presets.type);
}

void KCPresetSettingsDialog::readPresetSettings(StackEdit& stack) {
  const auto chosen = [this](const char* outlet) { return out<KVMenuButton>(outlet)->selectedItemTag(); };
  stack.resetOnPresetChange = out<KVMultiButton>("_resetOnPresetChangeMBtn")->intValue();
  // The braces follow the member order on, type, number, channel. All four are int, so a swap
  // would still compile.
  stack.presets = {chosen("_autoAssnMenu"), chosen("_midiAssnTypeMenu"),
                   out<KVNumberBox>("_midiAssnNumBox")->intValue(), chosen("_midiAssnChannelMenu") - 1};
}

void KCPresetSettingsDialog::viewChangedIntValue(int tag, int value) {
  if (tag == AutoAssign) updateAutoAssignMode(value);
  if (tag == AssignType) updateNumberBoxMode(value);
}

// Hidden controls are still read by readPresetSettings, so the assignment values survive while the
// feature is off.
void KCPresetSettingsDialog::updateAutoAssignMode(bool on) {
  for (const char* outlet : {"_midiAssnTypeMenu", "_midiAssnNumBox", "_midiAssnChannelMenu", "_assignTypeLbl",
                             "_assignNumberLbl", "_assignChannelLbl"})
    out<ui::View>(outlet)->setHidden(!on);
}

void KCPresetSettingsDialog::updateNumberBoxMode(int type) {
  out<KVNumberBox>("_midiAssnNumBox")->setDisplayMode(type == Notes ? KVNumberBox::NoteName : KVNumberBox::Number);
}

bool KCGroupDetailCtlr::editGroupDetail(StackEdit& stack) {
  const auto name = out<TextField>("_nameField");
  const auto color = out<ui::ColorWell>("_colorWell");
  name->setText(stack.name);
  name->selectAll();
  color->setColor(stack.color);
  showPresetSettings(stack);

  const bool ok = runPanel() == Ok;
  // Done for OK and cancel alike, hence before the test.
  ui::closeColorPanel();
  if (!ok) return false;
  // An empty name is passed on as it is; updateGroupName then keeps the old one.
  stack.name = name->text();
  stack.color = color->color();
  readPresetSettings(stack);
  return true;
}
