/*
 * Shows the rack's undo list as rows and turns a click into as many undo or redo calls as needed.
 * Row 0 is the opened project and row n the state after n steps, so the number of steps done is
 * also the selected row.
 */
#include "oc_ctl/rack/kc_undo_history_ctlr.h"

#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "views/kv_list_view.h"
#include "views/palette.h"

namespace {
constexpr double kHistoryRowHeight = 22;
}

KCUndoHistoryCtlr::KCUndoHistoryCtlr(KCRackCtlr& rack) : KCDialog("UndoHistoryProto", "dialogPanel"), rack_(rack) {
  out<KVListView>("stepListView")->setDelegate(this);
}

void KCUndoHistoryCtlr::show() {
  KCDialog::show();
  update();
}

void KCUndoHistoryCtlr::update() {
  if (!panel_->panel()->visible()) return;
  const UndoList& steps = rack_.undoList();
  std::vector<std::string> titles{"Open Project"};
  for (size_t step = 0; step < steps.numSteps(); ++step) titles.push_back(steps.titleOf(step));
  // Unchanged content skips the reload, which leaves the user's scrolling alone.
  if (titles == titles_ && steps.numDone() == numDone_) return;
  // Both members are set before the reload because the row callbacks read them.
  titles_ = std::move(titles);
  numDone_ = steps.numDone();
  const auto list = out<KVListView>("stepListView");
  list->reload();
  list->selectItemAtIndex(int(numDone_));
  if (const auto row = list->listItemAtIndex(int(numDone_))) row->scrollToVisible(row->bounds());
}

double KCUndoHistoryCtlr::heightForRow(int, KVListView&) { return kHistoryRowHeight; }

ui::Ref<KVListItem> KCUndoHistoryCtlr::listItemForRow(int row, KVListView& list) {
  const auto item = ui::make<KVSimpleListItem>(ui::Rect{0, 0, list.bounds().w, kHistoryRowHeight});
  item->setTitle(titles_[size_t(row)]);
  // With five steps and three done, row 3 is selected and rows 4 and 5 are grey.
  if (size_t(row) > numDone_) item->setTextColor(paletteColor("Gray5Clr"));  // undone
  return item;
}

// Selecting the current row runs neither loop, so the selection made by update() changes nothing.
void KCUndoHistoryCtlr::itemSelectedInListView(int row, KVListView&) {
  if (row < 0) return;
  const UndoList& steps = rack_.undoList();
  while (steps.numDone() > size_t(row)) rack_.undo();
  while (steps.numDone() < size_t(row) && steps.canRedo()) rack_.redo();
}
