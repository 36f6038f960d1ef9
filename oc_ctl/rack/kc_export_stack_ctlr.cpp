#include "oc_ctl/rack/kc_export_stack_ctlr.h"

#include "oc_ctl/dialogs/km_filename_formatter.h"
#include "oc_ctl/rack/stack_library.h"
#include "platform/ui/text_field.h"
#include "views/kv_button.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"

using ui::TextField;
using ui::TextView;

namespace {
constexpr int kNewCategoryTag = -2;
}  // namespace

KCExportStackCtlr::KCExportStackCtlr(StackLibrary& library, const StackExport& proposed)
    : KCDialog("ExportStackProto", "panel"), library_(library) {
  for (const char* outlet : {"nameField", "newCategoryField"}) KMFilenameFormatter::attachTo(*out<TextField>(outlet));
  out<TextField>("authorField")->setText(proposed.author);
  out<TextView>("descrField")->setText(KVStackListItem::readableText(proposed.description));
  const auto tempo = out<KVNumberBox>("origBpmNumBox");
  tempo->setMode(KVView::Decimal);
  tempo->setMinValue(5);
  tempo->setMaxValue(500);
  tempo->setFloatValue(proposed.origBpm);
  const auto button = out<KVButton>("newCategoryButton");
  button->setTag(kNewCategoryTag);
  button->setDelegate(this);
  button->setLabel("New");
}

void KCExportStackCtlr::showCategories() {
  library_.reloadIfNeeded();
  const auto menu = std::make_shared<KVMenu>(0, ui::Size{100, 15});
  for (const std::string& category : library_.userCategories()) menu->addItemWithTitle(category, menu->numItems());
  const auto button = out<KVMenuButton>("categoryMenu");
  const std::string chosen = button->selectedItemTitle();
  button->setKVMenu(menu);
  if (!button->selectItemWithTitle(chosen)) button->selectItemWithTag(0);
}

bool KCExportStackCtlr::runModalWithName(const std::string& stackName) {
  out<TextField>("nameField")->setText(stackName);
  out<TextField>("nameField")->selectAll();
  showCategories();
  out<KVButton>("newCategoryButton")->setIntValue(0);
  viewChangedIntValue(kNewCategoryTag, 0);
  return runPanel() == Ok;
}

void KCExportStackCtlr::viewChangedIntValue(int tag, int value) {
  if (tag != kNewCategoryTag) return;
  out<KVMenuButton>("categoryMenu")->setHidden(value == 1);
  const auto field = out<TextField>("newCategoryField");
  field->setHidden(value != 1);
  if (value == 1) field->selectAll();
}

// What was entered ----------------------------------------------------------------------------------------------------

std::string KCExportStackCtlr::stackName() { return out<TextField>("nameField")->text(); }
std::string KCExportStackCtlr::author() { return out<TextField>("authorField")->text(); }
float KCExportStackCtlr::origBpm() { return out<KVNumberBox>("origBpmNumBox")->floatValue(); }

std::string KCExportStackCtlr::description() {
  return KVStackListItem::storableStringValueFrom(out<TextView>("descrField")->text());
}

std::vector<std::string> KCExportStackCtlr::tags() {
  std::vector<std::string> tags;
  std::string text = out<TextView>("tagsField")->text();
  for (size_t end; !text.empty(); text.erase(0, end == std::string::npos ? end : end + 1)) {
    end = text.find(',');
    tags.push_back(text.substr(0, end));
  }
  return tags;
}

std::string KCExportStackCtlr::category() {
  if (out<KVButton>("newCategoryButton")->intValue())
    return KCController::directoryNameFromString(out<TextField>("newCategoryField")->text());
  return out<KVMenuButton>("categoryMenu")->selectedItemTitle();
}
