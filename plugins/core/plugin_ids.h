#pragma once

// The events and properties of a plug-in's engine.
namespace quarlo_event {

enum PluginEngineEvent : unsigned {
  kGroupRemoved = 1121,   // to subscribers: another stack is about to take its place
  kKalAuGetModel = 1122,  // from the windows, as the next two; it goes back to them when there is no stack
  kUiOpened = 1123,
  kUiClosed = 1124,
  kOlWriteState = 1540,
};

enum PluginEngineProperty : unsigned { kPrimaryAuMidiOutName = 6034 };

}  // namespace quarlo_event
