#include "platform/midi.h"

namespace platform {

std::unique_ptr<MidiSystem> MidiSystem::open(const std::string&) { return std::make_unique<LocalMidi>(); }

}  // namespace platform
