#pragma once
#include "oc_ctl/dialogs/kc_dialog.h"
#include "views/kv_menu.h"
#include "views/view_delegate.h"

class StackLibrary;

// Name and template of a new stack. In place of a template it can be one from the library.
class KCAddGroupCtlr : public KCDialog, private ViewDelegate {
 public:
  explicit KCAddGroupCtlr(StackLibrary&);
  void setTemplateMenu(const ui::Ref<KVMenu>&, const std::string& selectedTitle);
  bool runModalWithNewGroupName(const std::string& proposedName);  // true after OK
  std::string name();
  std::string templateName();
  bool setAsDefault();
  std::string libraryStackPath();  // empty: from the template

 private:
  void viewChangedIntValue(int tag, int value) override;
  int numRowsForListView(KVListView&) override;
  double heightForRow(int, KVListView&) override { return 50; }
  ui::Ref<KVListItem> listItemForRow(int row, KVListView&) override;
  StackLibrary& library_;
};
