/*
 * Declares a generator that plays a main note and up to two subs from one gate. heldNotes_ keeps
 * what was really sent, so a note is ended on its own channel and pitch even if the settings have
 * changed since. lastGate_ and lastNote_ carry the comparison from one frame and one pass to the
 * next, and the pending flags carry requests from the event handlers to render.
 */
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
  enum Param : unsigned {
    kMute = 33,
    kKey = 36,
    kOctave = 37,
    kVelocityBase = 38,
    kVelocityScale = 39,
    kIntervalIn = 51,
    kSub1In = 43,
    kSub2In = 48,
    kGateIn = 52,
    kVelocityIn = 53,
    // Worked out from kKey and kOctave when either is stored, and the only one of the three that
    // render takes its base from.
    kBaseNote = 54,
    kLegato = 55,
    // At 0 pitches pass unchanged; from 1 up it is the scale for quantizePitch, which is given
    // kKey as well.
    kQuantizeMode = 56,
    kChannel = 35,
    kMidiOut = 188,
    kSub1Mute = 41,
    kSub1Offset = 42,
    // At 0, the default, the sub plays on the channel of the main voice.
    kSub1Channel = 45,
    kSub2Mute = 46,
    kSub2Offset = 47,
    kSub2Channel = 50,
  };
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {intParam(kMute, "Mute", kPfAssignable, 0, 1, 0),
       intParam(kKey, "Base Note", kPfAssignable | kPfNotify, 0, 11, 0).internal("Base Pitch Note"),
       intParam(kOctave, "Base Octave", kPfAssignable | kPfNotify | kPfOneBased, 0, 9, 5).internal("Base Pitch Octave"),
       floatParam(kVelocityBase, "Vel Base", kPfAssignable, 0, 1, 0.75f).internal("Velocity Base"),
       floatParam(kVelocityScale, "Vel Scale", kPfAssignable, -1, 1, 1).internal("Velocity Scale 1"),
       portParam(kIntervalIn, "Pitch Src Port", 0),
       portParam(kSub1In, "Pitch1 Src Port", 3),
       portParam(kSub2In, "Pitch2 Src Port", 4),
       portParam(kGateIn, "Gate Src Port", 1),
       portParam(kVelocityIn, "Velocity Src Port", 2),
       intParam(kBaseNote, "Base Note Number", kPfKeep, 0, 127, 60).internal("Base Note"),
       intParam(kLegato, "Legato Mode", kPfAssignable, 0, 1, 1),
       intParam(kQuantizeMode, "Quantize Mode", kPfAssignable | kPfOneBased, 0, 14, 0),
       intParam(kChannel, "Midi Channel", kPfWillSet, 1, 16, 1),
       portParam(kMidiOut, "MIDI Dest Port", 0),
       intParam(kSub1Mute, "Sub 1 Mute", kPfAssignable, 0, 1, 1),
       intParam(kSub1Offset, "Sub 1 Offset", kPfAssignable, -24, 24, 0),
       intParam(kSub1Channel, "Sub 1 Midi Ch", kPfWillSet, 0, 16, 0),
       intParam(kSub2Mute, "Sub 2 Mute", kPfAssignable, 0, 1, 1),
       intParam(kSub2Offset, "Sub 2 Offset", kPfAssignable, -24, 24, 0),
       intParam(kSub2Channel, "Sub 2 Midi Ch", kPfWillSet, 0, 16, 0)});
  static constexpr PortDecl kPorts[] = {
      {"Interval In", kCvPort, kInputPort, 0, kIntervalIn}, {"Gate In", kCvPort, kInputPort, 1, kGateIn},
      {"Velocity In", kCvPort, kInputPort, 2, kVelocityIn}, {"Sub 1 Offset", kCvPort, kInputPort, 3, kSub1In},
      {"Sub 2 Offset", kCvPort, kInputPort, 4, kSub2In},    {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};

  void fields(Fields&) override;
  void initProductionData() override;
  void autoConnect() override;
  void handleEvent(Event*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  // Works on the preset it is given, which need not be the current one.
  void paramWasStored(Preset&, unsigned id) override;
  void setTimelineMute(bool mute) override;
  void reset() override;
  void render(RenderContext*) override;

 private:
  // A note as it was sent. The channel counts from 0 here, so a setting of 1 is kept as 0.
  struct Held {
    unsigned channel;
    float note, velocity;
  };
  using Voices = std::array<std::optional<Held>, 3>;
  // Takes the voices by reference, as render passes both the sounding notes and a set already
  // taken out of them.
  void release(MidiEvent** out, unsigned frame, Voices&);
  float voicePitch(float note) const;
  void startNotes(RenderContext*, MidiEvent** out, unsigned frame, float note, float velocity, Voices& ending);

  // Entry 0 is the main voice, 1 and 2 are the subs, and an empty entry does not sound.
  Voices heldNotes_;
  // lastNote_ is the main pitch after quantizing, so an interval that moves but lands on the same
  // scale step starts no new legato note.
  float lastNote_ = 0, lastGate_ = 0;
  // Set by the handlers and cleared by render as it acts, so several requests between two passes
  // count as one.
  bool panicPending_ = false, notesOffPending_ = false;
};

}  // namespace quarlo_module
