/*
 * Declares the parameters of the live sampler as constant tables and derives the kit's variant
 * from them. Each row joins an id from SamplerIds with a label, flags, a range and an initial
 * value. The rows are split into tables by what they belong to, so that a module can join just
 * those it needs: SampleKit takes the module, port and record rows, and passes the joined array
 * through forKit. That changes flags and labels by id, guided by the small lists near the end, and
 * leaves ids and ranges alone. No state is kept here.
 */
#pragma once
#include <algorithm>

#include "model/modules/samplers/live/sampler_ids.h"
#include "model/rack/module/standard_module.h"

namespace quarlo_module {

using namespace quarlo_model;

// The parameters of the live sampler, and what the kit and a new record have otherwise. Some initial values lie outside
// their ranges; files have them so.
struct SamplerTables : SamplerIds {
  // The flags of a button or control that acts on whatever buffer or zone is current.
  // kRecordAction is built on it too, so a flag added here also reaches record rows such as
  // kMultiply and kLoopClear.
  static constexpr unsigned kCurrentItem = kPfAction | kPfAssignable | kPfNotify;
  // Three of these build on each other: a value has run state and stays out of presets, a setting
  // also notifies, and a control can also be assigned. An action differs: it comes from
  // kCurrentItem and has no kPfRunState. A row picks the narrowest set that fits, so kRecLocation,
  // which is a mere value, does not notify, while kFeedback notifies and can be assigned.
  static constexpr unsigned kRecordValue = kPfRunState | kPfNoPreset, kRecordSetting = kRecordValue | kPfNotify,
                            kRecordControl = kRecordSetting | kPfAssignable, kRecordAction = kCurrentItem | kPfNoPreset;
  // Passed as the last argument of each row in kOfRecords, so it must not be used as a bound when
  // going through zones or buffers.
  static constexpr unsigned kItems = 2;  // only says that it is a list: there are as many as zones, or as buffers

