#pragma once
#include "platform/units/bank_synth.h"

namespace platform {

// The bank synth, through FluidSynth.
class FluidBankSynth final : public BankSynth {
 public:
  static std::unique_ptr<HostedUnits> newFormat();  // of which it is the one unit

  explicit FluidBankSynth(const UnitTerms&);  // with the built-in bank; without that it is silent and lists nothing
  ~FluidBankSynth() override;

  std::span<const BankInstrument> instruments() const override;

 private:
  class Engine;

  bool loadBank(const std::string& path) override;
  void run(const Block&) override;

  std::unique_ptr<Engine> engine_;  // null: it has no bank
  std::optional<float> gain_;       // at the end of the last block
};

}  // namespace platform
