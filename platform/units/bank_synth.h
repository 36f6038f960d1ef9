#pragma once
#include <array>

#include "platform/midi_bytes.h"
#include "platform/units/bank_instruments.h"
#include "platform/units/unit.h"

namespace platform {

// Sixteen parts that play the instruments of a SoundFont or DLS file. Its state is the file's path; it has no
// parameters of the kind that a host lists. This is all that its module knows of it: what sounds is FluidBankSynth.
class BankSynth : public Unit {
 public:
  static constexpr UnitId kId{kInstrumentUnit, 0x646c7320, 0x6170706c};  // 'dls ', 'appl'
  static constexpr const char* kBuiltInBank = "/usr/share/sounds/sf2/default-GM.sf2";
  static constexpr unsigned kParts = midi::kChannels;
  static constexpr int kBestQuality = 4;

  // A state as its file holds it. With a bank that can't be read, it is refused, or the synth keeps what it has.
  enum IfUnreadable { kRefuse, kKeepBank };
  static std::string stateWithBank(const std::string& path, IfUnreadable);

  // Any thread, but not while it is given a state.
  const std::string& bankPath() const { return bankPath_; }         // "": the built-in one
  virtual std::span<const BankInstrument> instruments() const = 0;  // by number

  // The render thread. They count from the beginning of the next block.
  struct Sound {
    float decibels = 0, cents = 0;
    int quality = kBestQuality;  // from 0
  };
  void setSound(const Sound& sound) { wanted_ = sound; }
  void setInstrument(unsigned part, uint32_t number) { wantedInstruments_[part] = number; }

 protected:
  explicit BankSynth(const UnitTerms& terms) : Unit({.id = kId, .terms = terms, .outputs = {2}}) {}
  virtual bool loadBank(const std::string& path) = 0;  // false: it keeps the one that it has

  Sound wanted_;
  std::array<std::optional<uint32_t>, kParts> wantedInstruments_;

 private:
  bool saveState(PropertyList&) override;
  bool loadState(const PropertyList&) override;

  std::string bankPath_;
};

}  // namespace platform
