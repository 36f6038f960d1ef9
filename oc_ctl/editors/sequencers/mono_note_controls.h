#pragma once
#include "oc_ctl/editors/sequencers/sequencer_controls.h"

// The panel of the mono-note sequencer as tables.
namespace mono_note {

using namespace sequencer;

enum ParamId : int { TimingEditMode = 230, TimbreEditMode = 231, MuteStep = 242, StepLengthMode = 433 };

// What a lane row can show, one at a time.
struct Lane {
  const char* tab;
  unsigned paramId;
  int rangeMode;  // of its values, as the rows know it
};
inline constexpr Lane kTimingLanes[] = {
    {"Gate", 238, 5}, {"Groove", 493, 4}, {"StepLen", 239, 3}, {"Repeat", 241, 7}, {"Divide", 240, 3}};
inline constexpr Lane kTimbreLanes[] = {{"Velocity", 237, 5}, {"Probability", 712, 5}, {"RandJmp", 233, 5},
                                        {"CV 1", 234, 5},     {"CV 2", 235, 5},        {"CV 3", 236, 5},
                                        {"ChPress", 232, 5},  {"Pitch Glide", 516, 5}};
enum TimingLane { GateLane, GrooveLane, StepLengthLane, RepeatLane, DivideLane };

inline constexpr Control kControls[] = {
    push("_shiftLeftBtn", event(ShiftLeft), "<<").tip("Move all sequencer steps to the left"),
    push("_shiftRightBtn", event(ShiftRight), ">>").tip("Move all sequencer steps to the right"),
    push("_zeroAllPitchBtn", event(ZeroPitches)).tip("Set the pitch of all steps to 0"),
    push("_zeroAllGateBtn", event(ZeroGates), "ZeroGate"),
    push("_normAllGateBtn", event(NormalizeTiming), "Norm All")
        .tip("Set the shown timing of all steps to its normal value"),
    push("_normAllVelocityBtn", event(NormalizeTimbre), "Norm All")
        .tip("Set the shown timbre of all steps to its normal value"),
    menu("_rangeMenu", Range, "SeqPitchRange"),
    label("_rangeLbl", "Pitch Range", Just::Centre),
    label("_gateAdjLbl", "Gate Adj", Just::Centre),
    label("_velocityAdjLbl", "Vel. Adj", Just::Centre),
    label("_muteLbl", "Mute", Just::Left),
    label("_skipLbl", "Skip", Just::Left),
    label("_selLbl", "Sel", Just::Left),
    push("_muteBtn", param(33, -1), "mute").tip("Silent as long as it is pressed"),
    menu("_keyMenu", 36, "pitchBase"),
    label("_offsetsLbl", "Offsets", Just::Centre),
    label("_octaveLbl", "Octave"),
    label("_semitoneLbl", "Semitone"),
    menu("_octaveMenu", 37, "pitchOct"),
    menu("_semitoneMenu", 711, "PitchOffset"),
    label("_quantizeLbl", "Key"),
    menu("_quantizeMenu", param(56, -1), "Quant"),
    push("_legatoBtn", param(55, -1), "legato").tip("Tied notes as long as it is pressed"),
    push("_skipClearBtn", event(UnskipAll)).icons(Icon::SmallX, Icon::SmallX),
    push("_selectClearBtn", event(UnselectAll)).icons(Icon::SmallX, Icon::SmallX),
    push("_muteClearBtn", event(UnmuteAll)).icons(Icon::SmallX, Icon::SmallX),
    label("_generateLbl", "Generate", Just::Centre),
    push("_generateBtn", 566, "Now"),
    toggle("_evolveAutoBtn", property(1058), "Auto"),
    label("_evolveLbl", "Evolve", Just::Centre),
    push("_evolveXBtn", 547, "X"),
    push("_evolveYBtn", 548, "Y"),
    push("_evolveZBtn", 549, "Z"),
    label("_ccNum1Lbl", "CC Num 1"),
    whole("_ccNum1NumBox", param(133, 0), 0, 127),
    label("_ccNum2Lbl", "CC Num 2"),
    whole("_ccNum2NumBox", param(133, 1), 0, 127),
    label("_ccNum3Lbl", "CC Num 3"),
    whole("_ccNum3NumBox", param(133, 2), 0, 127),
    label("_midiChannelLbl", "MIDI Channel"),
    menu("_midiChannelMenu", 35, "1to16"),
    label("_legatoModeLbl", "Legato"),
    menu("_legatoModeMenu", 55, "onOff"),
    label("_bendRangeLbl", "Bend Range"),
    whole("_bendRangeNumBox", 73, 0, 60),
    label("_pitchGlideModeLbl", "Glide Mode"),
    menu("_pitchGlideModeMenu", 517, "PGlideMode"),
    knob("_gateAdjKnob", 31, 0, 2),
    knob("_velocityAdjKnob", 200, -1, 1),
    label("_humanizeLbl", "Humanize"),
    knob("_humanizeKnob", 567, 0, 1),
    push("_rndBtn", 424).icons(Icon::Gear, Icon::Gear),
    label("_inModeLbl", "Input"),
    menu("_inModeMenu", 767, nullptr),
    multi("_playStopMBtn", 150, "Stop|Play")
        .icons(Icon::Stop, Icon::Play)
        .tip("Play/Stop the sequencer. Use run-mode settings ('E' button) to link/unlink from the master transport"),
    label("_runModeLbl", "Play Mode:"),
    menu("_runModeMenu", RunMode, "noteSeqRunMode"),
    label("_recModeLbl", "Rec Mode:"),
    menu("_recModeMenu", RecMode, "RecMode"),
    push("_resetBtn", 130)
        .icons(Icon::Reset, Icon::Reset)
        .tip("Reset the Sequencer. Will not reset the master transport"),
    label("_recVelocityLbl", "Rec Velocity:"),
    toggle("_recBtn", RecOn)
        .icons(Icon::RedRecord, Icon::Record)
        .tip("Start Recording. Use run-mode settings ('E' button) to set recording mode"),
    label("_labelModeLbl", "Seq Step Labels:"),
    menu("_labelModeMenu", LabelMode, "LblModeA"),
    label("_stepLengthModeLbl", "Step Len Mode:"),
    menu("_stepLengthModeMenu", StepLengthMode, "StepLenMode"),
    push("_invertBtn", 29).tip("Turn the melody upside down"),
    label("_midiTransLbl", "MIDI Transpose:"),
    label("_loopModeLbl", "Loop:"),
    label("_autoResetLbl", "Auto Reset:"),
    multi("_midiTransMBtn", MidiTranspose, "Off|On"),
    multi("_loopModeMBtn", LoopMode, "Off|On"),
    multi("_autoResetMBtn", AutoReset, "Off|On"),
    multi("_recVelocityMBtn", RecVelocity, "Off|On"),
    label("_stripePatternLbl", "Bg Stripe Pattern:"),
    menu("_stripePatternMenu", StripePattern, "StrPat"),
};

}  // namespace mono_note
