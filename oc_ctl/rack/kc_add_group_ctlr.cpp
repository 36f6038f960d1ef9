/*
 * Asks for the name of a new stack and for its source, either a template from the menu or a stack
 * from the library list. The caller sets the template menu, runs the dialog, and after OK reads
 * the choices through the getters. The two sources exclude each other through the list's
 * selection: choosing a template clears it, and a selected list row gives a path that takes the
 * template's place.
 */
#include "oc_ctl/rack/kc_add_group_ctlr.h"

#include "oc_ctl/rack/stack_library.h"
#include "platform/ui/buttons.h"
#include "platform/ui/text_field.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"

namespace {
constexpr int kTemplateTag = -100;
constexpr const char* kLibraryCategory = "Sequencing";
}  // namespace

KCAddGroupCtlr::KCAddGroupCtlr(StackLibrary& library) : KCDialog("AddGroupProto", "_dialogPanel"), library_(library) {
  const auto caption = [this](const char* outlet, const char* text) {
    const auto label = out<KVLabel>(outlet);
    label->setStringValue(text);
    label->setJustification(KVLabel::Right);
  };
  caption("_promptLbl", "Add New Stack");
  caption("_templateLbl", "Stack Template");
  const auto menu = out<KVMenuButton>("_templateMenu");
  menu->setTag(kTemplateTag);
  menu->setDelegate(this);
  out<KVListView>("_listView")->setDelegate(this);
}

void KCAddGroupCtlr::setTemplateMenu(const ui::Ref<KVMenu>& menu, const std::string& selectedTitle) {
  const auto button = out<KVMenuButton>("_templateMenu");
  button->setKVMenu(menu);
  // If the wanted title isn't in the menu, its first item is selected; an empty menu is left
  // without a choice.
  if (!button->selectItemWithTitle(selectedTitle) && menu->numItems()) button->selectItemWithTag(menu->tagAtIndex(0));
}

bool KCAddGroupCtlr::runModalWithNewGroupName(const std::string& proposedName) {
  out<ui::TextField>("_nameField")->setText(proposedName);
  out<ui::TextField>("_nameField")->selectAll();
  out<ui::CheckBox>("_saveAsDefaultCBox")->setOn(false);
  // The library comes first, because the list asks it for the number and content of its rows while
  // reloading.
  library_.reloadIfNeeded();
  const auto list = out<KVListView>("_listView");
  list->reload();
  // No row is selected at the start, so OK without a further choice means the template.
  list->selectItemAtIndex(-1);
  return runPanel() == Ok;
}

std::string KCAddGroupCtlr::name() { return out<ui::TextField>("_nameField")->text(); }
std::string KCAddGroupCtlr::templateName() { return out<KVMenuButton>("_templateMenu")->selectedItemTitle(); }
bool KCAddGroupCtlr::setAsDefault() { return out<ui::CheckBox>("_saveAsDefaultCBox")->on(); }

std::string KCAddGroupCtlr::libraryStackPath() {
  const auto& stacks = library_.stackInfoListForCategory(kLibraryCategory);
  // No selection is -1, which becomes the largest size_t. The one comparison below thus catches it
  // along with an index past the end.
  const auto selected = size_t(out<KVListView>("_listView")->indexOfSelectedItem());
  return selected < stacks.size() ? stacks[selected].path : "";
}

void KCAddGroupCtlr::viewChangedIntValue(int tag, int) {
  if (tag == kTemplateTag) out<KVListView>("_listView")->selectItemAtIndex(-1);
}

int KCAddGroupCtlr::numRowsForListView(KVListView&) {
  return int(library_.stackInfoListForCategory(kLibraryCategory).size());
}

ui::Ref<KVListItem> KCAddGroupCtlr::listItemForRow(int row, KVListView& list) {
  const auto item = ui::make<KVStackListItem>(ui::Rect{0, 0, list.bounds().w, 50});
  // The row isn't checked here: it must be below the count that numRowsForListView() takes from
  // the same category.
  item->setStackInfo(library_.stackInfoListForCategory(kLibraryCategory)[size_t(row)]);
  item->layout();
  return item;
}
