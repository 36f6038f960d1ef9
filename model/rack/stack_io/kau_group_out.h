#pragma once
#include "model/rack/stack_io/group_out.h"

namespace quarlo_module {

// The stack output inside a plug-in, which takes the audio and MIDI from its output ports to the host. No sends, no
// solo, no track delay. Files hold it as a GroupOut that wants to be wired when the program reads it.
class KAuGroupOut : public ModuleType<KAuGroupOut, GroupOut> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("gout"), "GroupOut", "GroupOut"},
                                     "Stack Output",
                                     "Qz05_GroupOut",
                                     "GroupOutPlugin",
                                     "GroupOutPluginRouting"};
  static constexpr auto kParams = extend(
      kNoParams,
      {portParam(191, "MIDI Src Port", 0), portParam(188, "MIDI Dest Port", 0, kOne),
       portParam(192, "Audio Src Port", 0), portParam(193, "Audio Dest Port", 0, kOne),
       intParam(58, "Mute", kMix, 0, 1, 0), intParam(215, "Eff Mute", kPfAllPresets, 0, 1, 0),
       floatParam(437, "Audio Out Volume", kMix, 0, 110, 100), floatParam(213, "Audio In Volume", kMix, 0, 1, 0.75f),
       floatParam(208, "Midi Volume", kMix, 0, 1, 0.75f), floatParam(209, "Audio Pan", kMix, -1, 1, 0),
       floatParam(210, "Midi Pan", kMix, -1, 1, 0), intParam(248, "Group On/Off", kMix, 0, 1, 0),
       intParam(249, "Preset Sync Mode", kMix, 0, 2, 2), intParam(250, "Arrange Mode", kMix, 0, 2, 0),
       intParam(251, "Next Preset Num", kPfOneBased | kPfNotify | kPfAssignable, 0, 1000, 0),
       intParam(252, "Curr Preset Num", kPfStatus, 0, 1, 0),
       floatParam(333, "Audio Levels", kPfList | kPfStatus, 0, 2, 0, 2)});
  static constexpr PortDecl kPorts[] = {{"MIDI", kMidiPort, kInputPort, 0, 191},
                                        {"Audio", kAudioPort, kInputPort, 0, 192, 2},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, 188, 1, 0, kPortHidden},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, 193, 2, 0, kPortHidden}};
  static ModuleMeta* createModuleMeta();

  void fields(Fields& f) override {
    if (f.output()) exportedFromPlugin_ = 1;
    GroupOut::fields(f);
  }
  void copyFrom(Object* source) override { StandardModule::copyFrom(source); }  // without the MIDI output's id
  void initProductionData() override;
  void autoConnect() override {}
  void recalcVolume() override;
  void render(RenderContext*) override;
  Object* getProperty(unsigned propertyId, Object* arg) override;
  void setProperty(unsigned propertyId, Object* value, Object* arg) override;

 private:
  void selectMidiOutput();
};

}  // namespace quarlo_module
