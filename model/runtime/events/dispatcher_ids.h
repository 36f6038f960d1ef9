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
  kActiveOscPorts = 8006,
  // Of the MIDI scheduler: the dispatcher keeps its device, and hands the others to all plug-ins.
  kSchedulerDevice = 6026,
  kSchedulerAutoAdjust = 6029,
  kSchedulerFineAdjust = 6030,
};

}  // namespace quarlo_event
