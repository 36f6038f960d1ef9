/*
 * Binds all lanes once, then moves the row from lane to lane by handing over the tag and the view
 * spec.
 */
#include "oc_ctl/editors/sequencers/lane_switch.h"

void LaneSwitch::create(KCModuleCtlr& editor, const ui::Ref<KVSliderRow2>& row,
                        std::span<const sequencer::Lane> lanes) {
  editor_ = &editor;
  // Only a view of the table, which must outlive this object.
  lanes_ = lanes;
  row_ = row;
  spec_ = quarlo_model::SliderRowSpec::newSpec(editor.mm());
  for (const sequencer::Lane& lane : lanes)
    bindings_.emplace_back(editor.bindParam(editor.takeTag(), lane.paramId, -1, nullptr));
  show(0);
}

void LaneSwitch::show(unsigned lane) {
  shown_ = lane;
  // Detaches every lane first, so that past the last one nothing reaches the row.
  for (const auto& binding : bindings_) binding->setViewSpec(nullptr);
  if (lane >= bindings_.size()) return;
  row_->setTag(bindings_[lane]->getTag());
  row_->setRangeMode(lanes_[lane].rangeMode);
  bindings_[lane]->setViewSpec(spec_);
  for (int step = 0; step < row_->numCols(); ++step)  // they may have come while another lane was shown
    row_->setFloatValueIndexForTag(editor_->knownValue(lanes_[lane].paramId, step).asFloat(), step, row_->tag());
}

// Two lanes give "Velocity|Probability", in the order that show() counts.
std::string LaneSwitch::tabsOf(std::span<const sequencer::Lane> lanes) {
  std::string tabs;
  for (const sequencer::Lane& lane : lanes) tabs += (tabs.empty() ? "" : "|") + std::string(lane.tab);
  return tabs;
}
