#pragma once

// The events and properties of projects and stacks.
namespace quarlo_event {

// Of modules too.
enum ModelProperty : unsigned {
  kPropName = 4001,
  kPropComment = 4002,
  kPropColor = 4003,
  kPropStyleMaps = 4010,
  kPropDefaultColor = 4011,  // taken only where there is no colour yet
  kPropCategory = 4012,
  kPropTags = 4013,
  kPropAuthor = 4014,
  kPropAuthorUrl = 4015,
  kPropOrigBpm = 4017,
  kPropUiState = 4018,
};

enum GroupProperty : unsigned {
  kGroupPresetDetailList = 2001,
  kGroupInModuleEid = 2002,
  kGroupOutModuleEid = 2003,
  kGroupCurrPreset = 2004,
  kGroupPresetDetail = 2005,  // the argument is the preset's number
  kGroupType = 2006,
  kGroupNextPreset = 2007,
  kGroupIsFirst = 2008,
  kGroupPresetClips = 2009,
  kGroupBypass = 2010,
  kGroupResetOnPresetChange = 2012,
  kGroupModuleAdded = 2013,  // 2013 to 2018 are only published
  kGroupModuleMoved = 2014,
  kGroupModuleRemoved = 2015,
  kGroupMixParamChanged = 2016,
  kGroupPresetDuplicated = 2017,
  kGroupRemoteNavigated = 2018,
  kGroupAudioRecEnable = 2019,
  kGroupMidiRecEnable = 2020,
  kGroupPresetSyncMode = 2021,
  kGroupPresetPlayCount = 2022,  // the argument of this and the next but one is the preset's number
  kGroupPlaylistTotal = 2023,
  kGroupPresetLoopFlags = 2024,
  kGroupPresetLoopCount = 2025,
  kGroupAuWindowWidth = 2026,
  kGroupAuWindowHeight = 2027,
  kGroupPresetAssignType = 2028,
  kGroupPresetAssignBase = 2029,
  kGroupPresetAssignChannel = 2030,
  kGroupPresetAutoAssign = 2032,
  kGroupClipState = 2033,
  kGroupChanged = 2034,
  kGroupClipStale = 2035,
  kGroupPlaylistExitLoop = 2036,
  kGroupEnableTrack = 2037,
  kGroupArrangeMode = 3302,
  kGroupGrooveAmount = 3303,
  kGroupSoloState = 4008,
};

enum SessionProperty : unsigned {
  kSessionProtoList = 3100,
  kSessionMasterClockEid = 3101,
  kSessionCurrGroup = 3102,
  kSessionMasterVolume = 3103,
  kSessionAudioInputLevels = 3104,  // 3104 to 3107 and 3115 to 3122 are only published
  kSessionAudioOutputLevels = 3105,
  kSessionMidiInputLevels = 3106,
  kSessionMidiOutputLevels = 3107,
  kSessionCopyAudioOnSave = 3108,
  kSessionTransLoopState = 3109,
  kSessionTransLoopStart = 3110,  // counted from 1
  kSessionTransLoopEnd = 3111,
  kSessionAltVolume = 3113,
  kSessionChanged = 3114,
  kSessionGroupAdded = 3115,
  kSessionGroupMoved = 3116,
  kSessionGroupRemoved = 3117,
  kSessionRemoteCtlrMode = 3122,
  kSessionReserved = 3300,  // kept for its readers
  kSessionArrangementEnabled = 3301,
};

// Work on projects, stacks and modules for the dispatcher (see OfflineCommand), and what becomes of it.
enum : unsigned {
  kOlSaveSession = 1501,
  kOlSaveSessionDone = 1504,
  kOlExportModule = 1505,
  kOlExportModuleDone = 1506,
  kOlExportGroup = 1507,
  kOlGroupAddNewModule = 1508,
  kOlSessionAddNewGroup = 1509,
  kOlSetupSessionForRender = 1510,
  kOlSetupGroupForRender = 1511,
  kOlBuildAllUiUpdateMessages = 1512,
  kOlGenRtaReport = 1513,
  kOlCloseSession = 1516,  // and nobody wants what was auto-saved of it
  kOlAutoSaveSession = 1517,
  kOlDuplicateGroup = 1530,  // the value names the stack
};

// The places in the lists that are the values of three of them. The first thing is a PointerWrapper in each.
struct AddModuleArgument {
  enum : unsigned { kModule, kAutoConnect, kIndex, kRefNum, kRequester, kExtraEvents };
};
struct GroupArgument {  // kOlSessionAddNewGroup has the stack first, kOlSetupGroupForRender the engine's context
  enum : unsigned { kPointer, kIndex, kRefNum, kRequester };
};
struct SetupSessionArgument {
  enum : unsigned { kContext, kRefNum, kRequester };
};

// Levels and MIDI activity are published as ParamValueArrays: one of these records after the other.
struct LevelRecord {
  enum : unsigned { kSource, kChannel, kDecibels, kSize };  // the source: a stack's id; 0 the main mix, 1 the other
};
struct MidiActivityRecord {
  enum : unsigned { kStack, kType, kNumber, kValue, kChannel, kSize };  // the channel is counted from 1
};

enum : unsigned {
  kModelUpdateDone = 1036,  // an entity was changed, and has told the windows all about it
  kStackAdded = 1118,       // the messages about a stack are complete
  kTracksStopped = 6504,    // the arrangement was switched on or off
  kRtaReport = 9018,        // the value lists the automation tracks
};

}  // namespace quarlo_event
