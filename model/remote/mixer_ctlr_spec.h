#pragma once
#include "model/remote/mapped_ctlr_spec.h"

namespace quarlo_model {

// Faders, knobs and buttons for the mix: of the main outputs, and of the stacks, a bank of them at a time.
class MixerCtlrSpec : public MappedCtlrSpec<MixerCtlrSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("mxcs"), "MixerCtlrSpec", "MixerCtlrSpec"};
  static constexpr int kSetBank = 50, kBanks = 4, kPrevBank = 54, kNextBank = 55;
  static constexpr int kChannels = 16;  // keys of each run: those after the bank's stacks stay free
  static constexpr int kPage = ControlRow::kPage;
  static constexpr ControlRow kControls[] = {
      {1, 1, "Master Volume", 1, 1},
      {2, 2, "Alt Volume", 1, 1},
      {3, 3, "Master Mute", 1, 1},
      {4, 4, "Alt Mute", 1, 1},
      {5, 5, "Master Rec Enable", 1, 1},
      {6, 6, "Alt Rec Enable", 1, 1},
      {kSetBank, kSetBank + kBanks - 1, "Set Bank %d", kBanks, kBanks},
      {kPrevBank, kPrevBank, "Prev Bank", 0, 1},
      {kNextBank, kNextBank, "Next Bank", 0, 1},
      {100, 115, "Volume %d\n", kPage, kPage},
      {116, 131, "Pan %d\n", kPage, kPage},
      {132, 147, "Mute %d\n", kPage, kPage},
      {148, 163, "Solo %d\n", kPage, kPage},
      {164, 179, "Aux #1, Ch: %d\n", kPage, kPage},
      {180, 195, "Aux #2, Ch: %d\n", kPage, kPage},
      {196, 211, "Audio Rec %d\n", kPage, kPage},
      {212, 227, "Midi Rec %d\n"},
      {228, 243, "Exit Loop %d\n", kPage, kPage},
      {260, 275, "????", 0, kPage},
      {292, 307, "Prev Preset %d\n", kPage, kPage},
      {308, 323, "Next Preset %d\n", kPage, kPage},
  };

  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
  RemoteManager* createRemoteManager(bool multipleManagers) override;
};

}  // namespace quarlo_model
