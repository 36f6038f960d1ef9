/*
 * Builds the control sequencer's panel and that of its modulating variant. The base panel binds a
 * label row and a value row to the same step values and redraws them when the interpolation
 * changes; the variant runs that whole set-up through ModulatorEditor and then adds the controls
 * that choose a target. The folder for saved settings depends on which variant of the module is
 * being edited.
 */
#include "oc_ctl/editors/sequencers/kc_control_seq_ctlr.h"

#include <algorithm>

#include "model/modules/sequencers/control_seq.h"
#include "views/decorations.h"
#include "views/kv_button.h"
#include "views/palette.h"

using namespace sequencer;
using quarlo_model::SliderRowSpec;

namespace {

constexpr Control kValueControls[] = {
    push("_zeroAllBtn", event(kSeqZeroValues), "Zero All").step().tip("Set all steps to 0"),
    menu("_interpModeMenu", ControlSeq::kInterpolation, "SeqInterp"),
    menu("_rangeMenu", kSeqRangeID, "SeqScale"),
    label("_interpLbl", "Mode", Just::Centre),
    label("_rangeLbl", "Range", Just::Centre),
    label("_recModeLbl", "Rec Mode"),
    menu("_recModeMenu", kSeqRecModeID, "RecMode"),
    label("_customRangeLbl", "Custom Range"),
    real("_customRangeMinNumBox", kModMin, -99999, 99999),
    real("_customRangeMaxNumBox", kModMax, -99999, 99999),
    toggle("_quantizeBtn", kSeqQuantizeFlagID, "Quantize"),
    label("_slewLbl", "Slew"),
    slider("_slewSlider", ControlSeq::kSlew).withBox("_slewNumBox", 2),
    label("_labelModeLbl", "Seq Step Labels:"),
    menu("_labelModeMenu", kSeqLabelModeID, "LblModeB"),
    push("_invertBtn", kSeqInvertID, "Invert").step().tip("Turn the values upside down"),
};

// Neither target menu names a menu here, and the boxes for Min and Max are bound to no parameter,
// so this table alone gives them no content.
constexpr Control kTargetControls[] = {
    menu("_module1Menu", kModTargetModule, nullptr),
    menu("_param1Menu", kModTargetParam, nullptr),
    whole("_paramIndex1NBox", kModTargetIndex, 1, 1),
    toggle("_muteBtn1", kModMute, "Mute"),
    multi("_dataRateMBtn", param(kModDataRate, -1), "L|M|H"),
    label("_moduleLabel", "Target Module", Just::Centre),
    label("_paramLabel", "Target Param", Just::Centre),
    label("_indexLabel", "Index", Just::Centre),
    label("_rateSectionLabel", "Rate", Just::Centre),
    real("_minValue1NBox", {}, -99999, 99999),
    real("_maxValue1NBox", {}, -99999, 99999),
    label("_minLabel", "Min", Just::Centre),
    label("_maxLabel", "Max", Just::Centre),
    label("_pmodLabel", "Param Mod:"),
};

}  // namespace

void KCControlSeqCtlr::createBindings() {
  setupRow("_stepLabelRow", kSeqStepValueID, SliderRowSpec::newSpec(mm()), {skips(), start(), end(), now(), cursor()});
  // Shows the same step values as the label row, but also follows the parameters for minimum,
  // maximum and quantizing, so that the bars are drawn against the range now in force.
  setupRow("_controlRow", kSeqStepValueID, SliderRowSpec::newSpec(mm()),
           {skips(), start(), end(), now(), rowValue<&KVSliderRow2::setMinValueTag>(kSeqMinValueID),
            rowValue<&KVSliderRow2::setMaxValueTag>(kSeqMaxValueID), range(), labels(),
            rowValue<&KVSliderRow2::setQuantizeModeTag>(kSeqQuantizeFlagID), stripes()});
  setupMarkRows();
  setupControls({kRateControls, kStepControls, kCommandControls, kCvSequencerControls, kValueControls});
  const ui::Color ground = ui::Color::hsb(0.6166667f, 0.31f, 0.26f), row = paletteColor("SeqBlueClr");
  setupSteps({.ground = ground,
              .row = row,
              .row2 = darker(row, 0.1f),
              .border = darker(ground, 0.3f),
              .value = ui::Color::hsb(0.5583333f, 1, 1),
              .detail1 = paletteColor("k3MnDet1"),
              .detail2 = paletteColor("k3MnDet2")});
}

// Interpolation is a matter of drawing as well as a parameter, so it is caught here on its way to
// the base class. The four rows must change together, or the marks would no longer match the
// values above them.
void KCControlSeqCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  if (id == ControlSeq::kInterpolation) {
    value = std::max(value.asInt(), int(ControlSeq::kSteps));  // a new module's 0 means steps too
    for (const char* outlet : {"_stepLabelRow", "_controlRow", "_skipRow", "_selRow"})
      out<KVRow>(outlet).setDrawMode(value.asInt());
  }
  // For the interpolation this passes on the raised value, not the one received: a 0 arrives here
  // as kSteps, so the base class works with the same mode as the rows.
  ModuleEditor::updateParamId(id, index, value, ignoreTag);
}

// Two variants share this class and differ only in their refString, which must match exactly;
// every other one gets the folder from its own declaration. KCModulationSeqCtlr overrides this and
// skips the test.
std::string KCControlSeqCtlr::moduleSettingsDirName() const {
  if (refString() == "Qz05_PtchSeq") return "IntervalSeq";
  if (refString() == "Qz05_VelSeq") return "VelocitySeq";
  return decl().settingsFolder;
}

void KCModulationSeqCtlr::createBindings() {
  // Sets up the inherited rows and controls first; the lines below add to them.
  ModulatorEditor::createBindings();
  setupControls({kTargetControls});
  // The user can't type in these boxes: they have no parameter to send to, and kRangeBoxes names
  // them as the place where the target's range is shown.
  for (const char* outlet : {"_minValue1NBox", "_maxValue1NBox"}) out<KVNumberBox>(outlet).setReadonly(true);
  out<KVBlock>("_pmodBlock").setBackgroundColor(ui::Color::hsb(0.6166667f, 0.1f, 0.45f));
}
