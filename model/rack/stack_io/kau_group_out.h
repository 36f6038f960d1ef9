#pragma once
#include "model/rack/stack_io/group_out.h"

namespace quarlo_module {

// The stack output inside a plug-in, which takes the audio and MIDI from its output ports to the host. No sends, no
// solo, no track delay. Files hold it as a GroupOut that wants to be wired when the program reads it.
class KAuGroupOut : public ModuleType<KAuGroupOut, GroupOut> {
 public:
  static constexpr ModuleDecl kClass = ModuleDecl{{typeCode("gout"), "GroupOut", "GroupOut"},
                                                  "Stack Output",
                                                  "Qz05_GroupOut",
                                                  "GroupOutPlugin",
                                                  "GroupOutPluginRouting"}
                                           .editedBy("GroupOut");
  enum Property : unsigned { kPropMidiOutputId = 1062 };
  static constexpr auto kParams =
      extend(kNoParams,
             {portParam(kMidiIn, "MIDI Src Port", 0), portParam(kMidiOut, "MIDI Dest Port", 0, kOne),
              portParam(kAudioIn, "Audio Src Port", 0), portParam(kAudioOut, "Audio Dest Port", 0, kOne),
              intParam(kMute, "Mute", kMix, 0, 1, 0), intParam(kEffMute, "Eff Mute", kPfAllPresets, 0, 1, 0),
              floatParam(kVolume, "Audio Out Volume", kMix, 0, 110, 100),
              floatParam(kAudioInVolume, "Audio In Volume", kMix, 0, 1, 0.75f),
              floatParam(kMidiVolume, "Midi Volume", kMix, 0, 1, 0.75f), floatParam(kPan, "Audio Pan", kMix, -1, 1, 0),
              floatParam(kMidiPan, "Midi Pan", kMix, -1, 1, 0), intParam(kOnOff, "Group On/Off", kMix, 0, 1, 0),
              intParam(kPresetSyncMode, "Preset Sync Mode", kMix, 0, 2, 2),
              intParam(kArrangeMode, "Arrange Mode", kMix, 0, 2, 0),
              intParam(kNextPreset, "Next Preset Num", kPfOneBased | kPfNotify | kPfAssignable, 0, 1000, 0),
              intParam(kCurrPreset, "Curr Preset Num", kPfStatus, 0, 1, 0),
              floatParam(kAudioLevels, "Audio Levels", kPfList | kPfStatus, 0, 2, 0, 2)});
  static constexpr PortDecl kPorts[] = {{"MIDI", kMidiPort, kInputPort, 0, kMidiIn},
                                        {"Audio", kAudioPort, kInputPort, 0, kAudioIn, 2},
                                        PortDecl{"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}.hidden(),
                                        PortDecl{"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}.hidden()};

  void fields(Fields& f) override {
    if (f.output()) exportedFromPlugin_ = 1;
    GroupOut::fields(f);
  }
  void copyFrom(Object* source) override { StandardModule::copyFrom(source); }  // without the MIDI output's id
  void initProductionData() override;
  void autoConnect() override {}
  // Back in a plug-in it has its wires, and each preset keeps its own.
  bool forceAutoconnect() override { return getNeedsAutoconnect(); }
  void recalcVolume() override;
  void render(RenderContext*) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;

 private:
  void selectMidiOutput();
};

}  // namespace quarlo_module
