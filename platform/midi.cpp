/*
 * Takes the first MIDI system that opens; LocalMidi needs no server, so the result is never null.
 */
#include "platform/midi.h"

#include "platform/midi_backends.h"

namespace platform {

std::unique_ptr<MidiSystem> MidiSystem::open(const std::string& clientName) {
  if (auto jack = openJackMidi(clientName)) return jack;
  if (auto alsa = openAlsaMidi(clientName)) return alsa;
  return std::make_unique<LocalMidi>();
}

}  // namespace platform
