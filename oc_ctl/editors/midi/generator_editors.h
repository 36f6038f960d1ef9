/*
 * Describes panels as tables that tie named outlets to the parameters of their modules. Each class
 * lists its controls in kControls and leaves the binding to ModuleEditor, so a change to a panel
 * is mostly a change to its table. Where a module has several like inputs or controllers, one
 * entry is repeated for them by times. Only the last panel adds code, to supply a menu that its
 * table leaves open.
 */
#pragma once
#include "model/modules/midi/controller_gens.h"
#include "model/modules/midi/midi_to_ctl.h"
#include "model/modules/midi/prog_change.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "views/kv_menu_button.h"

// The panels of the modules between control signals and MIDI.

class KCCcGenCtlr final : public ModuleEditor<KCCcGenCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::CcGen;
  static constexpr EditorDecl kDecl{"KCCcGenCtlr", nullptr, "CC Gen"};
  // In an outlet's name # gives way to a number from 1 on, so "_mute#Btn" stands for "_mute1Btn",
  // "_mute2Btn" and so on up to kInputs. The headings and the data rate have no times: there is
  // one of each for all the voices. The controller's box is limited to 0 to 127, the values that
  // fit a MIDI data byte.
  static constexpr Control kControls[] = {
      label("_ccNumLabel", "MIDI CC Num", Just::Centre),
      label("_baseValueLabel", "Min Value", Just::Centre),
      label("_ctlScaleLabel", "Max Value", Just::Centre),
      label("_midiChannelLabel", "MIDI Channel", Just::Centre),
      label("_rateLabel", "Data Rate", Just::Centre),
      label("_scaleModeLabel", "Scale Mode", Just::Centre),
      label("_voice#Label", "Voice #").times(M::kInputs),
      toggle("_mute#Btn", M::kMute, "Mute").body().times(M::kInputs),
      whole("_ccNum#NumBox", M::kController, 0, 127).body().times(M::kInputs),
      slider("_baseValue#Slider", M::kLow).body().withBox("_baseValue#NumBox", 0).times(M::kInputs),
      slider("_ctlIn#ScaleSlider", M::kHigh).body().withBox("_ctlIn#ScaleNumBox", 0).times(M::kInputs),
      menu("_scaleMode#Menu", M::kScaleMode, "CcScaleMode").body().times(M::kInputs),
      menu("_midiOut#Channel", M::kChannel, "1to16").body().times(M::kInputs),
      multi("_dataRateMBtn", M::kDataRate, "L|M|H|I").body(),
  };
};

// An NRPN is addressed by two data bytes, so a voice has two number boxes here where the CC panel
// has one. MIDI joins them as MSB * 128 + LSB: 1 and 8 address parameter 136.
class KCNrpnGenCtlr final : public ModuleEditor<KCNrpnGenCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::NrpnGen;
  static constexpr EditorDecl kDecl{"KCNrpnGenCtlr", nullptr, "NrpnGen"};
  // The heading over both boxes is still bound to the outlet "_ccNumLabel", and the columns after
  // them use the same outlet names as the CC panel. A renamed outlet therefore has to be looked
  // for in both tables.
  static constexpr Control kControls[] = {
      label("_ccNumLabel", "MSB / LSB", Just::Centre),
      label("_baseValueLabel", "Min Value", Just::Centre),
      label("_ctlScaleLabel", "Max Value", Just::Centre),
      label("_midiChannelLabel", "MIDI Channel", Just::Centre),
      label("_rateLabel", "Data Rate", Just::Centre),
      label("_scaleModeLabel", "Scale Mode", Just::Centre),
      label("_voice#Label", "Voice #", Just::Centre).times(M::kInputs),
      toggle("_mute#Btn", M::kMute, "Mute").body().times(M::kInputs),
      whole("_msb#NumBox", M::kMsb).body().times(M::kInputs),
      whole("_lsb#NumBox", M::kLsb).body().times(M::kInputs),
      slider("_baseValue#Slider", M::kLow).body().withBox("_baseValue#NumBox", 0).times(M::kInputs),
      slider("_ctlIn#ScaleSlider", M::kHigh).body().withBox("_ctlIn#ScaleNumBox", 0).times(M::kInputs),
      menu("_scaleMode#Menu", M::kScaleMode, "CcScaleMode").body().times(M::kInputs),
      menu("_midiOut#Channel", M::kChannel, "1to16").body().times(M::kInputs),
      multi("_dataRateMBtn", M::kDataRate, "L|M|H|I").body(),
  };
};

