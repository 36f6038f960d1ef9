/*
 * Describes the controls of the step sequencers' panels as constant tables: each entry names an
 * outlet and gives its kind, the parameter, event or property it works on, and its text, menu,
 * icons and tip. A panel picks the tables that suit it and sets up their entries; from then on a
 * control is found by its outlet name. The lanes at the end pair a tab with a parameter and a
 * slider range. Their order carries meaning: a second row takes the last three, now Probability,
 * Rnd Jump and Velocity, so a lane added at the end would change that set.
 */
#pragma once
#include "model/modules/sequencers/param_ids.h"
#include "model/runtime/events/module_ids.h"
#include "oc_ctl/editors/control.h"
#include "views/kv_slider_row2.h"

// What the panels of all step sequencers show and send.
namespace sequencer {

using namespace quarlo_module;

// How fast the steps follow each other, how many there are, and in which order they play.
inline constexpr Control kRateControls[] = {
    label("_clockDivLbl", "Rate"),
    menu("_clockDivMenu", kSeqClockDivModeID, "ClockDiv"),
    menu("_divNmrMenu", kSeqClockDivNmrID, "1to16"),
    menu("_divDnrMenu", kSeqClockDivDnrID, "1to16"),
    real("_percentNumBox", kSeqClockDivPercentID),
    real("_speedNumBox", kSeqClockDivSpeedID),
    label("_divModeLbl", "Mode"),
    menu("_divModeMenu", kSeqExpertDivModeID, "DivMode"),
    label("_seqDirLbl", "Dir"),
    menu("_seqDirMenu", kSeqDirectionID, "SeqDir"),
    label("_hardSyncLbl", "H.Sync"),
    menu("_hardSyncMenu", kSeqHardSyncID, "HardSync"),
    label("_seqLenLbl", "Auto-Reset (Steps)", Just::Centre),
    menu("_seqLenMenu", kSeqLengthID, "SeqLen"),
    label("_seqSizeLbl", "SeqSize", Just::Centre),
    menu("_seqSizeMenu", kSeqSizeID, "SeqSize"),
    push("_doubleSeqBtn", kSeqDoubleSeqID, "Len X2").step(),
    label("_rndLbl", "Randomize", Just::Centre),
    menu("_rndMenu", kSeqRandomizeModeID, "Rndz"),
};

// Of all sequencers, beside those of the rate.
inline constexpr Control kStepControls[] = {
    label("_skipLbl", "Skip", Just::Left),
    push("_skipClearBtn", event(kSeqUnskipAll)).step("Skip").icons(Icon::SmallX, Icon::SmallX),
    push("_selectClearBtn", event(kSeqUnselectAll)).step("Select").icons(Icon::SmallX, Icon::SmallX),
    label("_loopModeLbl", "Loop:"),
    multi("_loopModeMBtn", kSeqLoopModeID, "Off|On"),
    label("_autoResetLbl", "Auto Reset:"),
    multi("_autoResetMBtn", kSeqAutoResetID, "Off|On"),
    label("_stripePatternLbl", "Bg Stripe Pattern:"),
    menu("_stripePatternMenu", kSeqStripePatternID, "StrPat"),
    multi("_playStopMBtn", kSeqRunStateID, "Stop|Play")
        .icons(Icon::Stop, Icon::Play)
        .tip("Play/Stop the sequencer. Use run-mode settings ('E' button) to link/unlink from the master transport"),
};

// Of all but the mono-note sequencer and its kin.
inline constexpr Control kCommandControls[] = {
    push("_resetBtn", event(kSeqReset)).icons(Icon::Reset, Icon::Reset),
    push("_shiftLeftBtn", kSeqShiftLeftID, "<<").step().tip("Move all sequencer steps to the left"),
    push("_shiftRightBtn", kSeqShiftRightID, ">>").step().tip("Move all sequencer steps to the right"),
    push("_rndBtn", event(kSeqRandomize))
        .step("Randomize")
        .icons(Icon::Gear, Icon::Gear)
        .tip("Change the sequence by chance, as much as the menu says"),
    label("_runModeLbl", "Run Mode:"),
};

// This table and kNoteSequencerControls both describe "_runModeMenu", for the same parameter but
// with a different list of items. A panel should therefore set up one of the two, not both.
inline constexpr Control kCvSequencerControls[] = {
    label("_selectLbl", "Sel", Just::Left),
    menu("_runModeMenu", kSeqRunModeID, "seqRunMode"),
};

// Panels also reach these controls by outlet name, so a renamed outlet must be renamed there too.
// KCNoteGridCtlr hides the mute label, its clear button, "_normAllGateBtn" and the gate adjustment
// along with the lanes, and KCGridSeqCtlr hides "_generateLbl" and "_generateBtn". Push buttons
// with event() send an event, while those with a bare id, such as the three Evolve buttons, work
// on a parameter.
inline constexpr Control kNoteSequencerControls[] = {
    label("_muteLbl", "Mute", Just::Left),
    push("_muteClearBtn", event(kSeqUnmuteAll)).step("Mute").icons(Icon::SmallX, Icon::SmallX),
    push("_normAllGateBtn", event(kSeqNormalizeTiming), "Norm All")
        .step()
        .tip("Set the shown timing of all steps to its normal value"),
    label("_gateAdjLbl", "Gate Adj", Just::Centre),
    knob("_gateAdjKnob", kNsGateAdjustID),
    label("_humanizeLbl", "Humanize"),
    knob("_humanizeKnob", kNsHumanizeID),
    label("_generateLbl", "Generate", Just::Centre),
    push("_generateBtn", kSeqGenerateNowID, "Now").step("Generate"),
    toggle("_evolveAutoBtn", property(quarlo_event::kPropAutoEvolveEnabled), "Auto"),
    label("_evolveLbl", "Evolve", Just::Centre),
    push("_evolveXBtn", kNsEvolveXID, "X").step("Evolve X"),
    push("_evolveYBtn", kNsEvolveYID, "Y").step("Evolve Y"),
    push("_evolveZBtn", kNsEvolveZID, "Z").step("Evolve Z"),
    menu("_runModeMenu", kSeqRunModeID, "noteSeqRunMode"),
    toggle("_recBtn", kSeqRecOnID)
        .icons(Icon::RedRecord, Icon::Record)
        .tip("Start Recording. Use run-mode settings ('E' button) to set recording mode"),
    label("_stepLengthModeLbl", "Step Len Mode:"),
    menu("_stepLengthModeMenu", kNsStepLengthModeID, "StepLenMode"),
};

// What a lane row can show, one at a time.
struct Lane {
  // The text that stands for the lane in the choice of lanes. The pointer doesn't own its text, so
  // it should point to a literal, as in the table below.
  const char* tab;
  // The parameter that holds the lane's value for each step.
  unsigned paramId;
  // The range has to suit the parameter: Groove goes to both sides of its middle and is Bipolar,
  // Gate grows from one end and is Unipolar, and Repeat is a count from 1 to 8. Two lanes with the
  // same kind of count can still differ in range, as Divide goes up to 16.
  KVSliderRow2::RangeMode rangeMode;
};

// In the order of "Timing Edit Mode". A sequencer with a second row of lanes shows the last three there.
inline constexpr Lane kStepLanes[] = {
    {"Gate", kNsGateLenID, KVSliderRow2::Unipolar},        {"Groove", kNsGrooveID, KVSliderRow2::Bipolar},
    {"StepLen", kNsStepLenID, KVSliderRow2::OneTo16},      {"Repeat", kNsStepRepeatID, KVSliderRow2::OneTo8},
    {"Divide", kNsDivideID, KVSliderRow2::OneTo16},        {"Probability", kNsProbabilityID, KVSliderRow2::Unipolar},
    {"Rnd Jump", kNsRandomJumpID, KVSliderRow2::Unipolar}, {"Velocity", kNsVelocityID, KVSliderRow2::Unipolar}};

}  // namespace sequencer
