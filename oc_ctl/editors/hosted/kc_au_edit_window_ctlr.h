#pragma once
#include <cmath>

#include "model/dispatcher/audio_unit_helper.h"
#include "oc_ctl/dialogs/kc_dialog.h"
#include "platform/ui/timer.h"
#include "views/view_delegate.h"

class KVLabel;

// The window of a hosted unit without an editor of its own: a row for each parameter. It reads and sets the unit's
// values itself, so it follows whatever moves them.
class KCAuEditWindowCtlr final : public quarlo_model::UnitWindow, public KCDialog, private ViewDelegate {
 public:
  KCAuEditWindowCtlr(platform::Unit&, const std::string& title);
  void show() override;
  void setUnit(platform::Unit&) override;

 private:
  // Its tags are twice its place, plus 1 for the control and 2 for the number.
  struct Row {
    ui::Ref<KVView> control, number;  // a slider and its number; a switch or a menu has none
    ui::Ref<KVLabel> note;            // what the value means, or its unit
    float shown = NAN;
  };
  void makeRows();
  Row makeRow(ui::View& sheet, const platform::UnitParam&, double y);
  void showValues();

  const platform::UnitParam& paramOfTag(int tag) const { return unit_->facts().params[size_t(tag - 1) / 2]; }
  void viewChangedIntValue(int tag, int value) override;
  void viewChangedFloatValue(int tag, float value) override;
  void setDefaultValueForView(int tag) override { edit(tag, paramOfTag(tag).initial); }
  void edit(int tag, float value);

  platform::Unit* unit_;  // it outlives its window
  std::vector<Row> rows_;
  ui::Timer timer_;
};
