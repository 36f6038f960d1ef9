/*
 * Parses the input as a MIDI file, track by track, and aborts on events that are no channel
 * messages with 7-bit data or that go back in time.
 */
#include <cstdlib>

#include "model/media/files/midi_file_bytes.h"

using quarlo_model::MidiFileParser;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  MidiFileParser parser({data, size});
  if (!parser.readHeader()) return 0;
  while (parser.openTrack()) {
    double last = 0;
    for (MidiFileParser::Found found; (found = parser.next()) != MidiFileParser::Found::end;) {
      if (found != MidiFileParser::Found::event) continue;
      const auto& e = parser.event;
      // The comparison is negated so that a beat that is NaN fails too.
      if (e.data1 > 127 || e.data2 > 127 || e.status < 0x80 || e.status >= 0xf0 || !(e.beat >= last)) std::abort();
      last = e.beat;
    }
  }
  return 0;
}