// This panel has a single voice, so nothing is repeated and the outlets bear no number. In place
// of a minimum and a maximum it has a base value and a scale for the control signal.
class KCPitchBenderCtlr final : public ModuleEditor<KCPitchBenderCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::PitchBender;
  static constexpr EditorDecl kDecl{"KCPitchBenderCtlr", nullptr, "PitchBend"};
  // A MIDI bend tells only how far to go within the receiver's range: half of the way up is 1
  // semitone at a range of 2, but 6 at a range of 12. The range chosen here thus matters to what a
  // bend means.
  static constexpr Control kControls[] = {
      label("_baseValueLabel", "Base Value", Just::Centre),
      label("_ctlScaleLabel", "CV Scale", Just::Centre),
      label("_midiChannelLabel", "MIDI Channel", Just::Centre),
      label("_rateLabel", "Data Rate", Just::Centre),
      label("_rangeLabel", "Range", Just::Centre),
      label("_autoScaleLabel", "AutoScale", Just::Centre),
      toggle("_muteBtn", M::kMute, "Mute").body(),
      slider("_baseValueSlider", M::kBase).body().withBox("_baseValueNumBox", 2),
      slider("_ctlInScaleSlider", M::kScale).body().withBox("_ctlInScaleNumBox", 2),
      menu("_midiOutChannel", M::kChannel, "1to16").body(),
      multi("_dataRateMBtn", M::kDataRate, "L|M|H|I").body(),
      menu("_bendRangeMenu", M::kBendRange, "1to24").body(),
      toggle("_autoScaleBtn", M::kAutoScale).body(),
  };
};

// The bank and the program are set apart from the sending: one button sends at once, and two
// toggles tie it to a rewind and to a change of preset.
class KCProgChangeCtlr final : public ModuleEditor<KCProgChangeCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::ProgChange;
  static constexpr EditorDecl kDecl{"KCProgChangeCtlr", nullptr, "ProgChange"};
  // One "Bank" label serves two boxes, as MIDI splits a bank's number into two data bytes: an MSB
  // of 1 and an LSB of 2 make bank 130. The send button is a push and the two beside it are
  // toggles, because they hold a setting and it doesn't.
  static constexpr Control kControls[] = {
      label("_bankNumLabel", "Bank"),
      label("_progNumLabel", "Prog Num"),
      label("_sendModeLabel", "Send"),
      label("_midiChLabel", "MIDI Ch."),
      whole("_bankMsbNumBox", M::kBankMsb).body(),
      whole("_bankLsbNumBox", M::kBankLsb).body(),
      whole("_progNumBox", M::kProgram).body(),
      multi("_sendModeMBtn", M::kWithBank, "Prog Only|Bank+Prog").body(),
      push("_sendNowBtn", M::kSendNow, "Now").body(),
      toggle("_sendOnResetBtn", M::kSendOnReset, "On Rewind").body(),
      toggle("_sendOnPresetBtn", M::kSendOnPreset, "On PresetChg").body(),
      menu("_midiOutChannel", M::kChannel, "1to16").body(),
  };
};

class KCMidiToCtlCtlr final : public ModuleEditor<KCMidiToCtlCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::MidiToCtl;
  static constexpr EditorDecl kDecl{"KCMidiToCtlCtlr", nullptr, "MidiToCv"};
  // The menu of _ccMode# has no name here; createBindings gives it one. The labels A to D are
  // written out singly, while the lamps and boxes follow kControllers, so another count of
  // controllers needs other labels as well.
  static constexpr Control kControls[] = {
      label("_midiChannelLbl", "MIDI Channel:"),
      label("_ccNumLbl", "CC to CV:"),
      label("_noteLedLbl", "Note:"),
      label("_bendLedLbl", "Bend:"),
      label("_aftertouchLedLbl", "Ch Pressure:"),
      label("_ccLedLbl", "CC:"),
      label("_cc1LedLbl", "A:"),
      label("_cc2LedLbl", "B:"),
      label("_cc3LedLbl", "C:"),
      label("_cc4LedLbl", "D:"),
      menu("_midiChannelMenu", M::kChannel, "ChannelOmni").body(),
      whole("_ccNum#NumBox", M::kCcNumber).body().times(M::kControllers),
      menu("_ccMode#Menu", M::kCcMode, nullptr).body().times(M::kControllers),
      led("_noteLed", M::kNoteLed),
      led("_bendLed", M::kBendLed),
      led("_aftertouchLed", M::kPressureLed),
      led("_ccLed", M::kAnyCcLed),
      led("_cc#Led", M::kCcLed).times(M::kControllers),
  };

  // The base class binds the table first; after that the menu buttons get the menu that the table
  // left out.
  void createBindings() override {
    ModuleEditor::createBindings();
    // One menu serves all the buttons. The module's own mode values are the items' tags, so the
    // order of the items can change without a change of meaning.
    const auto modes = std::make_shared<KVMenu>(0, ui::Size{60, 15});
    modes->addItemWithTitle("ABS", M::kAbsolute);
    modes->addItemWithTitle("Rel", M::kRelative);
    modes->addItemWithTitle("RelInv", M::kRelativeInverted);
    // Counts from 1 to match the outlets, the first of which is "_ccMode1Menu".
    for (unsigned n = 1; n <= M::kControllers; ++n)
      out<KVMenuButton>("_ccMode" + std::to_string(n) + "Menu").setKVMenu(modes);
  }
};
