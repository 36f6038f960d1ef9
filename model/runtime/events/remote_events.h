#pragma once

namespace quarlo_model {

// What a controller's two halves, the dispatcher, the engines and the set-up window tell each other. Unless said
// otherwise they are StandardMessages.
enum RemoteEvent : unsigned {
  // Device input for the managers.
  kRmWrappedMidi = 4015,    // the value is a MidiEvent for the module in focus
  kRmOscEvents = 4506,      // as kOscInput, with a list
  kRmControls = 7616,       // the value is a list of events for the manager, in order: all those that follow
  kRmControlsTaken = 7617,  // the answer

  // What the controls of a family do. Most are RemoteParamCommands.
  kRmTransportKey = 7566,   // a message: the key, a Float
  kRmFootKey = 7558,        // the same
  kRmNextSampler = 7559,    // a message; from a manager: it has found one
  kRmMixerParam = 7598,     // the stack's place after the first, a parameter of its mix, an element
  kRmMixerBank = 7599,      // a message: the bank
  kRmPerfKey = 7603,        // 0, the key; the value: pressed
  kRmPerfPrevStack = 7604,  // a message, as the next
  kRmPerfNextStack = 7605,
  kRmPerfStack = 7615,      // a message: the stack's place after the first
  kRmPerfMode = 7611,       // a message, from the manager: the mode has changed
  kRmPerfStackKnob = 7606,  // as a generic control, as the next two
  kRmPerfGlobalKnob = 7607,
  kRmPerfKeyboard = 7608,
  kRmPrevModule = 7536,  // a message, as those up to 7541: next module, and the same for pages and sections
  kRmKnob = 7547,        // a message: its number, its position, 1
  kRmButton = 7548,      // a message: its number, its state
  kRmNavAddress = 7549,  // a message, as the next: whom to send what the device shows
  kRmEditAddress = 7550,
  kRmGenericControl = 7614,  // the type, channel and number of a MIDI event

  // A manager and its dispatch find each other.
  kRmReportAllRemoteManagers = 7544,  // the dispatcher to an engine that has started
  kRmRemoteManagerSignin = 7545,      // the answer of each manager: the set-up's name, an EntityRef
  kRmRegistered = 7525,               // the dispatch to a manager: its index among those of the dispatch
  kRmEnabled = 7580,
  kRmDisabled = 7560,

  kRmFocusLost = 7530,  // to one of several managers, as the next
  kRmFocusTaken = 7532,

  // A manager to its dispatch.
  kRmMidiOutput = 7552,  // the value is a list of MidiEvents for the device
  kRmNavigationReset = 7562,
  kRmCurrGroupIndex = 7609,
  kRmUiSetCurrManager = 7613,  // the sender takes the focus
  kRmWantsMidi = 7581,

  // What a device asks of the manager in focus.
  kRmToggleTransport = 7546,
  kRmToggleRtaRecording = 7567,
  kRmToggleMainRecord = 7588,
  kRmExitPlaylistLoop = 7589,
  kRmUndo = 7590,
  kRmRedo = 7591,
  kRmToggleRtaModulePlayback = 7592,
  kRmToggleRtaAllPlayback = 7593,

  // Set-ups that are edited while they run; all from the set-up window to the dispatcher, and on to the engines.
  kRmDeleteRemoteCtlr = 7561,       // the argument is the set-up's name
  kRmUpdateRunningCtlrSpec = 7565,  // the value is the ControllerSpec
  kRmNewRemoteCtlr = 7574,          // the same, for one that doesn't run yet

  // The set-up window asks the dispatcher what a device sends next; the answer is the same message with that event. The
  // argument is a list: the set-up's name, the control's key, then a MIDI input and its channel (-1: any) or an OSC
  // port.
  // Without one it is no longer asked.
  kRmRcsMidiLearn = 7563,
  kRmRcsOscLearn = 7564,
  // One such window is open for all: who wants it asks, and whoever is told to show it reports that.
  kCtlrSetupRequestDialog = 9019,
  kCtlrSetupShowDialog = 9020,
  kCtlrSetupDialogDidShow = 9021,
  kCtlrSetupDialogDidClose = 9022,

  // Which stack the windows show.
  kRmStackSelected = 7610,  // its index in the project
  kRmStackActive = 7612,    // its group id
};

// For the window that mirrors a controller with knobs.
enum RemoteProperty : unsigned {
  kEngineRemoteManager = 6021,  // of an engine: an EntityRef of the manager to follow; no answer without one
  kRemoteStatus = 8005,         // of that manager: a RemoteStatus
};

// The places in the argument of kRmRcsMidiLearn and kRmRcsOscLearn. The source is a MIDI input's name or an OSC port.
enum LearnArgument : unsigned { kLearnSetup, kLearnKey, kLearnSource, kLearnChannel };

}  // namespace quarlo_model
