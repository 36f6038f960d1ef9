/*
 * Lists the controls of a mixing surface: single keys for the main outputs and the banks, and a
 * run of sixteen keys for each thing that every stack has. The base template supplies creation,
 * storage and the value of a press from this table. The dispatch and the manager created here form
 * a pair that shares the numbers in its commands, so a new control needs a row here, a target, and
 * a case in the manager.
 */
#pragma once
#include "model/remote/mapped_ctlr_spec.h"

namespace quarlo_model {

// Faders, knobs and buttons for the mix: of the main outputs, and of the stacks, a bank of them at a time.
class MixerCtlrSpec : public MappedCtlrSpec<MixerCtlrSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("mxcs"), "MixerCtlrSpec", "MixerCtlrSpec"};
  // Runs start at least kChannels apart, so they cannot overlap: volume has 100 to 115 and pan
  // begins at 116.
  enum Key {  // of a run, the first
    kMainVolumeKey = 1,
    kAltVolumeKey = 2,
    kMainMuteKey = 3,
    kAltMuteKey = 4,
    kMainRecKey = 5,
    kAltRecKey = 6,
    kVolumeKey = 100,
    kPanKey = 116,
    kMuteKey = 132,
    kSoloKey = 148,
    // Both aux runs move the same parameter, as its elements 0 and 1.
    kAux1Key = 164,
    kAux2Key = 180,
    kAudioRecKey = 196,
    kMidiRecKey = 212,
    kExitLoopKey = 228,
    kSpareKey = 260,
    kPrevPresetKey = 292,
    kNextPresetKey = 308,
  };
  // These must stay in one piece, 50 to 55: the dispatch recognises a bank key by that range and
  // gets the bank by subtracting kSetBank.
  static constexpr int kSetBank = 50, kBanks = 4, kPrevBank = 54, kNextBank = 55;
  static constexpr int kChannels = 16;  // keys of each run: those after the bank's stacks stay free
  static constexpr int kPage = ControlRow::kPage;
  static constexpr ControlRow kControls[] = {
      {kMainVolumeKey, kMainVolumeKey, "Master Volume", 1, 1},
      {kAltVolumeKey, kAltVolumeKey, "Alt Volume", 1, 1},
      {kMainMuteKey, kMainMuteKey, "Master Mute", 1, 1},
      {kAltMuteKey, kAltMuteKey, "Alt Mute", 1, 1},
      {kMainRecKey, kMainRecKey, "Master Rec Enable", 1, 1},
      {kAltRecKey, kAltRecKey, "Alt Rec Enable", 1, 1},
      {kSetBank, kSetBank + kBanks - 1, "Set Bank %d", kBanks, kBanks},
      {kPrevBank, kPrevBank, "Prev Bank", 0, 1},
      {kNextBank, kNextBank, "Next Bank", 0, 1},
      {kVolumeKey, kVolumeKey + kChannels - 1, "Volume %d\n", kPage, kPage},
      {kPanKey, kPanKey + kChannels - 1, "Pan %d\n", kPage, kPage},
      {kMuteKey, kMuteKey + kChannels - 1, "Mute %d\n", kPage, kPage},
      {kSoloKey, kSoloKey + kChannels - 1, "Solo %d\n", kPage, kPage},
      {kAux1Key, kAux1Key + kChannels - 1, "Aux #1, Ch: %d\n", kPage, kPage},
      {kAux2Key, kAux2Key + kChannels - 1, "Aux #2, Ch: %d\n", kPage, kPage},
      {kAudioRecKey, kAudioRecKey + kChannels - 1, "Audio Rec %d\n", kPage, kPage},
      {kMidiRecKey, kMidiRecKey + kChannels - 1, "Midi Rec %d\n"},
      {kExitLoopKey, kExitLoopKey + kChannels - 1, "Exit Loop %d\n", kPage, kPage},
      {kSpareKey, kSpareKey + kChannels - 1, "????", 0, kPage},
      {kPrevPresetKey, kPrevPresetKey + kChannels - 1, "Prev Preset %d\n", kPage, kPage},
      {kNextPresetKey, kNextPresetKey + kChannels - 1, "Next Preset %d\n", kPage, kPage},
  };

  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
  RemoteManager* createRemoteManager(bool multipleManagers) override;
};

}  // namespace quarlo_model
