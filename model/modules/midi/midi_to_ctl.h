/*
 * Declares a converter from MIDI to nine control signals: note, gate, bend, velocity, pressure and
 * four controllers. values_ is at its centre: take changes it event by event, render writes it to
 * the outputs, and the note light is read from its gate. The Output numbers tie the parts
 * together, as they index values_, litMs_ and the output ports alike.
 */
#pragma once
#include "model/media/midi/note_tracker.h"
#include "model/rack/module/module_type.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

// Holds what MIDI said last as control signals. The gate counts the notes that are down.
class MidiToCtl final : public ModuleType<MidiToCtl> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("mtoc"), "MidiToCtl", "MidiToCtl"}, "MIDI To CV", "Qz05_MidiToCtl"};
  enum Param : unsigned {
    kMute = 58,     // only stored
    kChannel = 35,  // from 0; below that: all
    kCcNumber = 133,
    kMidiIn = 191,
    kNoteLed = 376,
    kBendLed = 377,
    kPressureLed = 378,
    kAnyCcLed = 380,
    kCcLed = 379,
    kCcMode = 761,
    kNoteOut = 259,
    kGateOut = 204,
    kBendOut = 265,
    kVelocityOut = 207,
    kPressureOut = 260,
    kCcAOut = 261,
    kCcBOut = 262,
    kCcCOut = 263,
    kCcDOut = 264,
  };
  // These are the values of kCcMode. The two relative modes read a message as a step up or down
  // from the held value, not as a position.
  enum CcMode : int { kAbsolute, kRelative, kRelativeInverted };
  // A higher count also needs parameters and ports, since the controller outputs are listed one by
  // one below.
  static constexpr unsigned kControllers = 4;
  static constexpr auto kParams = extend(
      kNoParams,
      {intParam(kMute, "Mute", kPfAssignable, 0, 1, 0), intParam(kChannel, "Midi Channel", kPfWillSet, 0, 15, 0),
       intParam(kCcNumber, "CC Num", kPfWillSet, 0, 127, 0, kControllers), portParam(kMidiIn, "MIDI In Port", 0),
       floatParam(kNoteLed, "NoteLED", kPfKeep, 0, 1, 0), floatParam(kBendLed, "BendLED", kPfKeep, -1, 1, 0),
       floatParam(kPressureLed, "PressureLED", kPfKeep, 0, 1, 0), floatParam(kAnyCcLed, "CcAnyLED", kPfKeep, 0, 1, 0),
       floatParam(kCcLed, "CcLED", kPfKeep, 0, 1, 0, kControllers),
       intParam(kCcMode, "CC Mode", kPfWillSet, 0, 2, 0, kControllers), portParam(kNoteOut, "Note Num", 0),
       portParam(kGateOut, "Gate", 1), portParam(kBendOut, "Pitch Bend", 2), portParam(kVelocityOut, "Velocity", 3),
       portParam(kPressureOut, "Ch Pressure", 4), portParam(kCcAOut, "CC A", 5), portParam(kCcBOut, "CC B", 6),
       portParam(kCcCOut, "CC C", 7), portParam(kCcDOut, "CC D", 8)});
  static constexpr PortDecl kPorts[] = {
      {"MIDI In", kMidiPort, kInputPort, 0, kMidiIn},      {"Note Num", kCvPort, kOutputPort, 0, kNoteOut},
      {"Gate", kCvPort, kOutputPort, 1, kGateOut},         {"Pitchbend", kCvPort, kOutputPort, 2, kBendOut},
      {"Velocity", kCvPort, kOutputPort, 3, kVelocityOut}, {"Ch Pressure", kCvPort, kOutputPort, 4, kPressureOut},
      {"CC Value A", kCvPort, kOutputPort, 5, kCcAOut},    {"CC Value B", kCvPort, kOutputPort, 6, kCcBOut},
      {"CC Value C", kCvPort, kOutputPort, 7, kCcCOut},    {"CC Value D", kCvPort, kOutputPort, 8, kCcDOut}};

  void initProductionData() override;
  void autoConnect() override { autoConnectPort(kMidiIn, kMidiPort, kPlainSignal, kOutputPort); }
  void handleEvent(Event*) override;
  void render(RenderContext*) override;

 private:
  // The order must match the output numbers in kPorts, because render finds each buffer by them.
  // kFirstCc is 5, so the controllers take outputs 5 to 8.
  enum Output : unsigned {
    kNote,
    kGate,
    kBend,
    kVelocity,
    kPressure,
    kFirstCc,
    kOutputs = kFirstCc + kControllers
  };  // the ports' ids
  // Here current is what the output holds now. An absolute message ignores it, while a relative
  // one moves it by 0.01 within 0 to 1.
  static float ccValueForEvent(const MidiEvent&, float current, int mode);
  void take(const MidiEvent&);
  void closeGate();
  void showLights(float elapsedMs);

  // Until a message arrives, the outputs stand at middle C, a closed gate, no bend and a velocity
  // of 0.5, with the rest at 0.
  float values_[kOutputs] = {midi::kMiddleC, 0, 0, 0.5f};
  // The entries for note, gate and velocity stay at 0: the note light follows the gate, and the
  // other lights need a flash because their messages have no end.
  float litMs_[kOutputs] = {}, anyCcLitMs_ = 0;  // still to go
  NoteTracker down_;  // counts as those do who end lost notes, however often a pad was struck
  // Differs from kChannel only until the next pass, which is how render notices that the setting
  // has changed.
  int channel_ = 0;   // that the notes were counted on
};

}  // namespace quarlo_module
