#pragma once
#include "model/media/midi/midi_tracker.h"
#include "model/media/midi/note_tracker.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// Where MIDI enters or leaves a stack beside its input and output. What passes is not changed; when the module falls
// silent, it ends the notes that it let through.
class MidiEndpointModule : public Class<MidiEndpointModule, StandardModule> {
 public:
  static constexpr ClassInfo kClass{typeCode("mdep"), "MidiEndpointModule", "MidiEndpointModule"};
  void fields(Fields&) override;
  void render(RenderContext*) override;

 protected:
  static constexpr unsigned kOutside = kPfAllPresets | kPfSingleConnection;  // the port that faces the devices
  static constexpr ParamDecl kActivity = intParam(495, "MIDI Activity", kPfStatus, 0, 1, 0);
  static constexpr ParamDecl kMute = intParam(334, "Mute", kPfAssignable, 0, 1, 0);
  static constexpr ParamDecl kEffMute = intParam(215, "Eff Mute", kPfAllPresets, 0, 1, 0);

 private:
  NoteTracker noteTracker_;
  MidiTracker midiTracker_;
  bool passed_ = false;  // in the block before
};

class MidiIn final : public ModuleType<MidiIn, MidiEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("mdin"), "MidiIn", "MidiIn"}, "MIDI Input", "Qz05_MidiIn"};
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {kActivity, portParam(191, "MIDI Src Port", 0, kOutside), portParam(188, "MIDI Dest Port", 0), kMute, kEffMute});
  static constexpr PortDecl kPorts[] = {{"MIDI In", kMidiPort, kInputPort, 0, 191, 1, 0, kPortHidden},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, 188}};
};

class MidiOut final : public ModuleType<MidiOut, MidiEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("mout"), "MidiOut", "MidiOut"}, "MIDI Output", "Qz05_MidiOut"};
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {kActivity, portParam(191, "MIDI Src Port", 0), portParam(188, "MIDI Dest Port", 0, kOutside), kMute, kEffMute});
  static constexpr PortDecl kPorts[] = {{"MIDI In", kMidiPort, kInputPort, 0, 191},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, 188, 1, 0, kPortHidden}};
  void autoConnect() override { autoConnectPort(191, kMidiPort, 0, kOutputPort); }
};

}  // namespace quarlo_module
