// What the network may bring: the first byte chooses between a MIDI message and an OSC address.
#include <cstdlib>

#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/osc_event.h"
#include "object_input.h"

using namespace quarlo_event;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static ObjectInput input;
  if (size < 2) return 0;
  input.run([&](MemoryManager* mm) {
    if (data[0] & 1) {
      OscEvent::newOscEvent(mm, String::newFromCString(mm, {reinterpret_cast<const char*>(data + 1), size - 1}), 1.f);
      return;
    }
    MidiEvent* event = MidiEvent::newBlankEvent(mm);
    if (!event->fillFromMidiData({data + 1, size - 1})) return;
    uint8_t bytes[16];
    const unsigned count = event->writeMidiToBuffer(bytes);
    for (unsigned i = 0; i < count; ++i) {
      if (bytes[i] != data[1 + i]) std::abort();  // every message comes back as it was
    }
  });
  return 0;
}
