#pragma once
#include "oc_ctl/base/outlet.h"
#include "oc_ctl/mixer/kc_group_mix_ctlr.h"

class KCGroupInputMixCtlr;
class KCMixerCtlr;
class KVItemPicker;
class KVMidiMeter;
struct MidiReading;

// One strip of the mixer: a stack's inputs, presets, sends, fader and outputs.
class KCGroupMixChannelCtlr final : public KCGroupMixCtlr {
 public:
  KCGroupMixChannelCtlr(KCGroupCtlr&, KCMixerCtlr&);
  void init() override;


  // From the stack's controller, and from the mixer. Mode 0 is the stack's input.
  void setGroupColor(ui::Color) override;
  void presetDetailUpdatedForGroup(int presetNum, bool presetChanged);
  void meterAudioForMode(int mode, float decibels, int channel);
  void meterMidiForMode(int mode, const MidiReading&);
  void animate(int blinkPhase) override;

  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  std::string getPasteboardDataForViewWithTag(int tag) override;

  // The list of presets shows their names only.
  int numItemsForPicker(int picker) override;
  std::string labelForItem(int item, int column, int picker) override;
  std::optional<ui::Color> colorForItem(int item, int picker) override;
  void pickerItemChanged(int item, int picker, unsigned modFlags) override;
  void editItem(int item, int picker) override;

 private:
  void setupPresetList();
  void fitPresetPicker();
  void setupAsClockChannel() override;

  KCMixerCtlr& mixer_;
  ui::Ref<KCGroupInputMixCtlr> groupInputMixCtlr_;
  ui::Ref<KVItemPicker> presetPicker_;
  Outlet<KVMidiMeter> midiMeter_{this, "_midiOutMeter"};
};
