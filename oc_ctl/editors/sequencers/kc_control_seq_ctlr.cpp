#include "oc_ctl/editors/sequencers/kc_control_seq_ctlr.h"

#include <algorithm>

#include "views/decorations.h"
#include "views/kv_button.h"
#include "views/palette.h"

using namespace sequencer;
using quarlo_model::RowSpec;
using quarlo_model::SliderRowSpec;

namespace {

constexpr int kInterpolation = 175;

constexpr Control kValueControls[] = {
    push("_zeroAllBtn", event(ZeroSteps), "Zero All").tip("Set all steps to 0"),
    menu("_interpModeMenu", kInterpolation, "SeqInterp"),
    menu("_rangeMenu", Range, "SeqScale"),
    label("_interpLbl", "Mode", Just::Centre),
    label("_rangeLbl", "Range", Just::Centre),
    push("_skipClearBtn", event(UnskipAll)).icons(Icon::SmallX, Icon::SmallX),
    push("_selectClearBtn", event(UnselectAll)).icons(Icon::SmallX, Icon::SmallX),
    label("_skipLbl", "Skip", Just::Left),
    label("_selectLbl", "Sel", Just::Left),
    label("_recModeLbl", "Rec Mode"),
    menu("_recModeMenu", RecMode, "RecMode"),
    label("_customRangeLbl", "Custom Range"),
    multi("_playStopMBtn", 150, "Stop|Play").icons(Icon::Stop, Icon::Play),
    push("_resetBtn", event(ResetSeq)).icons(Icon::Reset, Icon::Reset),
    push("_shiftLeftBtn", 5002, "<<").tip("Move all sequencer steps to the left"),
    push("_shiftRightBtn", 5003, ">>").tip("Move all sequencer steps to the right"),
    label("_runModeLbl", "Run Mode:"),
    menu("_runModeMenu", RunMode, "seqRunMode"),
    label("_loopModeLbl", "Loop:"),
    label("_autoResetLbl", "Auto Reset:"),
    multi("_loopModeMBtn", LoopMode, "Off|On"),
    multi("_autoResetMBtn", AutoReset, "Off|On"),
    real("_customRangeMinNumBox", 331, -99999, 99999),
    real("_customRangeMaxNumBox", 332, -99999, 99999),
    toggle("_quantizeBtn", Quantize, "Quantize"),
    label("_slewLbl", "Slew"),
    slider("_slewSlider", 105, 0, 1).withBox("_slewNumBox", 2),
    push("_rndBtn", event(2012)).icons(Icon::Gear, Icon::Gear),
    label("_labelModeLbl", "Seq Step Labels:"),
    menu("_labelModeMenu", LabelMode, "LblModeB"),
    push("_invertBtn", 29, "Invert").tip("Turn the values upside down"),
    label("_stripePatternLbl", "Bg Stripe Pattern:"),
    menu("_stripePatternMenu", StripePattern, "StrPat"),
};

constexpr Control kTargetControls[] = {
    menu("_module1Menu", 120, nullptr),
    menu("_param1Menu", 121, nullptr),
    whole("_paramIndex1NBox", 123, 1, 1),
    toggle("_muteBtn1", 381, "Mute"),
    multi("_dataRateMBtn", param(65, -1), "L|M|H"),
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

ui::Color darker(ui::Color color, float share) { return color.blended(share, ui::Color{}); }

}  // namespace

void KCControlSeqCtlr::createBindings() {
  setupControls(kRateControls);
  setupRow("_stepLabelRow", StepValue, SliderRowSpec::newSpec(mm()), {skips(), start(), end(), now(), cursor()});
  setupRow("_controlRow", StepValue, SliderRowSpec::newSpec(mm()),
           {skips(), start(), end(), now(), rowValue<&KVSliderRow2::setMinValueTag>(MinValue),
            rowValue<&KVSliderRow2::setMaxValueTag>(MaxValue), range(), labels(),
            rowValue<&KVSliderRow2::setQuantizeModeTag>(Quantize), stripes()});
  setupRow("_skipRow", StepSkip, RowSpec::newSpec(mm()), {start(), end()});
  setupRow("_selRow", StepSelect, RowSpec::newSpec(mm()), {start(), end()});
  setupControls(kValueControls);
  const ui::Color ground = ui::Color::hsb(0.6166667f, 0.31f, 0.26f), row = paletteColor("SeqBlueClr");
  setupSteps({.ground = ground,
              .row = row,
              .row2 = darker(row, 0.1f),
              .border = darker(ground, 0.3f),
              .value = ui::Color::hsb(0.5583333f, 1, 1),
              .detail1 = paletteColor("k3MnDet1"),
              .detail2 = paletteColor("k3MnDet2")});
}

void KCControlSeqCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  if (id == kInterpolation) {
    value = std::max(value.asInt(), 1);  // a new module's 0 means steps too
    for (const char* outlet : {"_stepLabelRow", "_controlRow", "_skipRow", "_selRow"})
      out<KVRow>(outlet).setDrawMode(value.asInt());
  }
  ModuleEditor::updateParamId(id, index, value, ignoreTag);
}

std::string KCControlSeqCtlr::moduleSettingsDirName() const {
  if (refString() == "Qz05_PtchSeq") return "IntervalSeq";
  if (refString() == "Qz05_VelSeq") return "VelocitySeq";
  return decl().settingsFolder;
}

void KCModulationSeqCtlr::createBindings() {
  ModulatorEditor::createBindings();
  setupControls(kTargetControls);
  for (const char* outlet : {"_minValue1NBox", "_maxValue1NBox"}) out<KVNumberBox>(outlet).setReadonly(true);
  out<KVBlock>("_pmodBlock").setBackgroundColor(ui::Color::hsb(0.6166667f, 0.1f, 0.45f));
}
