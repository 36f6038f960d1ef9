#pragma once
#include "model/media/files/midi_file_bytes.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

// A standard MIDI file in memory as a flat list of MidiEvents with their beats.
class MidiFileReader : public Class<MidiFileReader, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("mifr"), "MidiFileReader", "MidiFileReader"};
  static constexpr size_t kMostEvents = 129;  // of one track

  // The caller owns the data and keeps it while reading.
  static MidiFileReader* newReader(MemoryManager* mm, const void* data, size_t size, size_t start = 0);

  void setMaxIndex(size_t index) { parser_.limit(index); }  // before the first read: the data ends there
  void readMidiHeader();
  void readMidiTrack();  // the next one
  void resetForNewTrack();

  unsigned getNumTracks() const { return parser_.numTracks; }
  ArrayList* getEvents() const { return events_; }
  unsigned getErrorStatus() const { return errorStatus_; }  // 1: something was damaged or not expected

 private:
  void addEvent(const MidiFileEvent&);

  MidiFileParser parser_{{}};
  bool readable_ = false;
  unsigned errorStatus_ = 0;
  Ref<ArrayList> events_;
};

}  // namespace quarlo_model
