/*
 * Declares a switch whose choice is a parameter and its running state at once. In each frame
 * render lets selector_ move the choice on, with clock_ telling it where a new beat begins. heard_
 * remembers which input was passed on last, and a difference between the two is what ends notes.
 */
#pragma once
#include "model/media/clock_watcher.h"
#include "model/music/switch_selector.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// Passes the MIDI of one of four inputs on, and ends the notes of the one that it leaves. It has no bypass.
class MidiSwitch final : public ModuleType<MidiSwitch> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("mdsw"), "MidiSwitch", "MidiSwitch"}, "MIDI Switch", "Qz05_MidiSwitch"};
  enum Param : unsigned {
    kMode = 178,
    kBeatLength = 179,
    kProgRange = 180,
    kChoice = 181,
    kClockIn = 28,
    // Used by render as an index into its list of inputs, so the range 0 to 3 and the order A to D
    // have to agree with that list.
    kTriggerIn = 253,
    kProgramIn = 337,
    kInA = 413,
    kInB = 414,
    kInC = 415,
    kInD = 416,
    kMidiOut = 188,
  };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {intParam(kMode, "Switch Mode", 0, 0, 2, 0), intParam(kBeatLength, "Beat Length", 0, 1, 1000, 4),
              intParam(kProgRange, "Prog Range", 0, 0, 2, 0),
              intParam(kChoice, "Switch Value", kPfAssignable | kPfNotify | kPfOneBased, 0, 3, 0),
              portParam(kClockIn, "Clock In Port", 0), portParam(kTriggerIn, "Trig In", 0),
              portParam(kProgramIn, "CV Prog In", 1), portParam(kInA, "MIDI In A", 0), portParam(kInB, "MIDI In B", 1),
              portParam(kInC, "MIDI In C", 2), portParam(kInD, "MIDI In D", 3), portParam(kMidiOut, "MIDI Out", 0)});
  static constexpr PortDecl kPorts[] = {
      {"Clock In", kClockPort, kInputPort, 0, kClockIn},  {"Trig In", kCvPort, kInputPort, 0, kTriggerIn},
      {"CV Prog In", kCvPort, kInputPort, 1, kProgramIn}, {"MIDI In A", kMidiPort, kInputPort, 0, kInA},
      {"MIDI In B", kMidiPort, kInputPort, 1, kInB},      {"MIDI In C", kMidiPort, kInputPort, 2, kInC},
      {"MIDI In D", kMidiPort, kInputPort, 3, kInD},      {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};

  void autoConnect() override { autoConnectPort(kClockIn, kClockPort, kPlainSignal, kOutputPort); }
  void handleEvent(Event*) override;
  void reset() override;
  void render(RenderContext*) override;

 private:
  music::SwitchSelector selector_;
  // Reads the beat position in each frame whatever the mode is, so a change to the clocked mode
  // does not start from an old position.
  ClockWatcher clock_;
  // Kept apart from kChoice because that can be set between two passes. If it goes from 0 to 2 and
  // the selector leaves it there, the next frame finds 0 against 2 and ends the notes.
  std::optional<int> heard_;  // the input whose notes sound; none: they are to end
};

}  // namespace quarlo_module
