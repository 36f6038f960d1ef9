/*
 * Loads a small MIDI file into memory and lets a `MidiFileReader` make the event list from it. The
 * second track is tried when the first gives no events, as in files whose first track holds just
 * tempo and metre.
 */
#include "model/media/files/kalei_file_utils.h"
#include "model/media/files/midi_file_reader.h"
#include "platform/files.h"

namespace quarlo_model {

constexpr uint64_t kLargestMidiFile = 5242880;

ArrayList* KaleiFileUtils::readMidiFileAsEventList(MemoryManager* mm, const std::string& path, int& errorCode) {
  errorCode = 0;
  const platform::FileFacts facts = platform::factsOf(path);
  if (facts.size == 0 || facts.size > kLargestMidiFile) {
    quarlo_base::print("ERR, MIDI File empty, or too large!\n");
    errorCode = 1;
    return nullptr;
  }
  const std::optional<std::string> file = platform::readFile(path, kLargestMidiFile);
  if (!file) {
    quarlo_base::print("ERR, can't open file\n");
    errorCode = 2;
    return nullptr;
  }
  // The reader gets a pointer into `file`, so all reading has to be done before this function
  // returns.
  MidiFileReader* reader = MidiFileReader::newReader(mm, file->data(), file->size());
  reader->readMidiHeader();
  reader->readMidiTrack();
  if (reader->getEvents()->isEmpty() && reader->getNumTracks() > 1) {
    quarlo_base::print(".. Read 2nd track!\n");
    reader->resetForNewTrack();
    reader->readMidiTrack();
  }
  return reader->getEvents();
}

}  // namespace quarlo_model