  // After the flags come the lowest, the highest and the initial value, then for lists a count.
  // The 16 input and output levels are two for each of the 8 ports. The two global selectors reach
  // up to 10, which is more than globalZoneParam has rows for: type 7, say, yields 0, so whoever
  // uses its answer must be ready for no parameter.
  static constexpr ParamDecl kOfModule[] = {
      intParam(kNumVoices, "Num Voices", kPfKeep, 1, 16, 8),
      intParam(kZonesOrGlobals, "Zones/Globals", kPfKeep, 0, 1, 0),
      intParam(kGlobalParamType, "Global Param Type", kPfKeep | kPfNotify, 0, 10, 0),
      intParam(kGlobalParam, "Global Param", kPfKeep | kPfNotify, 0, 10, 0),
      intParam(kSynthTabs, "Synth Tabs", kPfKeep, 0, 3, 0),
      floatParam(kMasterVolume, "Master Volume", kPfAssignable | kPfNotify, 0, 120, 100),
      intParam(kMainMute, "Main Mute", kPfAssignable | kPfNotify, 0, 1, 0),
      floatParam(kInputLevels, "Audio Input Levels", kPfStatus | kPfList, 0, 2, -90, 16),
      floatParam(kOutputLevels, "Audio Output Levels", kPfStatus | kPfList, 0, 2, -90, 16),
      floatParam(kZoneLevels, "Audio Levels", kPfStatus | kPfList, 0, 2, -90, 2),
  };
  // A table of its own, because the kit joins the others without it. The ranges are not always
  // those of the parameter behind the control: kCurrZoneSpeed runs from 0 to 127 but kSpeed from
  // 0.0625 to 16, kCurrZoneCutoff starts at 0 but kFilterCutoff at 10, and kCurrBufferInputLevel
  // ends at 100 but kInputLevel at 120. A value therefore cannot be taken over between them
  // without thought for its range.
  static constexpr ParamDecl kOfCurrentItems[] = {
      intParam(kPrevBuffer, "Prev Buffer", kCurrentItem, 0, 1, 0),
      intParam(kNextBuffer, "Next Buffer", kCurrentItem, 0, 1, 0),
      intParam(kPrevZone, "Prev Zone", kCurrentItem, 0, 1, 0),
      intParam(kNextZone, "Next Zone", kCurrentItem, 0, 1, 0),
      intParam(kCurrBufferRec, "Curr Buffer Rec", kCurrentItem, 0, 1, 0),
      intParam(kCurrBufferOverdub, "Curr Buffer Overdub", kCurrentItem, 0, 1, 0),
      intParam(kCurrBufferMultiply, "Curr Buffer Multiply", kCurrentItem, 0, 1, 0),
      intParam(kCurrBufferReplace, "Curr Buffer Replace", kCurrentItem, 0, 1, 0),
      intParam(kCurrBufferMuteAll, "Curr Buffer Mute All", kCurrentItem, 0, 1, 0),
      intParam(kCurrBufferUndo, "Curr Buffer Undo Loop", kCurrentItem, 0, 1, 0),
      intParam(kCurrBufferRedo, "Curr Buffer Redo Loop", kCurrentItem, 0, 1, 0),
      intParam(kCurrBufferClear, "Curr Buffer Clear Loop", kCurrentItem, 0, 1, 0),
      intParam(kCurrZonePlay, "Curr Zone Play", kCurrentItem, 0, 1, 0),
      intParam(kCurrZoneMark, "Curr Zone Mark", kCurrentItem, 0, 1, 0),
      intParam(kCurrZoneLoop, "Curr Zone Loop", kCurrentItem, 0, 1, 0),
      intParam(kCurrZoneReverse, "Curr Zone Reverse", kCurrentItem, 0, 1, 0),
      intParam(kCurrZoneHalfSpeed, "Curr Zone HalfSpeed", kCurrentItem, 0, 1, 0),
      floatParam(kCurrZoneCutoff, "Curr Zone Cutoff", kCurrentItem, 0, 127, 127),
      floatParam(kCurrZoneResonance, "Curr Zone Resonance", kCurrentItem, 0, 1, 0),
      floatParam(kCurrZoneXFade, "Curr Zone XFade", kCurrentItem, 0, 1, 0),
      floatParam(kCurrZoneSpeed, "Curr Zone Speed", kCurrentItem, 0, 127, 127),
      floatParam(kCurrBufferFeedback, "Curr Buffer Feedback", kCurrentItem, 0, 100, 100),
      floatParam(kCurrBufferInputLevel, "Curr Buffer Input Lvl", kCurrentItem, 0, 100, 100),
  };
  // Labels count from 1 and the last argument from 0, so In 3 is kFirstInput + 2 with place 2. The
  // input ids must follow each other without a gap, as forKit recognizes them by their distance
  // from kFirstInput. An input beyond the eighth would need a larger kAudioPorts to be recognized
  // there.
  static constexpr ParamDecl kOfPorts[] = {
      portParam(kMidiIn, "MIDI Src Port", 0),  portParam(kFirstInput, "In 1", 0),
      portParam(kFirstInput + 1, "In 2", 1),   portParam(kFirstInput + 2, "In 3", 2),
      portParam(kFirstInput + 3, "In 4", 3),   portParam(kFirstInput + 4, "In 5", 4),
      portParam(kFirstInput + 5, "In 6", 5),   portParam(kFirstInput + 6, "In 7", 6),
      portParam(kFirstInput + 7, "In 8", 7),   portParam(kFirstOutput, "Out 1", 0),
      portParam(kFirstOutput + 1, "Out 2", 1), portParam(kFirstOutput + 2, "Out 3", 2),
      portParam(kFirstOutput + 3, "Out 4", 3), portParam(kFirstOutput + 4, "Out 5", 4),
      portParam(kFirstOutput + 5, "Out 6", 5), portParam(kFirstOutput + 6, "Out 7", 6),
      portParam(kFirstOutput + 7, "Out 8", 7),
  };
  // Rows of buffers come first, up to kZoomEnd, and rows of zones follow from kZoneType on. What
  // decides between the two is the id, not the place: isBufferParam and isZoneParam test the
  // ranges 6001 to 6041 and 5001 to 5082. A new row needs an id inside the right range, or
  // kLastBufferParam or kLastZoneParam must move with it. The kit gets these rows too, so a
  // changed range or initial value holds for both modules, and a new row that the kit should not
  // offer also has to go into kHiddenInKit.
  static constexpr ParamDecl kOfRecords[] = {
      intParam(kRecOn, "RecOn", kRecordControl, 0, 1, 0, kItems),
      intParam(kRecEnable, "Rec Enable", kRecordSetting, 0, 1, 0, kItems),
      intParam(kOverdub, "Overdub", kRecordControl, 0, 1, 0, kItems),
      intParam(kMultiply, "Loop Multiply", kRecordAction, 0, 1, 0, kItems),
      intParam(kReplace, "Loop Replace", kRecordAction, 0, 1, 0, kItems),
      intParam(kLoopClear, "Loop Clear", kRecordAction, 0, 1, 0, kItems),
      intParam(kLoopUndo, "Loop Undo", kRecordAction, 0, 1, 0, kItems),
      intParam(kLoopRedo, "Loop Redo", kRecordAction, 0, 1, 0, kItems),
      intParam(kSlice, "Slice", kRecordAction, 0, 1, 0, kItems),
      floatParam(kFeedback, "Feedback", kRecordControl, 0, 100, 100, kItems),
      floatParam(kRecLocation, "Rec Location", kRecordValue | kPfKeep, 0, 100, 0, kItems),
      floatParam(kDuckingAmount, "Ducking Amt", kRecordControl, 0, 100, 0, kItems),
      floatParam(kInputLevel, "Input Level", kRecordControl | kPfList, 0, 120, 100, kItems),
      intParam(kLooperMode, "Looper Mode", kRecordSetting, 0, 2, 0, kItems),
      intParam(kRecStyle, "Buffer Rec Style", kRecordSetting, 0, 1, 0, kItems),
      intParam(kShowLooperControls, "Show Looper Controls", kRecordSetting, 0, 1, 0, kItems),
      intParam(kShowSlicePanel, "Show Slice Panel", kRecordSetting, 0, 1, 0, kItems),
      intParam(kSliceMode, "Slice Mode", kRecordSetting, 0, 2, 0, kItems),
      intParam(kSliceWithTail, "Slice W/ Tail", kRecordSetting, 0, 1, 0, kItems),
      intParam(kNumSlices, "Slice Num Slices", kRecordSetting, 1, 32, 8, kItems),
      intParam(kSliceBeats, "Slice Len In Beats", kRecordSetting, 1, 128, 4, kItems),
      floatParam(kSliceSensitivity, "Slice Sens", kRecordSetting, 0, 100, 50, kItems),
      floatParam(kSliceMinLength, "Slice Min Length", kRecordSetting, 10, 1000, 50, kItems),
      floatParam(kSliceThreshHigh, "Slice Thresh High", kRecordSetting, -20, -10, -50, kItems),
      intParam(kRecBeatSync, "Rec Beat Sync", kRecordSetting, 0, 1, 0, kItems),
      floatParam(kRecThreshold, "Rec Threshold", kRecordSetting, -90, -10, -90, kItems),
      intParam(kSliceAssignMode, "Slice Note Assign Mode", kRecordSetting, 0, 2, 0, kItems),
      intParam(kSliceStartNote, "Slice Note Assign Start", kRecordSetting, 0, 120, 36, kItems),
      intParam(kSliceChannel, "Slice Note Assign Channel", kRecordSetting, -1, 15, 0, kItems),
      intParam(kBufferInput, "Buffer Audio Input", kRecordSetting | kPfList, 0, 16, 0, kItems),
      intParam(kAutoSave, "Auto-Save Recordings", kRecordSetting, 0, 1, 0, kItems),
      intParam(kBufferState, "Buffer State", kRecordValue | kPfList | kPfKeep, 0, 4, 0, kItems),
      intParam(kAllocMultBuffer, "Alloc Mult Buffer", kRecordValue | kPfList | kPfKeep, 0, 1, 1, kItems),
      intParam(kMultBufferFraction, "Mult Buffer Frac", kRecordValue | kPfList | kPfKeep, 2, 32, 4, kItems),
      intParam(kMultQuantize, "Mult Buffer Quantize", kRecordValue | kPfList | kPfKeep, 0, 3, 1, kItems),
      floatParam(kRecTapTuning, "Rec Tap Tuning", kRecordSetting | kPfList, 24, 96, 60, kItems),
      floatParam(kRecTapSpeed, "Rec Tap Speed", kRecordSetting | kPfList | kPfKeep, 0.125f, 8, 1, kItems),
      intParam(kRecTapDirection, "Rec Tap Dir", kRecordSetting | kPfList | kPfKeep, 0, 1, 0, kItems),
      floatParam(kZoomStart, "Zoom Start (%)", kRecordSetting | kPfList, 0, 100, 0, kItems),
      floatParam(kZoomEnd, "Zoom End (%)", kRecordSetting | kPfList, 0, 100, 100, kItems),
      intParam(kZoneType, "Zone Type", kRecordSetting | kPfList, 0, 2, 0, kItems),
      intParam(kZoneBuffer, "Curr Buffer For Zone", kRecordControl | kPfList, 0, 127, 0, kItems),
      intParam(kPlay, "Play", kRecordControl | kPfList, 0, 1, 0, kItems),
      intParam(kLatch, "Latch", kRecordControl | kPfList, 0, 1, 1, kItems),
      floatParam(kCoarseTune, "Coarse Tune", kRecordControl | kPfList, -48, 48, 0, kItems),
      intParam(kIntervalOffset, "Interval Offset", kRecordControl | kPfList, -12, 12, 0, kItems),
      intParam(kOctaveOffset, "Octave Offset", kRecordControl | kPfList, -4, 4, 0, kItems),
      floatParam(kDetune, "Detune", kRecordControl | kPfList, -100, 100, 0, kItems),
      intParam(kTrackPitch, "Track Pitch", kRecordControl | kPfList, 0, 1, 0, kItems).internal("Base Note"),
      intParam(kBaseNote, "Base Note Number", kRecordControl | kPfList, 0, 127, 60, kItems).internal("Base Note"),
      intParam(kBoundsMode, "Sample Bounds Mode", kRecordSetting | kPfList, 0, 1, 0, kItems),
      floatParam(kSampleStart, "Sample Start (%)", kRecordControl | kPfList, 0, 100, 0, kItems),
      floatParam(kLoopStart, "Loop Start (%)", kRecordControl | kPfList, 0, 100, 0, kItems),
      floatParam(kLoopEnd, "Loop End (%)", kRecordControl | kPfList, 0, 100, 100, kItems),
      floatParam(kLoopLength, "Loop Length (%)", kRecordControl | kPfList, 0, 100, 100, kItems),
      floatParam(kLoopLengthNote, "Loop Length NoteNum", kRecordControl | kPfList, 0, 127, 60, kItems),
      intParam(kBoundsQuantMode, "Bounds Quant Mode", kRecordSetting, 0, 1, 1, kItems),
      floatParam(kBoundsQuantFraction, "Bounds Quant Frac", kRecordValue, -1, 1, -1, kItems),
      floatParam(kEnv1Attack, "Env1 Attack", kRecordControl | kPfList, -40, 10, -20, kItems),
      floatParam(kEnv1HoldTime, "Env1 Hold Time", kRecordControl | kPfList, -40, 10, -30, kItems),
      floatParam(kEnv1Decay, "Env1 Decay", kRecordControl | kPfList, -40, 10, -20, kItems),
      floatParam(kEnv1Sustain, "Env1 Sustain", kRecordControl | kPfList, 0, 1, 1, kItems),
      floatParam(kEnv1Release, "Env1 Release", kRecordControl | kPfList, -40, 10, -20, kItems),
      floatParam(kFilterCutoff, "Filter Cutoff", kRecordControl | kPfList, 10, 127, 127, kItems),
      floatParam(kFilterEnvAmount, "Filter Env Amt", kRecordControl, -60, 60, 0, kItems),
      floatParam(kFilterResonance, "Filter Resonance", kRecordControl | kPfList, 0, 1, 0, kItems),
      intParam(kFilterMode, "Filter Mode", kRecordControl, 0, 3, 1, kItems),
      intParam(kMidiChannel, "Midi Channel", kRecordValue | kPfList, -1, 15, -1, kItems),
      intParam(kMinNote, "MinNoteNum", kRecordSetting | kPfList, 0, 127, 0, kItems),
      intParam(kMaxNote, "MaxNoteNum", kRecordSetting | kPfList, 0, 127, 127, kItems),
      floatParam(kMinVelocity, "MinVelocity", kRecordSetting | kPfList, 0, 1, 0, kItems),
      floatParam(kMaxVelocity, "MaxVelocity", kRecordSetting | kPfList, 0, 1, 1, kItems),
      intParam(kLinkSampleStart, "Link Sample Start & Loop Start", kRecordSetting, 0, 1, 1, kItems),
      intParam(kLinkLoopEnd, "Link Loop Start & Loop End", kRecordSetting, 0, 1, 1, kItems),
      floatParam(kEnv2Attack, "Env2 Attack", kRecordControl, -40, 10, -20, kItems),
      floatParam(kEnv2HoldTime, "Env2 Hold Time", kRecordControl, -40, 10, -20, kItems),
      floatParam(kEnv2Decay, "Env2 Decay", kRecordControl, -40, 10, -20, kItems),
      floatParam(kEnv2Sustain, "Env2 Sustain", kRecordControl, 0, 1, 1, kItems),
      floatParam(kEnv2Release, "Env2Release", kRecordControl, -40, 10, -20, kItems),
      intParam(kLfoWaveform, "LFO Waveform", kRecordSetting, 0, 4, 3, kItems),
      intParam(kLfoUnit, "LFO Unit", kRecordSetting, 0, 3, 2, kItems),
      floatParam(kLfoFrequency, "LFO Freq/Period", kRecordControl, 0.01f, 100, 16, kItems),
      intParam(kModSource1, "Modulation Src 1", kRecordSetting, 2, 100, 0, kItems),
      intParam(kModSource2, "Modulation Src 2", kRecordSetting, 2, 100, 0, kItems),
      intParam(kModDestination1, "Modulation Dest 1", kRecordSetting, 2, 100, 0, kItems),
      intParam(kModDestination2, "Modulation Dest 2", kRecordSetting, 2, 100, 0, kItems),
      floatParam(kModAmount1, "Modulation Amount 1", kRecordControl, -1, 1, 0, kItems),
      floatParam(kModAmount2, "Modulation Amount 2", kRecordControl, -1, 1, 0, kItems),
      intParam(kBendRangeUp, "Bend Range Up", kRecordValue, 0, 24, 12, kItems),
      intParam(kBendRangeDown, "Bend Range Down", kRecordValue, 0, 24, 12, kItems),
      floatParam(kZoneVolume, "Zone Volume", kRecordControl | kPfList, 0, 120, 100, kItems),
      floatParam(kZonePan, "Zone Pan", kRecordControl | kPfList, -1, 1, 0, kItems),
      intParam(kZoneMute, "Zone Mute", kRecordControl | kPfList, 0, 1, 0, kItems),
      intParam(kZoneSolo, "Zone Solo", kRecordControl | kPfList, 0, 1, 0, kItems),
      floatParam(kVelocitySense, "Velocity Sensitivity", kRecordControl | kPfList, 0, 1, 0.5f, kItems),
      floatParam(kCrossFade, "Cross Fade", kRecordControl | kPfList, 0, 1, 0, kItems),
      floatParam(kScrub, "Scrub", kRecordControl | kPfList, 0, 99, 0, kItems),
      floatParam(kScrubTime, "Scrub Time", kRecordControl | kPfList, 0, 500, 100, kItems),
      floatParam(kSpeed, "Speed", kRecordControl | kPfList, 0.0625f, 16, 1, kItems),
      intParam(kSpeedPitchMode, "Speed Pitch Mode", kRecordSetting | kPfList, 0, 1, 0, kItems),
      intParam(kLoopMode, "Loop Mode", kRecordControl | kPfList, 0, 1, 1, kItems),
      intParam(kDirection, "Direction", kRecordControl | kPfList, 0, 1, 0, kItems),
      intParam(kPalindrome, "Palindrome", kRecordControl | kPfList, 0, 1, 0, kItems),
      intParam(kConstLoopPitch, "ConstLoopPitch", kRecordControl | kPfList, 0, 1, 0, kItems),
      intParam(kStartOnLastEnd, "Start Play On Last Play End", kRecordValue | kPfList, 0, 1, 0, kItems),
      intParam(kPlayOnRecStop, "Play on Rec Stop", kRecordValue | kPfList, 0, 1, 0, kItems),
      intParam(kZoneOutput, "Zone Audio Output", kRecordSetting | kPfList, 0, 8, 0, kItems),
      intParam(kZoneMuteGroup, "Zone Mute Group", kRecordSetting | kPfList, -1, 7, -1, kItems),
      intParam(kZoneState, "Zone State", kRecordValue | kPfList | kPfKeep, 0, 4, 0, kItems),
      intParam(kZoneNumVoices, "Zone Num Voices", kRecordSetting | kPfList | kPfKeep, 1, 16, 8, kItems),
      intParam(kMidiInputMode, "MIDI Input Mode", kRecordSetting | kPfList | kPfKeep, 0, 1, 1, kItems),
      intParam(kResetOnNewLoop, "Reset On New Loop", kRecordSetting | kPfList | kPfKeep, 0, 5, 0, kItems),
      intParam(kLockToRecTap, "Lock Zone To Rec Tap", kRecordSetting | kPfList | kPfKeep, 0, 1, 0, kItems),
      intParam(kShowZoneEditor, "Show Zone Editor Panel", kRecordSetting | kPfList | kPfKeep, 0, 1, 0, kItems),
      intParam(kLinkToTransport, "Link Zone to Transport", kRecordSetting | kPfList, 0, 1, 0, kItems),
      floatParam(kZoneZoomStart, "Zone Zoom Start (%)", kRecordSetting | kPfList, 0, 100, -1, kItems),
      floatParam(kZoneZoomEnd, "Zone Zoom End (%)", kRecordSetting | kPfList, 0, 100, -1, kItems),
      intParam(kGridLengthMode, "GridLengthMode", kRecordControl | kPfList, 0, 7, 7, kItems),
  };
  // For these six ids there are two starting values: a new record has 16 slices, while the row in
  // kOfRecords says 8, and its hold time is -20 instead of -30. Changing the initial value of such
  // a row does not change what is listed here, so both places need a look.
  static constexpr std::pair<unsigned, float> kRecordDefaults[] = {// where they are not the initial values
                                                                   {kNumSlices, 16},     {kRecThreshold, 20},
                                                                   {kBufferState, 1},    {kBoundsQuantMode, 0},
                                                                   {kEnv1HoldTime, -20}, {kFilterMode, 0}};

