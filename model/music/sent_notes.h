#pragma once
#include <array>
#include <bitset>
#include <cstdint>
#include <span>

namespace music {

// The notes that have gone out one way and have not ended.
class SentNotes {
 public:
  void track(std::span<const uint8_t> message) {
    const unsigned kind = message.size() == 3 ? message[0] & 0xf0 : 0;
    if (kind == kOn || kind == kOff)
      sounding_[(message[0] & 0x0f) * kKeys + (message[1] & 0x7f)] = kind == kOn && message[2] > 0;
  }

  template <class Send>
  void endAll(Send send) {
    for (unsigned i = 0; sounding_.any(); ++i) {
      if (!sounding_[i]) continue;
      sounding_[i] = false;
      send(std::array{uint8_t(kOff | i / kKeys), uint8_t(i % kKeys), kReleaseVelocity});
    }
  }

 private:
  static constexpr unsigned kOff = 0x80, kOn = 0x90, kKeys = 128, kChannels = 16;
  static constexpr uint8_t kReleaseVelocity = 64;
  std::bitset<kChannels * kKeys> sounding_;
};

}  // namespace music
