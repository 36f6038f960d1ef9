#pragma once
#include "model/runtime/events/module_ids.h"
#include "oc_ctl/editors/sequencers/sequencer_controls.h"
#include "views/kv_slider_row2.h"

// The panel of the mono-note sequencer as tables.
namespace mono_note {

using namespace sequencer;

// What a lane row can show, one at a time.
struct Lane {
  const char* tab;
  unsigned paramId;
  KVSliderRow2::RangeMode rangeMode;
};
inline constexpr Lane kTimingLanes[] = {{"Gate", kNsGateLenID, KVSliderRow2::Unipolar},
                                        {"Groove", kNsGrooveID, KVSliderRow2::Bipolar},
                                        {"StepLen", kNsStepLenID, KVSliderRow2::OneTo16},
                                        {"Repeat", kNsStepRepeatID, KVSliderRow2::OneTo8},
                                        {"Divide", kNsDivideID, KVSliderRow2::OneTo16}};
inline constexpr Lane kTimbreLanes[] = {
    {"Velocity", kNsVelocityID, KVSliderRow2::Unipolar},  {"Probability", kNsProbabilityID, KVSliderRow2::Unipolar},
    {"RandJmp", kNsRandomJumpID, KVSliderRow2::Unipolar}, {"CV 1", kMnCc1ID, KVSliderRow2::Unipolar},
    {"CV 2", kMnCc2ID, KVSliderRow2::Unipolar},           {"CV 3", kMnCc3ID, KVSliderRow2::Unipolar},
    {"ChPress", kMnAftertouchID, KVSliderRow2::Unipolar}, {"Pitch Glide", kMnPitchGlideID, KVSliderRow2::Unipolar}};

inline constexpr Control kControls[] = {
    push("_shiftLeftBtn", event(kSeqShiftLeft), "<<").tip("Move all sequencer steps to the left"),
    push("_shiftRightBtn", event(kSeqShiftRight), ">>").tip("Move all sequencer steps to the right"),
    push("_zeroAllPitchBtn", event(kSeqZeroPitches)).tip("Set the pitch of all steps to 0"),
    push("_zeroAllGateBtn", event(kSeqZeroGates), "ZeroGate"),
    push("_normAllGateBtn", event(kSeqNormalizeTiming), "Norm All")
        .tip("Set the shown timing of all steps to its normal value"),
    push("_normAllVelocityBtn", event(kSeqNormalizeTimbre), "Norm All")
        .tip("Set the shown timbre of all steps to its normal value"),
    menu("_rangeMenu", kSeqRangeID, "SeqPitchRange"),
    label("_rangeLbl", "Pitch Range", Just::Centre),
    label("_gateAdjLbl", "Gate Adj", Just::Centre),
    label("_velocityAdjLbl", "Vel. Adj", Just::Centre),
    label("_muteLbl", "Mute", Just::Left),
    label("_skipLbl", "Skip", Just::Left),
    label("_selLbl", "Sel", Just::Left),
    push("_muteBtn", param(kNsMainMuteID, -1), "mute").tip("Silent as long as it is pressed"),
    menu("_keyMenu", kNsBasePitchNoteID, "pitchBase"),
    label("_offsetsLbl", "Offsets", Just::Centre),
    label("_octaveLbl", "Octave"),
    label("_semitoneLbl", "Semitone"),
    menu("_octaveMenu", kNsBasePitchOctaveID, "pitchOct"),
    menu("_semitoneMenu", kNsSemitoneOffsetID, "PitchOffset"),
    label("_quantizeLbl", "Key"),
    menu("_quantizeMenu", param(kMnQuantizeModeID, -1), "Quant"),
    push("_legatoBtn", param(kMnLegatoModeID, -1), "legato").tip("Tied notes as long as it is pressed"),
    push("_skipClearBtn", event(kSeqUnskipAll)).icons(Icon::SmallX, Icon::SmallX),
    push("_selectClearBtn", event(kSeqUnselectAll)).icons(Icon::SmallX, Icon::SmallX),
    push("_muteClearBtn", event(kSeqUnmuteAll)).icons(Icon::SmallX, Icon::SmallX),
    label("_generateLbl", "Generate", Just::Centre),
    push("_generateBtn", kSeqGenerateNowID, "Now"),
    toggle("_evolveAutoBtn", property(quarlo_event::kPropAutoEvolveEnabled), "Auto"),
    label("_evolveLbl", "Evolve", Just::Centre),
    push("_evolveXBtn", kNsEvolveXID, "X"),
    push("_evolveYBtn", kNsEvolveYID, "Y"),
    push("_evolveZBtn", kNsEvolveZID, "Z"),
    label("_ccNum1Lbl", "CC Num 1"),
    whole("_ccNum1NumBox", param(kMnCcNumID, 0), 0, 127),
    label("_ccNum2Lbl", "CC Num 2"),
    whole("_ccNum2NumBox", param(kMnCcNumID, 1), 0, 127),
    label("_ccNum3Lbl", "CC Num 3"),
    whole("_ccNum3NumBox", param(kMnCcNumID, 2), 0, 127),
    label("_midiChannelLbl", "MIDI Channel"),
    menu("_midiChannelMenu", kMnMidiChannelID, "1to16"),
    label("_legatoModeLbl", "Legato"),
    menu("_legatoModeMenu", kMnLegatoModeID, "onOff"),
    label("_bendRangeLbl", "Bend Range"),
    whole("_bendRangeNumBox", kMnBendRangeID, 0, 60),
    label("_pitchGlideModeLbl", "Glide Mode"),
    menu("_pitchGlideModeMenu", kMnPitchGlideModeID, "PGlideMode"),
    knob("_gateAdjKnob", kNsGateAdjustID, 0, 2),
    knob("_velocityAdjKnob", kNsVelocityAdjustID, -1, 1),
    label("_humanizeLbl", "Humanize"),
    knob("_humanizeKnob", kNsHumanizeID, 0, 1),
    push("_rndBtn", kSeqRandomizeID).icons(Icon::Gear, Icon::Gear),
    label("_inModeLbl", "Input"),
    menu("_inModeMenu", kSeqMidiInputModeID, nullptr),
    multi("_playStopMBtn", kSeqRunStateID, "Stop|Play")
        .icons(Icon::Stop, Icon::Play)
        .tip("Play/Stop the sequencer. Use run-mode settings ('E' button) to link/unlink from the master transport"),
    label("_runModeLbl", "Play Mode:"),
    menu("_runModeMenu", kSeqRunModeID, "noteSeqRunMode"),
    label("_recModeLbl", "Rec Mode:"),
    menu("_recModeMenu", kSeqRecModeID, "RecMode"),
    push("_resetBtn", kSeqResetID)
        .icons(Icon::Reset, Icon::Reset)
        .tip("Reset the Sequencer. Will not reset the master transport"),
    label("_recVelocityLbl", "Rec Velocity:"),
    toggle("_recBtn", kSeqRecOnID)
        .icons(Icon::RedRecord, Icon::Record)
        .tip("Start Recording. Use run-mode settings ('E' button) to set recording mode"),
    label("_labelModeLbl", "Seq Step Labels:"),
    menu("_labelModeMenu", kSeqLabelModeID, "LblModeA"),
    label("_stepLengthModeLbl", "Step Len Mode:"),
    menu("_stepLengthModeMenu", kNsStepLengthModeID, "StepLenMode"),
    push("_invertBtn", kSeqInvertID).tip("Turn the melody upside down"),
    label("_midiTransLbl", "MIDI Transpose:"),
    label("_loopModeLbl", "Loop:"),
    label("_autoResetLbl", "Auto Reset:"),
    multi("_midiTransMBtn", kSeqMidiTransposeID, "Off|On"),
    multi("_loopModeMBtn", kSeqLoopModeID, "Off|On"),
    multi("_autoResetMBtn", kSeqAutoResetID, "Off|On"),
    multi("_recVelocityMBtn", kNsRecVelocityID, "Off|On"),
    label("_stripePatternLbl", "Bg Stripe Pattern:"),
    menu("_stripePatternMenu", kSeqStripePatternID, "StrPat"),
};

}  // namespace mono_note
