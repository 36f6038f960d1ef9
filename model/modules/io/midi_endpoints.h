#pragma once
#include "model/media/midi/midi_tracker.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// Where MIDI enters or leaves a stack beside its input and output. What passes is not changed; when the module falls
// silent, it ends the notes that it let through.
class MidiEndpointModule : public Declared<MidiEndpointModule, Class<MidiEndpointModule, StandardModule>> {
 public:
  static constexpr ClassInfo kClass{typeCode("mdep"), "MidiEndpointModule", "MidiEndpointModule"};
  enum Param : unsigned {
    kMidiIn = 191,
    kMidiOut = 188,
    kActivity = 495,
    kMute = 334,
    kEffMute = 215,
  };
  void preProdSetup(EngineContext*) override;
  void render(RenderContext*) override;

  // What both kinds have; each hides the one that faces the devices.
  static constexpr PortDecl kIn{"MIDI In", kMidiPort, kInputPort, 0, kMidiIn};
  static constexpr PortDecl kOut{"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut};
  static constexpr PortDecl kPorts[] = {kIn, kOut};

 protected:
  static constexpr unsigned kOutside = kPfAllPresets | kPfSingleConnection;  // the port that faces the devices
  static constexpr ParamDecl kActivityRow = intParam(kActivity, "MIDI Activity", kPfStatus, 0, 1, 0);
  static constexpr ParamDecl kMuteRow = intParam(kMute, "Mute", kPfAssignable, 0, 1, 0);
  static constexpr ParamDecl kEffMuteRow = intParam(kEffMute, "Eff Mute", kPfAllPresets, 0, 1, 0);

 private:
  unsigned muteOffset_ = 0;
  MidiTracker midiTracker_;
};

class MidiIn final : public ModuleType<MidiIn, MidiEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("mdin"), "MidiIn", "MidiIn"}, "MIDI Input", "Qz05_MidiIn"};
  static constexpr auto kParams =
      extend(StandardModule::kParams, {kActivityRow, portParam(kMidiIn, "MIDI Src Port", 0, kOutside),
                                       portParam(kMidiOut, "MIDI Dest Port", 0), kMuteRow, kEffMuteRow});
  static constexpr PortDecl kPorts[] = {kIn.hidden(), kOut};
};

class MidiOut final : public ModuleType<MidiOut, MidiEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("mout"), "MidiOut", "MidiOut"}, "MIDI Output", "Qz05_MidiOut"};
  static constexpr auto kParams =
      extend(StandardModule::kParams, {kActivityRow, portParam(kMidiIn, "MIDI Src Port", 0),
                                       portParam(kMidiOut, "MIDI Dest Port", 0, kOutside), kMuteRow, kEffMuteRow});
  static constexpr PortDecl kPorts[] = {kIn, kOut.hidden()};
  void autoConnect() override { autoConnectPort(kMidiIn, kMidiPort, kPlainSignal, kOutputPort); }
};

}  // namespace quarlo_module
