#pragma once
#include <vector>

#include "model/music/units.h"
#include "oc_ctl/dialogs/kc_dialog.h"
#include "views/view_delegate.h"

class StackLibrary;

// What the library shall say of a stack that goes there.
struct StackExport {
  std::string stackName, author, description;
  float origBpm = music::kDefaultTempo;
};

class KCExportStackCtlr : public KCDialog, private ViewDelegate {
 public:
  KCExportStackCtlr(StackLibrary&, const StackExport& proposed);
  bool runModalWithName(const std::string& stackName);  // true after OK

  std::string stackName();
  std::string author();
  std::string description();  // as files store it
  float origBpm();
  std::vector<std::string> tags();
  std::string category();

 private:
  void viewChangedIntValue(int tag, int value) override;
  void showCategories();
  StackLibrary& library_;
};
