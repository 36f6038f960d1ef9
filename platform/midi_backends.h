#pragma once
#include "platform/midi.h"

namespace platform {

// Null: there is no such server on this computer.
std::unique_ptr<MidiSystem> openJackMidi(const std::string& clientName);
std::unique_ptr<MidiSystem> openAlsaMidi(const std::string& clientName);

}  // namespace platform
