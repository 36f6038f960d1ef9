/*
 * Lets the user choose a stack from the library in a modal dialog and returns its path. One list
 * holds the categories and the other the stacks of the current category; both ask this object for
 * their rows, and isCategoryList tells which of them is asking. Choosing a category sets
 * currentCategory_ and then reloads the stack list, which reads it. The category outlives a run,
 * so the dialog opens again where it was left.
 */
#include "oc_ctl/rack/kc_import_stack_ctlr.h"

#include <algorithm>

#include "oc_ctl/rack/stack_library.h"
#include "views/kv_list_view.h"
#include "views/palette.h"

KCImportStackCtlr::KCImportStackCtlr(StackLibrary& library)
    : KCDialog("ImportStackProto", "dialogPanel"), library_(library) {
  for (const char* outlet : {"categoryListView", "stackListView"}) {
    out<KVListView>(outlet)->setDelegate(this);
    out<KVListView>(outlet)->setBorderColor(paletteColor("Gray1Clr"));
  }
  out<KVListView>("stackListView")->setSelectionDrawStyle(KVListItem::Framed);
}

std::string KCImportStackCtlr::runModal() {
  // Before the categories are looked at, since a reload can change them.
  library_.reloadIfNeeded();
  const auto& categories = library_.categories();
  const auto categoryList = out<KVListView>("categoryListView");
  categoryList->reload();
  const auto current = std::ranges::find(categories, currentCategory_);
  // A category that has gone from the library falls back to the first one.
  const size_t index = current == categories.end() ? 0 : size_t(current - categories.begin());
  categoryList->selectItemAtIndex(int(index));
  // With no categories at all the index 0 is out of range too, and the old name is kept.
  setCurrentCategory(index < categories.size() ? categories[index] : currentCategory_);
  if (runPanel() != Ok) return {};
  const auto& stacks = library_.stackInfoListForCategory(currentCategory_);
  // An index of -1 turns into a huge size_t, so the one comparison below covers both "nothing
  // selected" and "past the end"; either gives an empty path.
  const auto selected = size_t(out<KVListView>("stackListView")->indexOfSelectedItem());
  return selected < stacks.size() ? stacks[selected].path : "";
}

void KCImportStackCtlr::setCurrentCategory(const std::string& category) {
  // Set before the reload, because the row count and the items of the stack list are looked up by
  // it.
  currentCategory_ = category;
  out<KVListView>("stackListView")->reload();
  out<KVListView>("stackListView")->selectItemAtIndex(0);
}

bool KCImportStackCtlr::isCategoryList(const KVListView& list) {
  return &list == out<KVListView>("categoryListView").get();
}

int KCImportStackCtlr::numRowsForListView(KVListView& list) {
  return int(isCategoryList(list) ? library_.categories().size()
                                  : library_.stackInfoListForCategory(currentCategory_).size());
}

double KCImportStackCtlr::heightForRow(int, KVListView& list) { return isCategoryList(list) ? 24 : 90; }

ui::Ref<KVListItem> KCImportStackCtlr::listItemForRow(int row, KVListView& list) {
  const ui::Rect place{0, 0, list.bounds().w, heightForRow(row, list)};
  if (!isCategoryList(list)) {
    const auto item = ui::make<KVStackListItem>(place);
    item->setStackInfo(library_.stackInfoListForCategory(currentCategory_)[size_t(row)]);
    item->layout();
    return item;
  }
  const auto item = ui::make<KVSimpleListItem>(place);
  item->setTitle(library_.categories()[size_t(row)]);
  // The factory categories are the first ones in the library's list, so the row number alone tells
  // them from the rest.
  if (size_t(row) < library_.numFactoryCategories()) item->setTextColor(paletteColor("k3MainSel"));
  return item;
}

void KCImportStackCtlr::itemSelectedInListView(int item, KVListView& list) {
  // A choice in the stack list needs no action here: runModal reads it once the panel has closed.
  if (isCategoryList(list) && item >= 0 && size_t(item) < library_.categories().size())
    setCurrentCategory(library_.categories()[size_t(item)]);
}