  // A kit neither records nor slices: its menus leave these out, and its resets leave them alone.
  static constexpr unsigned kHiddenInKit[] = {kRecOn,          kRecEnable,       kOverdub,
                                              kMultiply,       kReplace,         kLoopClear,
                                              kLoopUndo,       kLoopRedo,        kSlice,
                                              kFeedback,       kDuckingAmount,   kInputLevel,
                                              kLooperMode,     kRecStyle,        kShowLooperControls,
                                              kShowSlicePanel, kSliceMode,       kSliceWithTail,
                                              kNumSlices,      kSliceBeats,      kSliceSensitivity,
                                              kSliceMinLength, kSliceThreshHigh, kRecBeatSync,
                                              kRecThreshold,   kSliceAssignMode, kSliceStartNote,
                                              kSliceChannel,   kBufferInput,     kAutoSave,
                                              kRecTapTuning,   kZoneType,        kZoneBuffer,
                                              kLoopLengthNote, kBoundsQuantMode, kBoundsQuantFraction,
                                              kScrubTime,      kSpeed,           kSpeedPitchMode,
                                              kPalindrome,     kPlayOnRecStop};
  // These get kPfKeep as the hidden ones do, but can still be assigned, since forKit takes
  // kPfAssignable only from the other two lists.
  static constexpr unsigned kKeptInKit[] = {kIntervalOffset, kOctaveOffset, kScrub};
  // The reverse of the list above: these two lose kPfAssignable but get no kPfKeep.
  static constexpr unsigned kUnassignableInKit[] = {kLoopMode, kGridLengthMode};
  // Labels for the kit, mostly the sampler's without the word Zone. They need not be unique:
  // kZoneNumVoices becomes Num Voices, which kNumVoices is called already, and the kit has both.
  // Parameters must therefore be told apart by id and not by label.
  static constexpr std::pair<unsigned, const char*> kNamesInKit[] = {{kZoneVolume, "Volume"},
                                                                     {kZonePan, "Pan"},
                                                                     {kZoneMute, "Mute"},
                                                                     {kZoneSolo, "Solo"},
                                                                     {kZoneOutput, "Audio Out"},
                                                                     {kZoneMuteGroup, "Mute Group"},
                                                                     {kZoneNumVoices, "Num Voices"},
                                                                     {kLinkToTransport, "Link to Transport"}};

