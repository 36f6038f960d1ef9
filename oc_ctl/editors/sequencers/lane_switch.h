#pragma once
#include <span>
#include <vector>

#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/editors/sequencers/mono_note_controls.h"
#include "views/kv_slider_row2.h"

// A row that shows one of several lanes of a sequencer. Each lane keeps its binding and its tag: the row takes the tag
// of the one that it shows, and only that binding reaches the row.
class LaneSwitch {
 public:
  void create(KCModuleCtlr&, const ui::Ref<KVSliderRow2>&, std::span<const mono_note::Lane>);
  void show(unsigned lane);  // one past the last: none
  unsigned shown() const { return shown_; }
  quarlo_model::ViewSpec* spec() const { return spec_; }

 private:
  std::span<const mono_note::Lane> lanes_;
  std::vector<quarlo_base::Ref<quarlo_model::ParamBinding>> bindings_;
  quarlo_base::Ref<quarlo_model::ViewSpec> spec_;
  ui::Ref<KVSliderRow2> row_;
  unsigned shown_ = 0;
};
