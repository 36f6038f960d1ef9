#pragma once
#include "model/media/recordings/sample_events.h"
#include "model/modules/samplers/modulation_ids.h"
#include "model/runtime/events/sample_ids.h"

namespace quarlo_module {

// The names that the live sampler and the sample kit share with their editors and controllers. Places in a buffer are
// in percent of its length, envelope times in decibels of a second, volumes in millimetres of a fader.
struct SamplerIds : ModulationIds {
  static constexpr unsigned kMaxZones = 16, kAudioPorts = 8, kMuteGroups = 8, kModBusses = 2;

  enum Param : unsigned {
    kNumVoices = 454,  // only stored
    kZonesOrGlobals = 686,
    kGlobalParamType = 688,  // with the next: the zone parameter that a row shows for all zones
    kGlobalParam = 687,
    kSynthTabs = 681,
    kMasterVolume = 695,
    kMainMute = 58,
    kInputLevels = 677,  // in dB, two for each port, as the next
    kOutputLevels = 678,
    kZoneLevels = 333,  // two for each zone

    // For controllers: they act on the current buffer or zone. The kit has none of them.
    kPrevBuffer = 631,
    kNextBuffer = 632,
    kPrevZone = 633,
    kNextZone = 634,
    kCurrBufferRec = 635,
    kCurrBufferOverdub = 636,
    kCurrBufferMultiply = 637,
    kCurrBufferReplace = 717,
    kCurrBufferMuteAll = 674,
    kCurrBufferUndo = 697,
    kCurrBufferRedo = 700,
    kCurrBufferClear = 698,
    kCurrZonePlay = 639,
    kCurrZoneMark = 640,
    kCurrZoneLoop = 641,
    kCurrZoneReverse = 642,
    kCurrZoneHalfSpeed = 643,
    kCurrZoneCutoff = 644,
    kCurrZoneResonance = 675,
    kCurrZoneXFade = 645,
    kCurrZoneSpeed = 646,
    kCurrBufferFeedback = 638,
    kCurrBufferInputLevel = 709,

    kMidiIn = 191,
    kFirstInput = 1000,
    kFirstOutput = 1064,

    // Of each zone; the index is the zone's.
    kZoneType = 5001,  // a ZoneType
    kZoneBuffer = 5002,
    kPlay = 5003,
    kLatch = 5004,
    kCoarseTune = 5005,  // the sum of the next three
    kIntervalOffset = 5006,
    kOctaveOffset = 5007,
    kDetune = 5008,
    kTrackPitch = 5009,
    kBaseNote = 5010,
    kBoundsMode = 5011,  // a BoundsMode
    kSampleStart = 5012,
    kLoopStart = 5013,
    kLoopEnd = 5014,
    kLoopLength = 5015,
    kEnv1Attack = 5018,
    kEnv1HoldTime = 5019,
    kEnv1Decay = 5020,
    kEnv1Sustain = 5021,
    kEnv1Release = 5022,
    kFilterCutoff = 5023,
    kFilterEnvAmount = 5024,
    kFilterResonance = 5025,
    kFilterMode = 5026,
    kMidiChannel = 5027,  // -1: any
    kMinNote = 5028,
    kMaxNote = 5029,
    kMinVelocity = 5030,
    kMaxVelocity = 5031,
    kLinkSampleStart = 5032,
    kLinkLoopEnd = 5033,
    kEnv2Attack = 5034,
    kEnv2HoldTime = 5035,
    kEnv2Decay = 5036,
    kEnv2Sustain = 5037,
    kEnv2Release = 5038,
    kLfoWaveform = 5039,
    kLfoUnit = 5040,
    kLfoFrequency = 5041,
    kModSource1 = 5042,  // a ModSource
    kModSource2 = 5043,
    kModDestination1 = 5044,  // a ModDestination
    kModDestination2 = 5045,
    kModAmount1 = 5046,
    kModAmount2 = 5047,
    kBendRangeUp = 5048,
    kBendRangeDown = 5049,
    kZoneVolume = 5050,
    kZonePan = 5051,
    kZoneMute = 5052,
    kVelocitySense = 5053,
    kCrossFade = 5054,
    kSpeed = 5055,
    kSpeedPitchMode = 5056,  // 1: speed and pitch are independent
    kLoopMode = 5057,
    kDirection = 5058,  // 1: backwards
    kConstLoopPitch = 5059,
    kStartOnLastEnd = 5060,
    kZoneOutput = 5061,
    kZoneMuteGroup = 5063,  // -1: none
    kZoneState = 5064,      // a ZoneState
    kZoneNumVoices = 5065,
    kResetOnNewLoop = 5066,  // a LoopReset
    kZoneSolo = 5067,
    kScrub = 5068,
    kScrubTime = 5069,  // in frames
    kLockToRecTap = 5070,
    kShowZoneEditor = 5072,
    kBoundsQuantMode = 5073,
    kBoundsQuantFraction = 5074,  // a beat in percent; -1: none
    kLinkToTransport = 5075,
    kMidiInputMode = 5076,  // a MidiInputMode
    kZoneZoomStart = 5077,
    kZoneZoomEnd = 5078,
    kPalindrome = 5079,
    kGridLengthMode = 5080,
    kLoopLengthNote = 5081,
    kPlayOnRecStop = 5082,

