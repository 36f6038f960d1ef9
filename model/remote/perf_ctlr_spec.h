/*
 * Describes a controller with knobs and buttons beside a separate keyboard connection: the key
 * number and label of each control, and the connections it needs. The key numbers tie it to
 * PerfRemoteManager, which receives them in its key events and keeps one of them as its mode. A
 * row of the table covers either one key or a run of keys, and the type of a control follows from
 * which of the two it is.
 */
#pragma once
#include "model/remote/mapped_ctlr_spec.h"

namespace quarlo_model {

// A control surface, and a keyboard beside it, to play the sequencers of a project: one stack at a time has the focus.
class PerfCtlrSpec : public MappedCtlrSpec<PerfCtlrSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("pfcs"), "PerfCtlrSpec", "PerfCtlrSpec"};
  // The playing modes must stay consecutive from kModeOff: PerfRemoteManager subtracts kModeOff to
  // get the sequencer's input mode, so kModeStepRec, 3, becomes 2.
  enum Key {
    kModeOff = 1,
    kModeRealtimeRec,
    kModeStepRec,
    kModeTranspose,
    kModeThru,
    kModeOps,
    kModePickStack,
    kModeReprogram,
    kModeSeqControl,
    kPrevStack = 48,
    kNextStack,
    kStack,
    kLastStack = 66,
    kClear = 70,
    kErase,
    kMute,
    kInvert,
    kDouble,
    kShiftLeft,
    kShiftRight,
    kGenerate,
    kEvolveX,
    kEvolveY,
    kEvolveZ,
    kPrevPreset = 90,
    kNextPreset,
    kDupPreset,
    kRevertPreset,
    // The table ends a run one key before the next begins, so the stack knobs are 100 to 115.
    // Moving a start also moves the end of the run before it.
    kStackKnob = 100,
    kStackButton = 116,
    kGlobalKnob = 132,
    kGlobalButton = 148,
    kLastGlobalButton = 163,
  };
  static constexpr ControlRow kControls[] = {
      {kModeOff, kModeOff, "MODE: Off", 1},
      {kModeRealtimeRec, kModeRealtimeRec, "MODE: RT Rec", 1},
      {kModeStepRec, kModeStepRec, "MODE: Step Rec", 1},
      {kModeTranspose, kModeTranspose, "MODE: Transpose", 1},
      {kModeThru, kModeThru, "MODE: Thru", 1},
      {kModeOps, kModeOps, "MODE: Ops"},
      {kModePickStack, kModePickStack, "KB MODE: Pick Stack"},
      {kModeReprogram, kModeReprogram, "MODE: Re-Prog"},
      {kModeSeqControl, kModeSeqControl, "MODE: Seq Ctl"},
      {kPrevStack, kPrevStack, "NAV: Prev Stack", 1},
      {kNextStack, kNextStack, "NAV: Next Stack", 1},
      {kStack, kLastStack, "NAV: Stack %d\n", 16},
      {kClear, kClear, "OP: Clear", 1},
      {kErase, kErase, "OP: Erase", 1},
      {kMute, kMute, "OP: Mute", 1},
      {kInvert, kInvert, "OP: Invert", 1},
      {kDouble, kDouble, "OP: Double", 1},
      {kShiftLeft, kShiftLeft, "OP: Shift L", 1},
      {kShiftRight, kShiftRight, "OP: Shift R", 1},
      {kGenerate, kGenerate, "OP: Generate", 1},
      {kEvolveX, kEvolveX, "OP: Evolve X", 1},
      {kEvolveY, kEvolveY, "OP: Evolve Y", 1},
      {kEvolveZ, kEvolveZ, "OP: Evolve Z", 1},
      {kPrevPreset, kPrevPreset, "OP: Prev Preset", 1},
      {kNextPreset, kNextPreset, "OP: Next Preset", 1},
      {kDupPreset, kDupPreset, "OP: Dup Preset", 1},
      {kRevertPreset, kRevertPreset, "OP: Revert Preset"},
      {kStackKnob, kStackButton - 1, "Stack Knob %d\n", 16},
      {kStackButton, kGlobalKnob - 1, "Stack Button %d\n", 16},
      {kGlobalKnob, kGlobalButton - 1, "Global Knob %d\n", 16},
      {kGlobalButton, kLastGlobalButton, "Global Button %d\n", 16},
  };

  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
  RemoteManager* createRemoteManager(bool multipleManagers) override;
  // As no output is asked for, RemoteDispatch enables this set-up with a MIDI input alone. When
  // channel is true it compares the channels of events too.
  ControllerIo io() const override {  // the second connection is the keyboard's
    return {.mode = ControllerIo::kKeyboardConnection,
            .nav = ControllerIo::kMidi,
            .edit = ControllerIo::kMidi,
            .output = false,
            .channel = isMidi()};
  }
  // A row of one key is a lit switch, such as kMute, 72 to 72. Knob 105 lies in a run and key 45
  // in no row: both give kAnyControl.
  int controlTypeForKey(int key) const override {
    const ControlRow* row = rowFor(kControls, key);
    return row && row->first == row->last ? kLitSwitch : kAnyControl;
  }
};

}  // namespace quarlo_model
