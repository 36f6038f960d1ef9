/*
 * Builds the gate sequencer's panel on top of the shared sequencer panel. It registers the control
 * tables, then sets up two rows that show the same step values, one as labels and one as gates,
 * then the rows of marks and the colours. Later changes of the run mode go through the base class
 * first, which updates its own transport controls.
 */
#include "oc_ctl/editors/sequencers/gate/kc_gate_seq_ctlr.h"

#include "model/modules/sequencers/gate/gate_seq.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "views/palette.h"

using namespace sequencer;

namespace {

constexpr Control kGateControls[] = {
    push("_zeroAllGateBtn", event(kSeqZeroGates), "Zero All").step(),
    push("_normAllGateBtn", event(kSeqNormalizeTiming), "Norm All").step(),
    label("_gateAdjLbl", "Gate Adj", Just::Centre),
    knob("_gateAdjKnob", GateSeq::kGateTime),
};

}  // namespace

void KCGateSeqCtlr::createBindings() {
  setupControls({kRateControls, kStepControls, kCommandControls, kCvSequencerControls, kGateControls});
  setupRow("_stepLabelRow", kSeqStepValueID, SliderRowSpec::newSpec(mm()), {skips(), start(), end(), now()});
  setupRow("_gateRow", kSeqStepValueID, SliderRowSpec::newSpec(mm()), {skips(), start(), end(), now(), stripes()});
  out<KVSliderRow2>("_gateRow").drawGateLabels(true);
  setupMarkRows();
  const ui::Color row = ui::Color::hsb(0.4055556f, 0.23f, 0.22f);
  setupSteps({.ground = row,
              .row = row,
              .row2 = darker(row, 0.1f),
              .border = darker(row, 0.3f),
              .value = ui::Color::hsb(0.5583333f, 1, 1),
              .detail1 = paletteColor("k3MnDet1"),
              .detail2 = paletteColor("k3MnDet2")});
  out<KVView>("_editRunModeBtn").setHidden(!mainCtlr()->isAudioUnit());
}

void KCGateSeqCtlr::updateTransControlsForRunMode(int mode) {
  ModuleEditor::updateTransControlsForRunMode(mode);
  // This comes after the base call so that it has the last word: the button is hidden in
  // kPlayNormal and shown in each other mode.
  out<KVView>("_editPlayRecModeBtn").setHidden(mode == music::kPlayNormal);
}
