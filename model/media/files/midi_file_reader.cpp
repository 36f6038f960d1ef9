/*
 * Runs a `MidiFileParser` over bytes in memory and turns each channel message that it accepts into
 * a `MidiEvent` in `events_`. The header must be read first, since a track is left alone without a
 * valid time base. Unexpected events set the error status but don't stop the reading, so a list
 * can be useful and still be marked.
 */
#include "model/media/files/midi_file_reader.h"

#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

MidiFileReader* MidiFileReader::newReader(MemoryManager* mm, const void* data, size_t size, size_t start) {
  MidiFileReader* reader = make(mm);
  reader->parser_ = MidiFileParser({static_cast<const uint8_t*>(data), size}, start);
  reader->events_ = ArrayList::newArray(mm, 1024);
  return reader;
}

void MidiFileReader::readMidiHeader() {
  readable_ = parser_.readHeader();
  if (!readable_) errorStatus_ = 1;
}

// The parser keeps its place, so the next `readMidiTrack` opens the following track. The list is
// emptied in place, which whoever got it from `getEvents` sees too.
void MidiFileReader::resetForNewTrack() {
  errorStatus_ = 0;
  events_->clear();
}

void MidiFileReader::readMidiTrack() {
  using Found = MidiFileParser::Found;
  if (!readable_ || !parser_.openTrack()) return;
  // The limit applies to the list, so without a reset a second track gets only the room that the
  // first has left.
  while (events_->size() < kMostEvents) {
    const Found found = parser_.next();
    if (parser_.longestVariableInt > 9) {
      error("MidiFileReader, error reading variable int, counter: %d\n", int(parser_.longestVariableInt));
    }
    if (found == Found::end) break;
    if (found == Found::event) addEvent(parser_.event);
    if (found == Found::unexpectedMeta) {
      debug("MidiFileReader, unexpected meta event, type: %x len: %d\n", unsigned(parser_.kind), int(parser_.size));
      errorStatus_ = 1;
    }
    if (found == Found::unexpectedStatus) {
      debug("MidiFileReader, unexpected event type: 0x%x\n", unsigned(parser_.kind));
      errorStatus_ = 1;
    }
  }
  // Checked after the loop, because a track that is cut off ends with `Found::end`, like a good
  // one.
  if (parser_.damaged) errorStatus_ = 1;
}

void MidiFileReader::addEvent(const MidiFileEvent& e) {
  const uint8_t bytes[] = {e.status, e.data1, e.data2};
  MidiEvent* event = MidiEvent::newBlankEvent(mm());
  event->fillFromMidiData(bytes);
  event->setZone(-1);
  event->setBeatTime(e.beat);
  events_->add(event);
}

}  // namespace quarlo_model
