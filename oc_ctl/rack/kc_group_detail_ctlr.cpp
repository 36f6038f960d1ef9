#include "oc_ctl/rack/kc_group_detail_ctlr.h"

#include "platform/ui/color_well.h"
#include "platform/ui/text_field.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/kv_view_manager.h"

using ui::TextField;

namespace {
enum DetailTag { AssignType = -200, AssignNumber = -201, AssignChannel = -202, AutoAssign = -203 };
enum AssignTo { Notes = 1, ProgramChanges = 2 };
}  // namespace

KCGroupDetailCtlr::KCGroupDetailCtlr() : KCDialog("GroupDetailProto", "_groupDetailPanel") {
  const auto reset = out<KVMultiButton>("_resetOnPresetChangeMBtn");
  reset->addItem("No");
  reset->addItem("Yes");

  const auto types = std::make_shared<KVMenu>(0, ui::Size{90, 16});
  types->addItemWithTitle("Note", Notes);
  types->addItemWithTitle("ProgChange", ProgramChanges);
  const auto menu = [&](const char* outlet, int tag, const ui::Ref<KVMenu>& items) {
    const auto button = out<KVMenuButton>(outlet);
    button->setTag(tag);
    button->setDelegate(this);
    button->setKVMenu(items);
  };
  auto& manager = KVViewManager::instance();
  menu("_autoAssnMenu", AutoAssign, manager.getMenu("onOff"));
  menu("_midiAssnTypeMenu", AssignType, types);
  menu("_midiAssnChannelMenu", AssignChannel, manager.getMenu("1to16M"));
  const auto number = out<KVNumberBox>("_midiAssnNumBox");
  number->setTag(AssignNumber);
  number->setMode(KVView::Whole);
  number->setMinValue(0);
  number->setMaxValue(127);
}

bool KCGroupDetailCtlr::editGroupDetail(StackEdit& stack) {
  const auto name = out<TextField>("_nameField");
  const auto color = out<ui::ColorWell>("_colorWell");
  const auto reset = out<KVMultiButton>("_resetOnPresetChangeMBtn");
  const auto on = out<KVMenuButton>("_autoAssnMenu"), type = out<KVMenuButton>("_midiAssnTypeMenu"),
             channel = out<KVMenuButton>("_midiAssnChannelMenu");
  const auto number = out<KVNumberBox>("_midiAssnNumBox");
  name->setText(stack.name);
  name->selectAll();
  color->setColor(stack.color);
  reset->setIntValue(stack.resetOnPresetChange);
  on->selectItemWithTag(stack.presets.on ? 1 : 0);
  type->selectItemWithTag(stack.presets.type);
  number->setIntValue(stack.presets.number);
  channel->selectItemWithTag(stack.presets.channel + 1);
  updateAutoAssignMode(stack.presets.on);
  updateNumberBoxMode(stack.presets.type);

  const bool ok = runPanel() == Ok;
  ui::closeColorPanel();
  if (!ok) return false;
  stack = {name->text(),
           color->color(),
           reset->intValue(),
           {on->selectedItemTag(), type->selectedItemTag(), number->intValue(), channel->selectedItemTag() - 1}};
  return true;
}

void KCGroupDetailCtlr::viewChangedIntValue(int tag, int value) {
  if (tag == AutoAssign) updateAutoAssignMode(value);
  if (tag == AssignType) updateNumberBoxMode(value);
}

void KCGroupDetailCtlr::updateAutoAssignMode(bool on) {
  for (const char* outlet : {"_midiAssnTypeMenu", "_midiAssnNumBox", "_midiAssnChannelMenu", "_assignTypeLbl",
                             "_assignNumberLbl", "_assignChannelLbl"})
    out<ui::View>(outlet)->setHidden(!on);
}

void KCGroupDetailCtlr::updateNumberBoxMode(int type) {
  out<KVNumberBox>("_midiAssnNumBox")->setDisplayMode(type == Notes ? KVNumberBox::NoteName : KVNumberBox::Number);
}
