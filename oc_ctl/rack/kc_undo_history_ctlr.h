#pragma once
#include <vector>

#include "oc_ctl/dialogs/kc_dialog.h"
#include "views/view_delegate.h"

class KCRackCtlr;

// The user's steps since the project was opened, in a window that stays open. A click goes back or on to a step.
class KCUndoHistoryCtlr : public KCDialog, public ViewDelegate {
 public:
  explicit KCUndoHistoryCtlr(KCRackCtlr&);
  void show() override;
  void update();  // the steps may be others

  int numRowsForListView(KVListView&) override { return int(titles_.size()); }
  double heightForRow(int, KVListView&) override;
  ui::Ref<KVListItem> listItemForRow(int row, KVListView&) override;
  void itemSelectedInListView(int row, KVListView&) override;

 private:
  KCRackCtlr& rack_;
  std::vector<std::string> titles_;  // of the rows: the first is the state before all steps
  size_t numDone_ = 0;
};
