/*
 * Runs the dialog that asks for a stack's name, author, description, tempo, tags and library
 * category before an export. runExportOf fills in the proposed values, shows the panel and reports
 * the outcome; the getters then read the controls directly, so the entries are held nowhere else.
 * A change of name or category leads to the exists check, which looks on disk for a stack at the
 * path the export would use.
 */
#include "oc_ctl/rack/kc_export_stack_ctlr.h"

#include "oc_ctl/dialogs/km_filename_formatter.h"
#include "oc_ctl/rack/stack_library.h"
#include "platform/files.h"
#include "platform/ui/buttons.h"
#include "platform/ui/text_field.h"
#include "views/kv_button.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"

using ui::TextField;
using ui::TextView;

namespace {
constexpr int kNewCategoryTag = -2, kCategoryTag = -3;

std::string orElse(const std::string& text, const char* otherwise) { return text.empty() ? otherwise : text; }
}  // namespace

KCExportStackCtlr::KCExportStackCtlr(StackLibrary& library) : KCDialog("ExportStackProto", "panel"), library_(library) {
  for (const char* outlet : {"nameField", "newCategoryField"})
    KMFilenameFormatter::attachTo(*out<TextField>(outlet), [this] { runExistsCheck(); });
  const auto tempo = out<KVNumberBox>("origBpmNumBox");
  tempo->setMode(KVView::Decimal);
  tempo->setMinValue(5);
  tempo->setMaxValue(500);
  const auto categories = out<KVMenuButton>("categoryMenu");
  categories->setTag(kCategoryTag);
  categories->setDelegate(this);
  const auto button = out<KVButton>("newCategoryButton");
  button->setTag(kNewCategoryTag);
  button->setDelegate(this);
  button->setLabel("New");
}

void KCExportStackCtlr::showCategories() {
  library_.reloadIfNeeded();
  const auto menu = std::make_shared<KVMenu>(0, ui::Size{100, 15});
  // Tags count up from 0 in the library's order, so tag 0 below is the first category.
  for (const std::string& category : library_.userCategories()) menu->addItemWithTitle(category, menu->numItems());
  const auto button = out<KVMenuButton>("categoryMenu");
  // Read before the new menu goes in; the earlier choice is kept if its title is still there.
  const std::string chosen = button->selectedItemTitle();
  button->setKVMenu(menu);
  if (!button->selectItemWithTitle(chosen)) button->selectItemWithTag(0);
}

bool KCExportStackCtlr::runExportOf(const StackExport& proposed) {
  out<TextField>("nameField")->setText(proposed.stackName);
  out<TextField>("nameField")->selectAll();
  out<TextField>("authorField")->setText(proposed.author);
  out<TextView>("descrField")->setText(KVStackListItem::readableText(proposed.description));
  out<KVNumberBox>("origBpmNumBox")->setFloatValue(proposed.origBpm);
  showCategories();
  out<KVButton>("newCategoryButton")->setIntValue(0);
  // Called by hand to show the menu, hide the field for a new category and run the exists check,
  // which needs the name and the categories in place already.
  viewChangedIntValue(kNewCategoryTag, 0);
  return runPanel() == Ok;
}

void KCExportStackCtlr::viewChangedIntValue(int tag, int value) {
  if (tag == kNewCategoryTag) {
    out<KVMenuButton>("categoryMenu")->setHidden(value == 1);
    const auto field = out<TextField>("newCategoryField");
    field->setHidden(value != 1);
    if (value == 1) field->selectAll();
  }
  runExistsCheck();
}

void KCExportStackCtlr::runExistsCheck() {
  // Both getters fill in for empty entries, so a blank name is checked as Unnamed, the name the
  // export would use.
  const bool exists = platform::factsOf(StackLibrary::exportPathForStack(stackName(), category())).exists;
  out<TextField>("warningField")->setHidden(!exists);
  out<ui::PushButton>("okBtn")->setTitle(exists ? "Overwrite" : "OK");
}

// What was entered ----------------------------------------------------------------------------------------------------

std::string KCExportStackCtlr::stackName() { return orElse(out<TextField>("nameField")->text(), "Unnamed"); }
std::string KCExportStackCtlr::author() { return orElse(out<TextField>("authorField")->text(), "None"); }
float KCExportStackCtlr::origBpm() { return out<KVNumberBox>("origBpmNumBox")->floatValue(); }

std::string KCExportStackCtlr::description() {
  return orElse(KVStackListItem::storableStringValueFrom(out<TextView>("descrField")->text()), " ");
}

std::vector<std::string> KCExportStackCtlr::tags() {
  std::vector<std::string> tags;
  std::string text = out<TextView>("tagsField")->text();
  // Cuts one tag off the front each round: "a,,b" gives a, an empty tag and b, while a trailing
  // comma adds nothing. Spaces around the commas stay in the tags.
  for (size_t end; !text.empty(); text.erase(0, end == std::string::npos ? end : end + 1)) {
    end = text.find(',');
    tags.push_back(text.substr(0, end));
  }
  return tags;
}

// The button decides which control counts, so text left in the hidden field is ignored.
std::string KCExportStackCtlr::category() {
  const bool isNew = out<KVButton>("newCategoryButton")->intValue() != 0;
  return orElse(isNew ? KCController::directoryNameFromString(out<TextField>("newCategoryField")->text())
                      : out<KVMenuButton>("categoryMenu")->selectedItemTitle(),
                "Stacks");
}