    // Of each buffer; the index is the buffer's.
    kRecOn = 6001,
    kRecEnable = 6002,
    kOverdub = 6003,
    kMultiply = 6004,
    kSlice = 6005,
    kFeedback = 6006,
    kRecLocation = 6007,
    kDuckingAmount = 6008,
    kInputLevel = 6009,
    kLooperMode = 6010,
    kRecStyle = 6011,
    kShowLooperControls = 6013,
    kSliceMode = 6014,  // a SliceMode
    kNumSlices = 6015,
    kSliceSensitivity = 6016,
    kSliceMinLength = 6017,
    kSliceThreshHigh = 6018,
    kRecThreshold = 6019,
    kSliceAssignMode = 6020,  // a music::SliceAssignMode
    kBufferInput = 6021,      // In 1 to 8, then Out 1 to 8
    kAutoSave = 6022,
    kBufferState = 6023,
    kLoopUndo = 6024,
    kAllocMultBuffer = 6025,
    kMultBufferFraction = 6026,
    kMultQuantize = 6027,  // a MultiplyQuantize
    kSliceWithTail = 6028,
    kSliceBeats = 6029,
    kSliceStartNote = 6030,
    kSliceChannel = 6031,
    kRecTapTuning = 6032,
    kRecTapDirection = 6033,
    kRecTapSpeed = 6034,
    kZoomStart = 6035,
    kZoomEnd = 6036,
    kLoopRedo = 6037,
    kReplace = 6038,
    kShowSlicePanel = 6039,
    kRecBeatSync = 6040,
    kLoopClear = 6041,
  };
  static constexpr unsigned kFirstZoneParam = kZoneType, kLastZoneParam = kPlayOnRecStop;
  static constexpr unsigned kFirstBufferParam = kRecOn, kLastBufferParam = kLoopClear;
  static constexpr unsigned kModeButtons[] = {kRecOn, kOverdub, kMultiply, kReplace};  // at most one is on
  static constexpr bool isZoneParam(unsigned id) { return id >= kFirstZoneParam && id <= kLastZoneParam; }
  static constexpr bool isBufferParam(unsigned id) { return id >= kFirstBufferParam && id <= kLastBufferParam; }

  // Where one is of a zone or a buffer, the argument is its index, an Integer. [ ] is a ParamValueArray. See also
  // SampleProperty: kPropModSources, kPropModDestinations, and with the buffer as the property's index kPropAudioFile
  // and kPropAudioWaveform, which is answered by kPropWaveformChanged.
  enum Property : unsigned {
    kPropNumBuffers = 1070,
    kPropNumZones = 1071,
    kPropZoneName = 1072,
    kPropBufferName = 1073,
    kPropZoneColor = 1074,
    kPropBufferColor = 1075,
    kPropBufferSeconds = 1076,
    kPropBufferChannels = 1077,
    kPropCurrBufferChanged = 1079,  // announced, as the next
    kPropCurrZoneChanged = 1080,
    kPropCurrBuffer = 1081,  // set, as the next
    kPropCurrZone = 1082,
    kPropMultiplyCount = 1084,  // 0: it has ended
    kPropMultiplyEnded = 1085,  // 0: its end is set; 1: it is reached
    kPropRecEnabled = 1086,     // whether that button may be pressed, as the next three
    kPropCanUndo = 1087,
    kPropOverdubEnabled = 1088,
    kPropCanRedo = 1089,
    kPropZoneRemoved = 1090,  // the value is the index, also of the next three
    kPropZoneAdded = 1091,    // the argument is the ZoneType; none for a slice
    kPropBufferRemoved = 1092,
    kPropBufferAdded = 1093,
    kPropBufferLengthLabel = 1094,  // asked for, it is announced
    kPropSlicesChanged = 1095,
    kPropNextBufferHue = 1096,
    kPropMidiClipPath = 1097,
    kPropSliceTempo = 1099,  // asked for, it is announced
    kPropUndoCounts = 1109,  // a list of two Integers: the current state from 1, and the number of states
    kPropZoneTypes = 1110,
    kPropWaveformChanged = 1503,    // [first frame, frames, length of the buffer]
    kPropPlaybackPositions = 1507,  // [percent of each voice]
    kPropLoadAudioFiles = 1508,     // set: the argument is [buffer, LoadAction], the value a list of paths
    kPropBufferLabel = 6041,
    kPropMajorMode = 7005,
    kPropInitialProfile = 7006,
    kPropBufferEnableFlags = 7007,
    kPropZoneEnableFlags = 7008,
    kPropCleared = 7009,         // 1 from Clear until the loop is recorded into or brought back: its audio is not shown
    kPropBufferReplaced = 7010,  // by loaded settings: what was told of the old one no longer holds
  };

