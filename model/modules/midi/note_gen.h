#pragma once
#include <array>
#include <optional>

#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// Makes notes from three control signals: an interval, a gate and a velocity. Two more voices can double each note.
class NoteGen final : public ModuleType<NoteGen> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("nteg"), "NoteGen", "NoteGen"}, "Note Generator", "Qz05_NoteGen"};
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {intParam(33, "Mute", kPfAssignable, 0, 1, 0),
       intParam(36, "Base Note", kPfAssignable | kPfNotify, 0, 11, 0).internal("Base Pitch Note"),
       intParam(37, "Base Octave", kPfAssignable | kPfNotify | kPfOneBased, 0, 9, 5).internal("Base Pitch Octave"),
       floatParam(38, "Vel Base", kPfAssignable, 0, 1, 0.75f).internal("Velocity Base"),
       floatParam(39, "Vel Scale", kPfAssignable, -1, 1, 1).internal("Velocity Scale 1"),
       portParam(51, "Pitch Src Port", 0),
       portParam(43, "Pitch1 Src Port", 3),
       portParam(48, "Pitch2 Src Port", 4),
       portParam(52, "Gate Src Port", 1),
       portParam(53, "Velocity Src Port", 2),
       intParam(54, "Base Note Number", kPfKeep, 0, 127, 60).internal("Base Note"),
       intParam(55, "Legato Mode", kPfAssignable, 0, 1, 1),
       intParam(56, "Quantize Mode", kPfAssignable | kPfOneBased, 0, 14, 0),
       intParam(35, "Midi Channel", kPfWillSet, 1, 16, 1),
       portParam(188, "MIDI Dest Port", 0),
       intParam(41, "Sub 1 Mute", kPfAssignable, 0, 1, 1),
       intParam(42, "Sub 1 Offset", kPfAssignable, -24, 24, 0),
       intParam(45, "Sub 1 Midi Ch", kPfWillSet, 0, 16, 0),
       intParam(46, "Sub 2 Mute", kPfAssignable, 0, 1, 1),
       intParam(47, "Sub 2 Offset", kPfAssignable, -24, 24, 0),
       intParam(50, "Sub 2 Midi Ch", kPfWillSet, 0, 16, 0)});
  static constexpr PortDecl kPorts[] = {
      {"Interval In", kCvPort, kInputPort, 0, 51},  {"Gate In", kCvPort, kInputPort, 1, 52},
      {"Velocity In", kCvPort, kInputPort, 2, 53},  {"Sub 1 Offset", kCvPort, kInputPort, 3, 43},
      {"Sub 2 Offset", kCvPort, kInputPort, 4, 48}, {"MIDI Out", kMidiPort, kOutputPort, 0, 188}};

  void fields(Fields&) override;
  void initProductionData() override;
  void willBeDeleted() override;
  void autoConnect() override;
  void handleEvent(Event*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void setTimelineMute(bool mute) override;
  void reset() override;
  void render(RenderContext*) override;

 private:
  struct Held {
    unsigned channel;
    float note, velocity;
  };
  using Voices = std::array<std::optional<Held>, 3>;
  void release(MidiEvent** out, unsigned frame, Voices&);
  float voicePitch(float note) const;
  void startNotes(RenderContext*, MidiEvent** out, unsigned frame, float note, float velocity);

  Voices heldNotes_;
  float lastNote_ = 0, lastGate_ = 0;
  bool panicPending_ = false, notesOffPending_ = false;
};

}  // namespace quarlo_module