  // Works on its own copy of the array, so the tables of the live sampler stay as they are, and
  // being constexpr it can fill SampleKit::kParams at compile time. It drops and moves no row:
  // code shared with MultiSampler can still look up a hidden id such as kSliceBeats in the kit.
  // kRecOn, for example, comes out with kPfKeep and without kPfAssignable, and kZoneVolume with
  // its old flags and a new label.
  template <size_t N>
  static constexpr std::array<ParamDecl, N> forKit(std::array<ParamDecl, N> params) {
    // By reference, as the changes have to land in the array that is returned. The three steps
    // look only at the id, which none of them changes, so their order does not matter.
    for (ParamDecl& param : params) {
      // Takes the list as auto because the id lists are arrays of different lengths, and so of
      // different types.
      const auto isIn = [&](const auto& ids) { return std::ranges::count(ids, param.id) > 0; };
      // The last test finds the eight audio inputs with one comparison, because the subtraction is
      // unsigned. Ids 1000 to 1007 give 0 to 7. kFirstOutput gives 64 and is passed over, and
      // kMidiIn, 191, wraps round to 4294966487 instead of turning negative. The inputs are marked
      // because the kit's kPorts leaves them out while their rows remain.
      if (isIn(kHiddenInKit) || isIn(kKeptInKit) || param.id - kFirstInput < kAudioPorts) param.flags |= kPfKeep;
      // Clearing the bit does nothing to rows that never had it, such as kSliceMode, so a list may
      // name any id.
      if (isIn(kHiddenInKit) || isIn(kUnassignableInKit)) param.flags &= ~kPfAssignable;
      // An id without an entry keeps the sampler's label, as kZoneState does.
      for (const auto& [id, name] : kNamesInKit)
        if (id == param.id) param.name = name;
    }
    return params;
  }
};

}  // namespace quarlo_module
