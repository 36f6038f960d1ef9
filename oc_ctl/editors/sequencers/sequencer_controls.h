#pragma once
#include "oc_ctl/editors/control.h"

// What the panels of all step sequencers show and send.
namespace sequencer {

enum ParamId : int {
  StartStep = 14,
  EndStep = 15,
  Range = 18,
  StepValue = 21,
  StepSkip = 22,
  MinValue = 24,
  MaxValue = 25,
  BaseNote = 54,
  RecMode = 140,
  RecOn = 141,
  RunMode = 143,
  RateMode = 168,
  CurrStep = 186,
  SeqSize = 198,
  StepSelect = 203,
  Quantize = 330,
  LabelMode = 384,
  MidiTranspose = 410,
  LoopMode = 411,
  AutoReset = 412,
  Cursor = 489,
  RecVelocity = 492,
  ModWheelAsGate = 499,
  PitchWheelForCursor = 500,
  TriggerQuantize = 501,
  StripePattern = 515,
};

enum StepEvent : unsigned {
  ResetSeq = 5001,
  ShiftLeft = 5002,
  ShiftRight = 5003,
  UnskipAll = 5004,
  UnselectAll = 5007,
  ZeroSteps = 5010,
  ZeroPitches = 5011,
  ZeroGates = 5012,
  NormalizeTimbre = 5013,
  UnmuteAll = 5014,
  NormalizeTiming = 5017,
};

// How fast the steps follow each other, how many there are, and in which order they play.
inline constexpr Control kRateControls[] = {
    label("_clockDivLbl", "Rate"),
    menu("_clockDivMenu", 19, "ClockDiv"),
    menu("_divNmrMenu", 166, "1to16"),
    menu("_divDnrMenu", 167, "1to16"),
    real("_percentNumBox", 217, 0.1f, 9999),
    real("_speedNumBox", 550, 1, 400),
    label("_divModeLbl", "Mode"),
    menu("_divModeMenu", RateMode, "DivMode"),
    label("_seqDirLbl", "Dir"),
    menu("_seqDirMenu", 20, "SeqDir"),
    label("_hardSyncLbl", "H.Sync"),
    menu("_hardSyncMenu", 17, "HardSync"),
    label("_seqLenLbl", "Auto-Reset (Steps)", Just::Centre),
    menu("_seqLenMenu", 16, "SeqLen"),
    label("_seqSizeLbl", "SeqSize", Just::Centre),
    menu("_seqSizeMenu", SeqSize, "SeqSize"),
    push("_doubleSeqBtn", 702, "Len X2"),
    label("_rndLbl", "Randomize", Just::Centre),
    menu("_rndMenu", 370, "Rndz"),
};

}  // namespace sequencer
