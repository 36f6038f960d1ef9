/*
 * Adapts the stack input to a host that delivers its signals directly, so most overrides here
 * switch off wiring and parameter handling that GroupIn would do. Ids and port types are those of
 * GroupIn, with tables of its own.
 */
#pragma once
#include "model/rack/stack_io/group_in.h"

namespace quarlo_module {

// The stack input inside a plug-in. The host's clock and audio are written into the buffers of its input ports, the
// host's MIDI comes out of its MIDI port. Files hold it as a GroupIn, and read it as whichever the program knows.
class KAuGroupIn : public ModuleType<KAuGroupIn, GroupIn> {
 public:
  static constexpr ModuleDecl kClass = ModuleDecl{{typeCode("gin "), "KAuGroupIn", "GroupIn"},
                                                  "Stack Input",
                                                  "Qz05_GroupIn",
                                                  "GroupInPlugin",
                                                  "GroupInPluginRouting"}
                                           .editedBy("GroupIn");
  static constexpr auto kParams = extend(
      kNoParams,
      {portParam(kMidiIn, "MIDI Src Port", 0, kOne), portParam(kControllerIn, "MIDI Src Port", 1, kPfAllPresets),
       portParam(kMidiOut, "MIDI Dest Port", 0), portParam(kAudioIn, "Audio Src Port", 0, kOne),
       portParam(kClockIn, "Clock Src Port", 0, kOne), portParam(kAudioOut, "Audio Dest Port", 0),
       portParam(kClockOut, "Clock Dest Port", 0), intParam(kEnablePresetChange, "EnablePresetChange", 0, 0, 1, 0),
       intParam(kMidiPresetMode, "MIDI Preset Mode", 0, 0, 2, 0), intParam(kEnableCcMap, "EnableCCMap", 0, 0, 1, 0),
       intParam(kMidiChannel, "MIDI Channel", 0, 0, 15, 0)});
  // Inputs are hidden and outputs shown, the reverse of GroupOut.
  static constexpr PortDecl kPorts[] = {PortDecl{"Clock In", kClockPort, kInputPort, 0, kClockIn}.hidden(),
                                        PortDecl{"MIDI In", kMidiPort, kInputPort, 0, kMidiIn}.hidden(),
                                        PortDecl{"MIDI Ctlr", kMidiPort, kInputPort, 1, kControllerIn}.hidden(),
                                        PortDecl{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2}.hidden(),
                                        {"Clock", kClockPort, kOutputPort, 0, kClockOut},
                                        {"MIDI", kMidiPort, kOutputPort, 0, kMidiOut},
                                        {"Audio", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  // Goes straight to GroupIn and adds no fields, so that either class can read what the other
  // wrote.
  void fields(Fields& f) override { GroupIn::fields(f); }
  void preProdSetup(EngineContext*) override;
  // The host fills the input buffers itself, so there is nothing to wire up.
  void autoConnect() override {}
  bool forceAutoconnect() override { return getNeedsAutoconnect(); }
  // Parameter changes have no side effects here, and the handling in GroupIn is not run.
  void paramWasSet(unsigned, int, ParamValue, ParamValue) override {}
  void preRender(RenderContext*) override;
  void render(RenderContext*) override;
  // The host's clock is used as it comes, without a shift.
  double getClockOffset(const RenderContext&) const override { return 0; }
};

}  // namespace quarlo_module
