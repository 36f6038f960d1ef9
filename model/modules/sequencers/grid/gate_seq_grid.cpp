/*
 * Gives a gate sequencer a lane page of step values as its edit page and leaves other page numbers
 * to SequencerGrid; GateSeq hands out one shared constant grid.
 */
#include "model/modules/sequencers/gate/gate_seq.h"
#include "model/modules/sequencers/grid/sequencer_grid.h"

namespace quarlo_module {
namespace {

// The empty Knob has lane 0, at which turn() returns at once, so knobs leave the steps alone.
constexpr LanePage kGateSteps(kSeqStepValueID, LanePage::bar<music::kGreenLow>, LanePage::gateValue, LanePage::Knob{});

class GateSeqGrid final : public SequencerGrid {
 public:
  const GridPage& page(const Pads& pads, unsigned number) const override {
    return number == kEditPage ? kGateSteps : SequencerGrid::page(pads, number);
  }
};
constexpr GateSeqGrid kGateSeqGrid{};

}  // namespace

const SequencerGrid& GateSeq::gridPages() const { return kGateSeqGrid; }

}  // namespace quarlo_module
