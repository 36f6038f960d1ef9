#pragma once
#include <array>

#include "model/rack/module/module_type.h"

namespace quarlo_module {

// Sends bank and program: with a preset, with a rewind, or when it is told to.
class ProgChange final : public ModuleType<ProgChange> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("pgch"), "ProgChange", "ProgChange"}, "Program Change", "Qz05_ProgChange"};
  enum Param : unsigned {
    kChannel = 35,  // from 1, as the next three
    kBankMsb = 92,
    kBankLsb = 93,
    kProgram = 94,
    kSendOnReset = 95,
    kSendOnPreset = 96,
    kSendNow = 494,
    kWithBank = 97,
    kMidiOut = 188,
  };
  enum Command : unsigned { kSendProgram = 1701 };
  static constexpr auto kParams =
      extend(kNoParams,
             {intParam(kChannel, "MIDI Channel", 0, 1, 16, 1), intParam(kBankMsb, "MsbNum", kPfAssignable, 1, 128, 1),
              intParam(kBankLsb, "LsbNum", kPfAssignable, 1, 128, 1),
              intParam(kProgram, "ProgramNum", kPfAssignable | kPfNotify, 1, 128, 1),
              intParam(kSendOnReset, "SendOnReset", 0, 0, 1, 1), intParam(kSendOnPreset, "SendOnPreset", 0, 0, 1, 1),
              intParam(kSendNow, "SendNow", kPfAssignable | kPfNotify, 0, 1, 0),
              intParam(kWithBank, "SendMode", 0, 0, 1, 1), portParam(kMidiOut, "MIDI Dest Port", 0)});
  static constexpr PortDecl kPorts[] = {{"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};

  void autoConnect() override { autoConnectPort(kMidiOut, kMidiPort, kPlainSignal, kInputPort); }
  void handleEvent(Event*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void render(RenderContext*) override;

 private:
  struct Change {  // plain numbers: presets are also set off the render thread
    unsigned channel, msb, lsb, program;
    bool withBank;
  };
  void sendProgramChange();

  std::array<Change, 8> pending_{};  // of more, the last one counts
  size_t numPending_ = 0;
  bool hasPlayed_ = false;  // until then, however often its preset was set counts as once
};

}  // namespace quarlo_module
