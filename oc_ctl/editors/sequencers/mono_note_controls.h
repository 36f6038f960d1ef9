/*
 * Describes the controls and lanes of the panel as constants; nothing here runs by itself. The
 * controls are split into a common table, one for the pitch row and one for glide, so that a panel
 * can pass just those it has to setupControls(). An entry ties an outlet to a parameter or to an
 * event, and the outlet's name has to match the panel's. The tables have static storage, so a
 * LaneSwitch may keep a span of them for as long as it lives.
 */
#pragma once
#include "oc_ctl/editors/sequencers/sequencer_controls.h"

// The panel of the mono-note sequencer as tables.
namespace mono_note {

using namespace sequencer;

// A view of the first five entries of kStepLanes, not a copy: reordering that table changes the
// lanes here too. With fewer than five entries it would not compile.
inline constexpr std::span kTimingLanes = std::span(kStepLanes).first<5>();
// The position is the lane number for LaneSwitch::show(), counted from 0: 3 is "CV 1", 7 is "Pitch
// Glide", and 8 shows none. Inserting a lane shifts those after it, and their tabs with them.
inline constexpr Lane kTimbreLanes[] = {
    {"Velocity", kNsVelocityID, KVSliderRow2::Unipolar},  {"Probability", kNsProbabilityID, KVSliderRow2::Unipolar},
    {"RandJmp", kNsRandomJumpID, KVSliderRow2::Unipolar}, {"CV 1", kMnCc1ID, KVSliderRow2::Unipolar},
    {"CV 2", kMnCc2ID, KVSliderRow2::Unipolar},           {"CV 3", kMnCc3ID, KVSliderRow2::Unipolar},
    {"ChPress", kMnAftertouchID, KVSliderRow2::Unipolar}, {"Pitch Glide", kMnPitchGlideID, KVSliderRow2::Unipolar}};

// Its kin have these too.
inline constexpr Control kControls[] = {
    push("_shiftLeftBtn", event(kSeqShiftLeft), "<<").step().tip("Move all sequencer steps to the left"),
    push("_shiftRightBtn", event(kSeqShiftRight), ">>").step().tip("Move all sequencer steps to the right"),
    push("_zeroAllPitchBtn", event(kSeqZeroPitches)).step("Zero All").tip("Set the pitch of all steps to 0"),
    push("_zeroAllGateBtn", event(kSeqZeroGates), "ZeroGate").step(),
    push("_normAllVelocityBtn", event(kSeqNormalizeTimbre), "Norm All")
        .step()
        .tip("Set the shown timbre of all steps to its normal value"),
    label("_velocityAdjLbl", "Vel. Adj", Just::Centre),
    label("_selLbl", "Sel", Just::Left),
    push("_muteBtn", param(kNsMainMuteID, kEveryIndex), "mute").tip("Silent as long as it is pressed"),
    menu("_keyMenu", kNsBasePitchNoteID, "pitchBase"),
    label("_offsetsLbl", "Offsets", Just::Centre),
    label("_octaveLbl", "Octave"),
    label("_semitoneLbl", "Semitone"),
    menu("_octaveMenu", kNsBasePitchOctaveID, "pitchOct"),
    menu("_semitoneMenu", kNsSemitoneOffsetID, "PitchOffset"),
    label("_quantizeLbl", "Key"),
    menu("_quantizeMenu", param(kMnQuantizeModeID, kEveryIndex), "Quant"),
    push("_legatoBtn", param(kMnLegatoModeID, kEveryIndex), "legato").tip("Tied notes as long as it is pressed"),
    label("_midiChannelLbl", "MIDI Channel"),
    menu("_midiChannelMenu", kMnMidiChannelID, "1to16"),
    label("_legatoModeLbl", "Legato"),
    menu("_legatoModeMenu", kMnLegatoModeID, "onOff"),
    knob("_velocityAdjKnob", kNsVelocityAdjustID),
    push("_rndBtn", kSeqRandomizeID)
        .step("Randomize")
        .icons(Icon::Gear, Icon::Gear)
        .tip("Change the sequence by chance, as much as the menu says"),
    label("_inModeLbl", "Input"),
    menu("_inModeMenu", kSeqMidiInputModeID, nullptr),
    label("_runModeLbl", "Play Mode:"),
    label("_recModeLbl", "Rec Mode:"),
    menu("_recModeMenu", kSeqRecModeID, "RecMode"),
    push("_resetBtn", kSeqResetID)
        .icons(Icon::Reset, Icon::Reset)
        .tip("Reset the Sequencer. Will not reset the master transport"),
    label("_recVelocityLbl", "Rec Velocity:"),
    label("_midiTransLbl", "MIDI Transpose:"),
    multi("_midiTransMBtn", kSeqMidiTransposeID, "Off|On"),
    multi("_recVelocityMBtn", kNsRecVelocityID, "Off|On"),
    label("_ccNum#Lbl", "CC Num #").times(3),
    whole("_ccNum#NumBox", kMnCcNumID).times(3),
};

// The range and label menus set the same parameters that range() and labels() bind to a slider
// row, so a choice made here reaches such a row through the model, without a direct call.
inline constexpr Control kPitchRowControls[] = {
    menu("_rangeMenu", kSeqRangeID, "SeqPitchRange"),
    label("_rangeLbl", "Pitch Range", Just::Centre),
    push("_invertBtn", kSeqInvertID).step("Invert").tip("Turn the melody upside down"),
    label("_labelModeLbl", "Seq Step Labels:"),
    menu("_labelModeMenu", kSeqLabelModeID, "LblModeA"),
};

// These go with the kMnPitchGlideID lane, the last of kTimbreLanes.
inline constexpr Control kGlideControls[] = {
    label("_bendRangeLbl", "Bend Range"),
    whole("_bendRangeNumBox", kMnBendRangeID),
    label("_pitchGlideModeLbl", "Glide Mode"),
    menu("_pitchGlideModeMenu", kMnPitchGlideModeID, "PGlideMode"),
};

}  // namespace mono_note
