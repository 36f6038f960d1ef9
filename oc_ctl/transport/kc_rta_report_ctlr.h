#pragma once
#include <vector>

#include "model/runtime/base/array_list.h"
#include "model/runtime/primitive/entity_id.h"
#include "oc_ctl/dialogs/kc_dialog.h"
#include "views/view_delegate.h"

class KCController;

// The automation that was recorded in the current presets of a project: a row for each parameter, which can be played,
// stopped and thrown away.
class KCRtaReportCtlr : public KCDialog, public ViewDelegate {
 public:
  explicit KCRtaReportCtlr(KCController& owner);  // whose commands it sends
  std::function<void()> tracksChanged;            // by the user: the report is no longer true
  void updateRtaReportData(const quarlo_base::ArrayList& rows);
  void updateRtaState(int state, int beatCount);  // RtaState; the beats run while it records

  int numRowsForListView(KVListView&) override { return int(tracks_.size()); }
  double heightForRow(int, KVListView&) override { return 24; }
  ui::Ref<KVListItem> listItemForRow(int row, KVListView&) override;
  void viewChangedIntValue(int tag, int value) override;
  void viewChangedIntValueListItem(int tag, int value, KVListItem&) override;

 private:
  struct Track {
    quarlo_primitive::entityId module;
    int paramId, index;
    std::string texts[6];  // one a column
    bool plays;
  };
  KCController& owner_;
  std::vector<Track> tracks_;
};

enum RtaState { RtaIdle, RtaQueued, RtaRecording };
