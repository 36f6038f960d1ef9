#pragma once
#include "platform/live_list.h"
#include "platform/midi.h"

namespace platform {

// Hands what a system's receiving thread reads to the inputs that are connected to its source.
class MidiFan : public std::enable_shared_from_this<MidiFan> {
 public:
  std::unique_ptr<MidiInput> openInput(MidiInput::Receive receive, void* context);
  void deliver(uint32_t address, uint64_t hostNs, std::span<const uint8_t> message) noexcept;  // one thread at a time

 private:
  class Input;
  LiveList<Input> inputs_;
};

}  // namespace platform
