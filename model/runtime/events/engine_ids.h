#pragma once

// The events and properties of the engines and the MIDI scheduler.
namespace quarlo_event {

enum EngineProperty : unsigned {
  kEngineRenderLoad = 6018,  // a Float from 0 to 1: the share of the time that rendering takes; only published
  kEngineMidiScheduling = 6025,
  kEngineTotalSampleMemMB = 6044,
  kEngineAvailableSampleMemMB = 6045,
  kEngineStackDisplay = 6114,
  kEngineRtaState = 3304,  // RtaState; the argument counts the beats. 3304 to 3308 are only published.
  kEngineRtaReportNeeded = 3305,
  kEngineRtaOverload = 3308,
};

enum AppEngineProperty : unsigned {
  kMidiDeviceName = 6006,       // of the device that the argument, a PortRefObject, names
  kPatchbayInputPorts = 6010,   // lists of PortMetas: where stacks may play to
  kPatchbayOutputPorts = 6011,  // and what they may hear
  kPatchbayMidiInputPorts = 6047,
  kPatchbayMidiOutputPorts = 6048,
  kGeneratorLib = 6031,     // asked of the dispatcher
  kMidiEnvironment = 6046,  // from the dispatcher: a list of the new input map, output map and patchbay spec
  kMainVolume = 6105,       // Floats, on a fader in millimetres
  kAltVolume = 6106,
  kMainMute = 6107,
  kAltMute = 6108,
  kMainOut = 6109,  // PortRefObjects: the outputs that the mix plays on
  kAltOut = 6110,
  kMasterMeters = 6111,  // levels of both mixes; only published
  kMainRecEnable = 6112,
  kAltRecEnable = 6113,
};

enum EngineEvent : unsigned {
  kPreviewLoadFile = 8018,  // the value is its path
  kPreviewPlay = 8019,
  kPreviewStop = 8020,
  kPreviewGetWaveform = 8023,  // answered with property 1506 of the player, as the next with 1509
  kPreviewGetPosition = 8024,
  kToggleRtaRecording = 7017,
  kRtaRecordQueued = 7023,  // to the dispatcher, as the next two
  kRtaRecordStarted = 7024,
  kRtaRecordEnded = 7025,
  kOscInput = 4503,             // the value is an OscEvent; to a controller's manager also a list of them
  kOscReflection = 4505,        // to the dispatcher: a list of OscEvents for all controllers
  kReportDomainState = 8505,    // to the dispatcher: the value is a DomainState
  kEngineContextChanged = 8513  // to the dispatcher: the value is a copy of the render context
};

enum AppEngineEvent : unsigned {
  kAvailableSampleRam = 1748,  // the value is a Float
  kSessionSaved = 1038,        // to the dispatcher, as the next
  kSessionClosed = 1041,       // from a project or a plug-in's stack that is no more: its scope is free
  kPrefsUpdated = 3010,        // the value is a UserPrefs
  kRtaParamChanged = 7020,     // the argument is an RtaSetting, the value an Integer
  kPanelShutdown = 8501,
  kPanelWasLost = 8520,  // what it has left unsaved is auto-saved
  kShutdown = 8502,
};

enum MidiSchedulerEvent : unsigned {
  kStartMidiScheduler = 8001,
  kStopMidiScheduler = 8016,
  kMidiSchedulerSettings = 8511,  // the argument is the engines' buffer size, the value their sample rate
  kResetMidiScheduling = 8512,
};

enum RtaSetting : unsigned { kRtaQuantizeModeSetting = 704, kRtaAutoRecordLengthSetting = 706 };

enum DomainState : int { kDomainIsMade = 2, kDomainRuns = 3, kDomainEnded = 5 };

}  // namespace quarlo_event
