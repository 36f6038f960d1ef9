#pragma once

// The events and properties of the dispatcher.
namespace quarlo_event {

enum DispatcherProperty : unsigned {
  kModuleMeta = 6002,  // of the type that the argument names: for the windows of another process
  kPatchbaySpec = 6004,
  kStackTemplateNames = 6009,  // the argument is the stack's type
  kMidiInputs = 6012,
  kMidiOutputs = 6013,
  kModuleTree = 6014,
  kAuSynthTrees = 6015,  // as the next: the argument counts threes of makers
  kAuEffectTrees = 6016,
  kAudioInput = 6019,
  kChordLibrary = 6020,
  kAudioOutputs = 6024,
  kAuSynthChunk = 6035,  // as the next: only told, in answer to kGetAuSynths and kGetAuEffects
  kAuEffectChunk = 6036,
  kActiveOscPorts = 8006,
  // Of the MIDI scheduler: the dispatcher keeps its device, and hands the others to all plug-ins.
  kSchedulerDevice = 6026,
  kSchedulerAutoAdjust = 6029,
  kSchedulerFineAdjust = 6030,
};

enum DispatcherEvent : unsigned {
  kProductVersion = 110,      // the value is an Integer; the answer has the dispatcher's own
  kOpenSessionFailed = 1099,  // to who asked, with the number of the request
  kStackImportEnded = 1097,   // to who asked for a stack of the library, whether it could be read or not
  kGetAuSynths = 1401,
  kGetAuEffects = 1402,
  kEnableCustomIoConfigs = 8015,
  kSendOscEvent = 4504,   // the argument is an IpPortAddr, the value an OscEvent
  kForwardedMidi = 4000,  // to the engines of plug-ins: the value is a MidiEvent
  kFileSaveDone = 1039,   // to the user interface, as the next two
  kShutdownDone = 8503,
  kPanelVersion = 8504,  // the value is a Float: the build of the device whose panel it is
};

}  // namespace quarlo_event
