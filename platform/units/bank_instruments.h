#pragma once
#include <algorithm>
#include <cstdint>
#include <span>
#include <string>

#include "platform/midi_bytes.h"

// The instruments of a sound bank, and the numbers that projects know them by.
namespace platform {

constexpr uint32_t instrumentNumber(unsigned bankMsb, unsigned bankLsb, unsigned program) {
  return (bankMsb & midi::kDataBits) << 16 | (bankLsb & midi::kDataBits) << 8 | (program & midi::kDataBits);
}
inline constexpr unsigned kKitBankMsb = 120, kKitChannel = 9;  // as General MIDI has them

struct BankInstrument {
  uint32_t number;
  std::string name;
  int bank = 0;  // as its file counts
};

// What sounds when a channel, from 0, is asked for a number. The list is sorted by number. Null: it is empty.
inline const BankInstrument* instrumentPlayed(std::span<const BankInstrument> all, uint32_t number, unsigned channel) {
  const uint32_t melodic = instrumentNumber(0, 0, number), firstKit = instrumentNumber(kKitBankMsb, 0, 0);
  const uint32_t ofBankZero = channel == kKitChannel ? firstKit + melodic : melodic;
  number = instrumentNumber(number >> 16, number >> 8, number);
  for (const uint32_t wanted :
       {number == melodic ? ofBankZero : number, ofBankZero, channel == kKitChannel ? firstKit : melodic, melodic}) {
    const auto found = std::ranges::lower_bound(all, wanted, {}, &BankInstrument::number);
    if (found != all.end() && found->number == wanted) return &*found;
  }
  return all.empty() ? nullptr : &all.front();
}

}  // namespace platform
