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

// Asks for it. It warns of a stack that would be replaced.
class KCExportStackCtlr : public KCDialog, private ViewDelegate {
 public:
  explicit KCExportStackCtlr(StackLibrary&);
  bool runExportOf(const StackExport& proposed);  // whether OK was pressed

  std::string stackName();
  std::string author();
  std::string description();  // as files store it
  float origBpm();
  std::vector<std::string> tags();
  std::string category();

 private:
  void viewChangedIntValue(int tag, int value) override;
  void showCategories();
  void runExistsCheck();
  StackLibrary& library_;
};
