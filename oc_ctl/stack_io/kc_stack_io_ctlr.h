#pragma once
#include "oc_ctl/base/outlet.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/editors/stack_colored.h"

class KVAudioMeter;
class KVMidiMeter;

// MIDI that passed a stack's input or output, as its meter reports it.
struct MidiReading {
  int type = 0;  // of the event
  int number = 0;
  float value = 0;   // 0 to 1
  int channel = -1;  // from 0

  void showIn(KVMidiMeter&) const;
};

// The panels of a stack's input and output. They stand above and below the column of its modules, and never collapse.
class KCStackIoCtlr : public KCModuleCtlr, public StackColored {
 public:
  using KCModuleCtlr::KCModuleCtlr;
  void createBindings() override;
  bool isCollapseable() const override { return false; }
  void animate(int blinkPhase) override;

  void setGroupColor(ui::Color) override {}
  void meterAudioLevel(float decibels, int channel);
  void meterMidi(const MidiReading&);

 protected:
  entityId groupEid() const;
  virtual float lowestLevel() const { return -80; }
  void addBevel(double y);

 private:
  Outlet<KVAudioMeter> audioMeter_{this, "_audioMeter"};
  Outlet<KVMidiMeter> midiMeter_{this, "_midiMeter"};
};