  // From an editor, beside those of SampleEvent. Indexes are Integers.
  enum Command : unsigned {
    kAddZone = 1710,           // argument: a ParamValueTriple of start, end and ZoneType; value: the buffer
    kMakeBlankBuffer = 1714,   // argument: seconds, a Float; value: the buffer
    kAddBuffer = 1720,         // to a kit: a new part
    kAddZoneAndBuffer = 1728,  // as kAddZone; that stretch is cut into a new buffer
    kDeleteZone = 1733,        // argument: the zone
    kDeleteBuffer = 1735,      // argument: the buffer; to a kit: the part
    kMoveZone = 1737,          // argument: from; value: the gap to move it to. As the next
    kMoveBuffer = 1738,
    kReallocMultiplyBuffer = 1739,  // value: the buffer
    // These three have the buffer as their argument, as has kRunSliceAnalysis.
    kSaveSliceAnalysis = 1743,    // value: a list of Floats, where the slices start
    kApplySliceEdits = 1744,      // the same
    kReloadSliceAnalysis = 1746,  // answered by kSliceAnalysis with [buffer, 1], or by a new analysis
    kAnnounceBuffer = 2017,       // value: the buffer whose parameters are wanted
    kAnnounceZone = 2018,
  };

  enum MajorMode : int { kNoMode, kSamplerMajorMode, kSlicerMajorMode, kLooperMajorMode, kCustomMajorMode };
  enum ZoneType : int { kFreeZone, kLoopZone, kSliceZone };
  enum BoundsMode : int { kStartAndLength, kFreeBounds };
  enum ZoneState : int { kZoneIsUp = 1, kZoneIsDown = 2 };
  enum MidiInputMode : int { kMidiOff, kMidiPlays, kMidiTransposes };
  enum LoopReset : int { kResetNothing = 0, kResetPitch = 1, kResetFilter = 2, kResetMain = 4 };
  enum SliceMode : int { kSliceByTransients, kSliceByGrid };
  enum MultiplyQuantize : int { kMultiplyAtOnce, kMultiplyWholeLoops, kMultiplyBeats, kMultiplyBars };
  enum EnableFlag : unsigned { kMultiplyEnabled = 0x8, kDirectionEnabled = 0x2 };  // of a buffer; of a zone

  // The zone parameter that kGlobalParamType and kGlobalParam choose; 0: none.
  static constexpr unsigned globalZoneParam(unsigned type, unsigned subtype) {
    constexpr unsigned kTypes = 6, kSubtypes = 8;
    constexpr unsigned kRows[kTypes][kSubtypes] = {
        {kZoneVolume, kZonePan},
        {kIntervalOffset, kOctaveOffset, kDetune},
        {kSampleStart, kLoopStart, kLoopEnd, kSpeed, kCrossFade},
        {kFilterCutoff, kFilterResonance, kFilterEnvAmount, kEnv2Attack, kEnv2HoldTime, kEnv2Decay, kEnv2Sustain,
         kEnv2Release},
        {kEnv1Attack, kEnv1HoldTime, kEnv1Decay, kEnv1Sustain, kEnv1Release, kVelocitySense},
        {kLfoFrequency, kModAmount1, kModAmount2}};
    return type < kTypes && subtype < kSubtypes ? kRows[type][subtype] : 0;
  }
};

}  // namespace quarlo_module
