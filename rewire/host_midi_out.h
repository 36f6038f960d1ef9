#pragma once
#include <array>
#include <vector>

#include "platform/device_api.h"
#include "platform/midi.h"
#include "platform/midi_bytes.h"

namespace rewire {

// One of the host's MIDI buses, as a device that stacks play to. What it gets in a block goes to the host with it.
class HostMidiOut final : public platform::MidiOut {
 public:
  HostMidiOut() { events_.reserve(kMaxEvents); }

  bool post(uint64_t dueNs, std::span<const uint8_t> message) noexcept override {
    if (events_.size() == kMaxEvents || message.size() < 2 || message[0] >= midi::kSystem) return false;
    events_.push_back({dueNs, {message[0], message[1], message.size() > 2 ? message[2] : uint8_t{0}}});
    return true;
  }
  template <class Take>
  void takeAll(Take take) {  // take(dueNs, bytes)
    for (const Waiting& event : events_) take(event.dueNs, event.bytes);
    events_.clear();
  }

 private:
  static constexpr size_t kMaxEvents = 1024;
  struct Waiting {
    uint64_t dueNs;
    std::array<uint8_t, 3> bytes;
  };
  std::vector<Waiting> events_;
};

}  // namespace rewire
