/*
 * Declares the module through which a stack receives its signals, with the tables that describe
 * its parameters and ports. Parameter ids tie the tables together: each port names the parameter
 * that holds its connections, and the methods address ports by the same ids. Rendering reads its
 * settings by their offsets in the parameter table, which are worked out at compile time at the
 * end.
 */
#pragma once
#include "model/media/midi/midi_tracker.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// The first module of every stack: hands on the clock, MIDI, control values and audio that come from the session.
class GroupIn : public ModuleType<GroupIn> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("gin "), "GroupIn", "GroupIn"}, "Stack Input", "Qz05_GroupIn", "GroupIn", "GroupInRouting"};
  // The values are ids, not positions, and needn't be in order: kMidiOut is 188 but stands after
  // kMidiIn, 191, in kParams.
  enum Param : unsigned {
    kMidiIn = 191,
    kMidiOut = 188,
    kAudioIn = 192,
    kAudioOut = 193,
    kClockIn = 211,
    kClockOut = 336,
    // The three CV input ids must follow one another, as autoConnect() counts up from the first:
    // kCvIn1 + 2 is 339, kCvIn3.
    kCvIn1 = 337,
    kCvIn2 = 338,
    kCvIn3 = 339,
    kCvOut1 = 351,
    kCvOut2 = 352,
    kCvOut3 = 353,
    kMidiMute = 334,
    kAudioMute = 335,
    kControllerIn = 246,
    kEnablePresetChange = 162,
    kMidiPresetMode = 247,
    kEnableCcMap = 163,
    kMidiChannel = 35,
    kClockOffsetBuffers = 617,
    kClockOffsetMs = 618,
  };
  // A further CV input needs an id, a parameter and a port on both sides as well as a higher count
  // here.
  static constexpr unsigned kNumCv = 3;
  // For inputs that take a single source. kControllerIn goes without the single-connection flag.
  static constexpr unsigned kOne = kPfAllPresets | kPfSingleConnection;
  // The number after a port parameter's name is that of its port in kPorts, counted separately for
  // each type and mode: kControllerIn has 1 as the second MIDI input, kCvIn3 has 2 as the third CV
  // input. The plain parameters give flags, least, greatest and default value.
  static constexpr auto kParams =
      extend(kNoParams, {portParam(kMidiIn, "MIDI Src Port", 0, kOne),
                         portParam(kControllerIn, "MIDI Src Port", 1, kPfAllPresets),
                         portParam(kMidiOut, "MIDI Dest Port", 0),
                         portParam(kAudioIn, "Audio Src Port", 0, kOne),
                         portParam(kClockIn, "Clock Src Port", 0, kOne),
                         portParam(kCvIn1, "CV1 Src Port", 0, kOne),
                         portParam(kCvIn2, "CV2 Src Port", 1, kOne),
                         portParam(kCvIn3, "CV3 Src Port", 2, kOne),
                         portParam(kAudioOut, "Audio Dest Port", 0),
                         portParam(kClockOut, "Clock Dest Port", 0),
                         portParam(kCvOut1, "CV1 Dest Port", 0),
                         portParam(kCvOut2, "CV2 Dest Port", 1),
                         portParam(kCvOut3, "CV3 Dest Port", 2),
                         intParam(kEnablePresetChange, "EnablePresetChange", 0, 0, 1, 0),
                         intParam(kMidiPresetMode, "MIDI Preset Mode", 0, 0, 2, 0),
                         intParam(kEnableCcMap, "EnableCCMap", 0, 0, 1, 0),
                         intParam(kMidiChannel, "MIDI Channel", 0, 0, 15, 0),
                         floatParam(kClockOffsetBuffers, "Clock Offset (Buffers)", kPfNotify, -100, 100, 0),
                         floatParam(kClockOffsetMs, "Clock Offset (MS)", kPfNotify, -1000, 1000, 0),
                         intParam(kMidiMute, "MIDI In Mute", kPfAllPresets | kPfAssignable, 0, 1, 0),
                         intParam(kAudioMute, "Audio In Mute", kPfAllPresets | kPfAssignable, 0, 1, 0)});
  // Type, mode and number together pick out a port, so Clock In and Clock can both be 0. The CV
  // inputs and outputs must match in number, because preProdSetup() looks up an output for each
  // input.
  static constexpr PortDecl kPorts[] = {busPort("Clock In", kClockPort, kInputPort, 0, kClockIn).hidden(),
                                        PortDecl{"MIDI In", kMidiPort, kInputPort, 0, kMidiIn}.hidden(),
                                        PortDecl{"MIDI Ctlr", kMidiPort, kInputPort, 1, kControllerIn}.hidden(),
                                        busPort("CV In 1", kCvPort, kInputPort, 0, kCvIn1).hidden(),
                                        busPort("CV In 2", kCvPort, kInputPort, 1, kCvIn2).hidden(),
                                        busPort("CV In 3", kCvPort, kInputPort, 2, kCvIn3).hidden(),
                                        PortDecl{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2}.hidden(),
                                        busPort("Clock", kClockPort, kOutputPort, 0, kClockOut),
                                        {"MIDI", kMidiPort, kOutputPort, 0, kMidiOut},
                                        {"Audio", kAudioPort, kOutputPort, 0, kAudioOut, 2},
                                        busPort("CV 1", kCvPort, kOutputPort, 0, kCvOut1),
                                        busPort("CV 2", kCvPort, kOutputPort, 1, kCvOut2),
                                        busPort("CV 3", kCvPort, kOutputPort, 2, kCvOut3)};

  void preProdSetup(EngineContext*) override;
  void autoConnect() override;
  bool forceAutoconnect() override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void render(RenderContext*) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;

  bool hears(PortRef audio) const;
  // render() asks once for each part of a pass and adds the answer to every clock frame, so an
  // override shifts the whole stack's clock.
  virtual double getClockOffset(const RenderContext&) const;  // beats by which the stack runs ahead
  // Hides the base class's method of the same name that takes a parameter id; the definition
  // therefore calls that one as StandardModule's.
  void adjustForPbayPortsRemoval();
  void addAudioLevelChangesToList(ParamValueArray* list, int paramId);
  // The tracker is fed in copyMidi() before the mute is looked at, so MIDI shows here while the
  // modules hear none.
  void addMidiMeteringInfoToList(ParamValueArray* list, int tag) { midiTracker_.addMidiMeteringInfoToList(list, tag); }

 protected:
  // Moves from the gain last reached to the given one; the default passes the audio on unscaled
  // once that is reached.
  void copyAudio(RenderContext*, float gain = 1);
  MidiTracker midiTracker_;

 private:
  void copyMidi(RenderContext*);

  // Set while paramWasSet() writes the clock offset in the other unit, so that the nested call
  // returns at once.
  bool settingClockOffset_ = false;
  // The gain reached at the end of the last copy, where the next one starts. From 1, an unmuted
  // module begins without a fade.
  float audioGain_ = 1;
};
// Taken from kParams by id, so these stay right when the table is reordered.
inline constexpr unsigned kGiClockOffsetInBuffersOF = offsetOf(GroupIn::kParams, GroupIn::kClockOffsetBuffers);
inline constexpr unsigned kGiMidiMuteOF = offsetOf(GroupIn::kParams, GroupIn::kMidiMute);
inline constexpr unsigned kGiAudioMuteOF = offsetOf(GroupIn::kParams, GroupIn::kAudioMute);

}  // namespace quarlo_module
