#pragma once
#include <string>
#include <vector>

#include "platform/midi.h"

namespace platform {

struct RawMidiPort {
  std::string client, port;
  uint32_t address;
};

// Names and ids that stay the same when a device is plugged in again or a program started again.
std::vector<MidiPortDesc> describeMidiPorts(const std::vector<RawMidiPort>& ports);

}  // namespace platform
