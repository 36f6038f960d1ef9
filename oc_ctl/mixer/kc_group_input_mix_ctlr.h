#pragma once
#include "oc_ctl/base/outlet.h"
#include "oc_ctl/mixer/kc_group_mix_ctlr.h"

class KVMidiMeter;
struct MidiReading;

// The top of a mixer's strip: what the stack hears, and how much of it.
class KCGroupInputMixCtlr final : public KCGroupMixCtlr {
 public:
  KCGroupInputMixCtlr(KCGroupCtlr& group, KCController* strip) : KCGroupMixCtlr("GrpMixCh", group, End::Input, strip) {}
  void init() override;
  void meterMidi(const MidiReading&);
  void animate(int blinkPhase) override;

 private:
  void setupAsClockChannel() override { hide({"_midiInputMenu", "_audioInputMenu", "_midiInMeter", "_audioInMeter"}); }

  Outlet<KVMidiMeter> midiMeter_{this, "_midiInMeter"};
};
