#pragma once
#include <memory>
#include <vector>

#include "oc_ctl/dialogs/kc_dialog.h"

class NameTable;

// Which stacks of another project to take.
class KCGroupImportCtlr : public KCDialog {
 public:
  KCGroupImportCtlr();
  bool runModalForGroupNames(std::vector<std::string> names, std::string sessionPath);  // true after OK
  const std::vector<int>& selectedRows() const { return selectedRows_; }                // ascending
  const std::string& pathName() const { return pathName_; }

 private:
  std::string pathName_;
  std::vector<int> selectedRows_;
  ui::Ref<NameTable> tableView_;
};
