#pragma once
#include "model/runtime/events/module_ids.h"

// The parameters of sequencers. Files, controllers and remotes know them by these numbers.
namespace quarlo_module {

enum SequencerParamId : unsigned {
  // Of all sequencers
  kSeqSizeID = 198,
  kSeqCurrStepID = 186,
  kSeqStartStepID = 14,
  kSeqEndStepID = 15,
  kSeqLengthID = 16,
  kSeqDirectionID = 20,
  kSeqHardSyncID = 17,
  kSeqRunStateID = 150,
  kSeqResetID = 130,
  kSeqClockDivModeID = 19,
  kSeqClockDivNmrID = 166,
  kSeqClockDivDnrID = 167,
  kSeqClockDivPercentID = 217,
  kSeqClockDivSpeedID = 550,
  kSeqExpertDivModeID = 168,
  kSeqBeatsPerStepID = 165,
  kSeqRunModeID = 143,
  kSeqTriggerInPortID = 142,
  kSeqClockInPortID = 28,
  kSeqCtlOutPortID = 185,
  kSeqRecModeID = 140,
  kSeqRecOnID = 141,
  kSeqCursorID = 489,
  kSeqIncrementCursorID = 497,
  kSeqDecrementCursorID = 498,
  kSeqStripePatternID = 515,
  kSeqQuantizeFlagID = 330,
  kSeqRandomizeModeID = quarlo_event::kRndModeParam,
  kSeqMidiTransposeID = 410,
  kSeqLoopModeID = 411,
  kSeqAutoResetID = 412,
  kSeqTriggerQuantizeID = 501,
  kSeqRandomizeID = 424,
  kSeqShiftLeftID = 5002,
  kSeqShiftRightID = 5003,
  kSeqDoubleSeqID = 702,
  kSeqClearSeqID = 766,
  kSeqStepValueID = 21,
  kSeqStepSkipValueID = 22,
  kSeqStepMuteID = 202,
  kSeqStepSelectID = 203,
  kSeqUsePitchWheelForCursorID = 500,
  kSeqGenerateNowID = 566,
  kSeqMidiInputModeID = 767,
  // Of those that play control signals
  kSeqTriggerOutPortID = 431,
  kSeqStepOutPortID = 432,
  // Of those that have a range
  kSeqRangeID = 18,
  kSeqMinValueID = 24,
  kSeqMaxValueID = 25,
  kSeqInvertID = 29,
  kSeqLabelModeID = 384,
  // Of those that play notes
  kNsGateAdjustID = 31,
  kNsVelocityAdjustID = 200,
  kNsMainMuteID = 33,
  kNsBasePitchNoteID = 36,
  kNsBasePitchOctaveID = 37,
  kNsBaseNoteNumID = 54,
  kNsTimingEditModeID = 230,
  kNsTimbreEditModeID = 231,
  kNsGateLenID = 238,
  kNsGrooveID = 493,
  kNsStepLenID = 239,
  kNsDivideID = 240,
  kNsVelocityID = 237,
  kNsStepRepeatID = 241,
  kNsRandomJumpID = 233,
  kNsMuteStepID = 242,
  kNsMidiInPortID = 191,
  kNsStepLengthModeID = 433,
  kNsRecVelocityID = 492,
  kNsRecModWheelAsGateID = 499,
  kNsEvolveXID = 547,
  kNsEvolveYID = 548,
  kNsEvolveZID = 549,
  kNsHumanizeID = 567,
  kNsProbabilityID = 712,
  kNsProbabilityActionID = 713,
  kNsSemitoneOffsetID = 711,
  kNsDirectMidiOutID = 750,
  kNsMidiOutPortID = 188,
  kNsGateOutPortID = 206,
  kNsDivideInPortID = 339,
  // Of mono-note sequencers and their kin
  kMnLegatoModeID = 55,
  kMnQuantizeModeID = 56,
  kMnMidiChannelID = 35,
  kMnCcNumID = 133,
  kMnAftertouchID = 232,
  kMnCc1ID = 234,
  kMnCc2ID = 235,
  kMnCc3ID = 236,
  kMnPitchGlideID = 516,
  kMnBendRangeID = 73,
  kMnPitchGlideModeID = 517,
  kMnVelocityBaseID = 38,
  kMnVelocityScaleID = 39,
  kMnPitchInPortID = 51,
  kMnVelocityInPortID = 53,
  kMnVelocityOutPortID = 207,
  kMnCv1OutPortID = 261,
  kMnCv2OutPortID = 262,
  kMnCv3OutPortID = 263,
  // Of those whose steps are sets of notes or of rows: 32 in each
  kPnPitchBitmap1ID = 310,
  kPnPitchBitmap2ID = 311,
  kPnPitchBitmap3ID = 312,
  kPnPitchBitmap4ID = 313,
  // Of the drum and the matrix sequencer, which only keep them
  kNsKeptGateLengthID = 90,
  kNsKeptOutChannelID = 35,
  kNsKeptVelocityMainScaleID = 88,
  kNsKeptVelocityAuxScaleID = 89,
  // Of the drum sequencer: two runs of eight tracks
  kDsStepValues1ID = 359,
  kDsStepValues9ID = 726,
};

// What editors and remotes ask of sequencers, beside setting their parameters. Events are counted apart from those:
// the two shifts happen to have the same numbers in both.
enum SequencerEvent : unsigned {
  kEvolveXEvent = 1716,
  kEvolveYEvent = 1717,
  kEvolveZEvent = 1718,
  kSeqRandomize = 2012,
  kSeqReset = 5001,
  kSeqShiftLeft = 5002,
  kSeqShiftRight = 5003,
  kSeqUnskipAll = 5004,
  kSeqSkipAll = 5005,
  kSeqUnselectAll = 5007,
  kSeqSelectAll = 5008,
  kSeqZeroValues = 5010,
  kSeqZeroPitches = 5011,
  kSeqZeroGates = 5012,
  kSeqNormalizeTimbre = 5013,
  kSeqUnmuteAll = 5014,
  kSeqMuteAll = 5015,
  kSeqNormalizeTiming = 5017,
  kSeqEditSkips = 5050,  // plus a MarkEdit, as the next two
  kSeqEditSelection = 5100,
  kSeqEditMutes = 5150,
  kSeqInvertValues = 5161,
  kSeqPlayStep = 5200,
  kSeqStopStep = 5201,
};

// Of the skip, select or mute marks. Which steps, short of all, is left to chance.
enum MarkEdit : unsigned {
  kMarkOne,
  kMarkQuarter,
  kMarkHalf,
  kMarkThreeQuarters,
  kMarkAll,
  kInvertMarks,
  kUnmarkOne,
  kUnmarkQuarter,
  kUnmarkHalf,
  kUnmarkThreeQuarters,
  kUnmarkAll,
};
constexpr unsigned operator+(SequencerEvent first, MarkEdit edit) { return unsigned(first) + unsigned(edit); }

enum RecMode : int { kStepRecording, kRealtimeRecording };
enum InputMode : int { kInputOff, kInputRealtimeRec, kInputStepRec, kInputTranspose, kInputThru };
inline constexpr int kTransposeByKeys = 1;  // of kSeqMidiTransposeID; the matrix sequencer has more modes
enum StepLengthMode : int { kStepLengthByTable, kStepLengthByFactor };
enum TimingEditMode : int { kEditGates, kEditGroove, kEditStepLengths, kEditRepeats, kEditDivides };
inline constexpr int kNumEditModes = 8;  // of timing, and of timbre

}  // namespace quarlo_module
