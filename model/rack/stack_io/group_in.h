#pragma once
#include "model/media/midi/midi_tracker.h"
#include "model/media/midi/note_tracker.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// The first module of every stack: hands on the clock, MIDI, control values and audio that come from the session.
class GroupIn : public ModuleType<GroupIn> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("gin "), "GroupIn", "GroupIn"}, "Stack Input", "Qz05_GroupIn", "GroupIn", "GroupInRouting"};
  static constexpr unsigned kOne = kPfAllPresets | kPfSingleConnection;
  static constexpr auto kParams =
      extend(kNoParams, {portParam(191, "MIDI Src Port", 0, kOne),
                         portParam(246, "MIDI Src Port", 1, kPfAllPresets),
                         portParam(188, "MIDI Dest Port", 0),
                         portParam(192, "Audio Src Port", 0, kOne),
                         portParam(211, "Clock Src Port", 0, kOne),
                         portParam(337, "CV1 Src Port", 0, kOne),
                         portParam(338, "CV2 Src Port", 1, kOne),
                         portParam(339, "CV3 Src Port", 2, kOne),
                         portParam(193, "Audio Dest Port", 0),
                         portParam(336, "Clock Dest Port", 0),
                         portParam(351, "CV1 Dest Port", 0),
                         portParam(352, "CV2 Dest Port", 1),
                         portParam(353, "CV3 Dest Port", 2),
                         intParam(162, "EnablePresetChange", 0, 0, 1, 0),
                         intParam(247, "MIDI Preset Mode", 0, 0, 2, 0),
                         intParam(163, "EnableCCMap", 0, 0, 1, 0),
                         intParam(35, "MIDI Channel", 0, 0, 15, 0),
                         floatParam(617, "Clock Offset (Buffers)", kPfNotify, -100, 100, 0),
                         floatParam(618, "Clock Offset (MS)", kPfNotify, -1000, 1000, 0),
                         intParam(334, "MIDI In Mute", kPfAllPresets | kPfAssignable, 0, 1, 0),
                         intParam(335, "Audio In Mute", kPfAllPresets | kPfAssignable, 0, 1, 0)});
  static constexpr PortDecl kPorts[] = {busPort("Clock In", kClockPort, kInputPort, 0, 211, kPortHidden),
                                        {"MIDI In", kMidiPort, kInputPort, 0, 191, 1, 0, kPortHidden},
                                        {"MIDI Ctlr", kMidiPort, kInputPort, 1, 246, 1, 0, kPortHidden},
                                        busPort("CV In 1", kCvPort, kInputPort, 0, 337, kPortHidden),
                                        busPort("CV In 2", kCvPort, kInputPort, 1, 338, kPortHidden),
                                        busPort("CV In 3", kCvPort, kInputPort, 2, 339, kPortHidden),
                                        {"Audio In", kAudioPort, kInputPort, 0, 192, 2, 0, kPortHidden},
                                        busPort("Clock", kClockPort, kOutputPort, 0, 336),
                                        {"MIDI", kMidiPort, kOutputPort, 0, 188},
                                        {"Audio", kAudioPort, kOutputPort, 0, 193, 2},
                                        busPort("CV 1", kCvPort, kOutputPort, 0, 351),
                                        busPort("CV 2", kCvPort, kOutputPort, 1, 352),
                                        busPort("CV 3", kCvPort, kOutputPort, 2, 353)};

  void preProdSetup(EngineContext*) override;
  void autoConnect() override;
  bool forceAutoconnect() override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void render(RenderContext*) override;
  Object* getProperty(unsigned propertyId, Object* arg) override;
  void setProperty(unsigned propertyId, Object* value, Object* arg) override;

  virtual double getClockOffset(const RenderContext&) const;  // beats by which the stack runs ahead
  void adjustForPbayPortsRemoval();
  void addAudioLevelChangesToList(ParamValueArray* list, int paramId);
  void addMidiMeteringInfoToList(ParamValueArray* list, int tag) { midiTracker_.addMidiMeteringInfoToList(list, tag); }

 protected:
  void copyAudio(RenderContext*, float gain = 1);
  MidiTracker midiTracker_;

 private:
  void copyMidi(RenderContext*);

  bool settingClockOffset_ = false;
  NoteTracker noteTracker_;
  float audioGain_ = 1;
};
inline constexpr unsigned kGiClockOffsetInBuffersOF = offsetOf(GroupIn::kParams, 617);
inline constexpr unsigned kGiMidiMuteOF = offsetOf(GroupIn::kParams, 334);
inline constexpr unsigned kGiAudioMuteOF = offsetOf(GroupIn::kParams, 335);

}  // namespace quarlo_module
