#pragma once
#include <array>

#include "platform/units/bank_instruments.h"
#include "platform/units/unit.h"

namespace platform {

// Sixteen parts that play the instruments of a SoundFont or DLS file, through FluidSynth. Its state is the file's path;
// it has no parameters of the kind that a host lists.
class BankSynth final : public Unit {
 public:
  static constexpr UnitId kId{kInstrumentUnit, 0x646c7320, 0x6170706c};  // 'dls ', 'appl'
  static constexpr const char* kBuiltInBank = "/usr/share/sounds/sf2/default-GM.sf2";
  static constexpr unsigned kParts = 16;
  static constexpr int kBestQuality = 4;

  static std::unique_ptr<HostedUnits> newFormat();  // of which it is the one unit
  // A state as its file holds it. With a bank that can't be read, it is refused, or the synth keeps what it has.
  enum IfUnreadable { kRefuse, kKeepBank };
  static std::string stateWithBank(const std::string& path, IfUnreadable);

  explicit BankSynth(double rate);  // with the built-in bank; without that it is silent and lists nothing
  ~BankSynth() override;

  // Any thread, but not while it is given a state.
  const std::string& bankPath() const { return bankPath_; }  // "": the built-in one
  std::span<const BankInstrument> instruments() const;       // by number

  // The render thread. They count from the beginning of the next block.
  struct Sound {
    float decibels = 0, cents = 0;
    int quality = kBestQuality;  // from 0
  };
  void setSound(const Sound& sound) { wanted_ = sound; }
  void setInstrument(unsigned part, uint32_t number) { wantedInstruments_[part] = number; }

 private:
  class Engine;

  void run(const Block&) override;
  bool saveState(PropertyList&) override;
  bool loadState(const PropertyList&) override;

  std::unique_ptr<Engine> engine_;  // null: it has no bank
  std::string bankPath_;
  Sound wanted_;
  std::array<std::optional<uint32_t>, kParts> wantedInstruments_;
  std::optional<float> gain_;  // at the end of the last block
};

}  // namespace platform
