#pragma once
#include <span>
#include <vector>

#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/editors/sequencers/sequencer_controls.h"
#include "views/kv_slider_row2.h"

// A row that shows one of several lanes of a sequencer. Each lane keeps its binding and its tag: the row takes the tag
// of the one that it shows, and only that binding reaches the row.
class LaneSwitch {
 public:
  void create(KCModuleCtlr&, const ui::Ref<KVSliderRow2>&, std::span<const sequencer::Lane>);
  void show(unsigned lane);                                     // one past the last: none
  static std::string tabsOf(std::span<const sequencer::Lane>);  // for a multi-button
  unsigned shown() const { return shown_; }
  quarlo_model::ViewSpec* spec() const { return spec_; }

 private:
  const KCModuleCtlr* editor_ = nullptr;
  std::span<const sequencer::Lane> lanes_;
  std::vector<quarlo_base::Ref<quarlo_model::ParamBinding>> bindings_;
  quarlo_base::Ref<quarlo_model::ViewSpec> spec_;
  ui::Ref<KVSliderRow2> row_;
  unsigned shown_ = 0;
};
