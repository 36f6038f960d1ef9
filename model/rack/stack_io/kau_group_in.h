#pragma once
#include "model/rack/stack_io/group_in.h"

namespace quarlo_module {

// The stack input inside a plug-in. The host's clock and audio are written into the buffers of its input ports, the
// host's MIDI comes out of its MIDI port. Files hold it as a GroupIn, and read it as whichever the program knows.
class KAuGroupIn : public ModuleType<KAuGroupIn, GroupIn> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("gin "), "KAuGroupIn", "GroupIn"},
                                     "Stack Input",
                                     "Qz05_GroupIn",
                                     "GroupInPlugin",
                                     "GroupInPluginRouting"};
  static constexpr auto kParams =
      extend(kNoParams, {portParam(191, "MIDI Src Port", 0, kOne), portParam(246, "MIDI Src Port", 1, kPfAllPresets),
                         portParam(188, "MIDI Dest Port", 0), portParam(192, "Audio Src Port", 0, kOne),
                         portParam(211, "Clock Src Port", 0, kOne), portParam(193, "Audio Dest Port", 0),
                         portParam(336, "Clock Dest Port", 0), intParam(162, "EnablePresetChange", 0, 0, 1, 0),
                         intParam(247, "MIDI Preset Mode", 0, 0, 2, 0), intParam(163, "EnableCCMap", 0, 0, 1, 0),
                         intParam(35, "MIDI Channel", 0, 0, 15, 0)});
  static constexpr PortDecl kPorts[] = {{"Clock In", kClockPort, kInputPort, 0, 211, 1, 0, kPortHidden},
                                        {"MIDI In", kMidiPort, kInputPort, 0, 191, 1, 0, kPortHidden},
                                        {"MIDI Ctlr", kMidiPort, kInputPort, 1, 246, 1, 0, kPortHidden},
                                        {"Audio In", kAudioPort, kInputPort, 0, 192, 2, 0, kPortHidden},
                                        {"Clock", kClockPort, kOutputPort, 0, 336},
                                        {"MIDI", kMidiPort, kOutputPort, 0, 188},
                                        {"Audio", kAudioPort, kOutputPort, 0, 193, 2}};
  static ModuleMeta* createModuleMeta();

  void fields(Fields& f) override { GroupIn::fields(f); }
  void preProdSetup(EngineContext*) override;
  void autoConnect() override {}
  bool forceAutoconnect() override { return getNeedsAutoconnect(); }
  void paramWasSet(unsigned, int, ParamValue, ParamValue) override {}
  void preRender(RenderContext*) override;
  void render(RenderContext*) override;
  double getClockOffset(const RenderContext&) const override { return 0; }
};

}  // namespace quarlo_module
