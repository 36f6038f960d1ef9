#pragma once
#include "oc_ctl/dialogs/kc_dialog.h"
#include "views/view_delegate.h"

class StackLibrary;

// The stacks of the library, by category.
class KCImportStackCtlr : public KCDialog, private ViewDelegate {
 public:
  explicit KCImportStackCtlr(StackLibrary&);
  std::string runModal();  // the path of the chosen stack; empty: none

 private:
  int numRowsForListView(KVListView&) override;
  double heightForRow(int row, KVListView&) override;
  ui::Ref<KVListItem> listItemForRow(int row, KVListView&) override;
  void itemSelectedInListView(int item, KVListView&) override;
  bool isCategoryList(const KVListView&);
  void setCurrentCategory(const std::string&);

  StackLibrary& library_;
  std::string currentCategory_ = "Sequencing";
};
