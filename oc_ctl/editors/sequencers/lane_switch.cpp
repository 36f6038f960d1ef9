#include "oc_ctl/editors/sequencers/lane_switch.h"

void LaneSwitch::create(KCModuleCtlr& editor, const ui::Ref<KVSliderRow2>& row,
                        std::span<const mono_note::Lane> lanes) {
  lanes_ = lanes;
  row_ = row;
  spec_ = quarlo_model::SliderRowSpec::newSpec(editor.mm());
  for (const mono_note::Lane& lane : lanes)
    bindings_.emplace_back(editor.bindParam(editor.takeTag(), lane.paramId, -1, nullptr));
  show(0);
}

void LaneSwitch::show(unsigned lane) {
  shown_ = lane;
  for (const auto& binding : bindings_) binding->setViewSpec(nullptr);
  if (lane >= bindings_.size()) return;
  row_->setTag(bindings_[lane]->getTag());
  row_->setRangeMode(lanes_[lane].rangeMode);
  bindings_[lane]->setViewSpec(spec_);
}
