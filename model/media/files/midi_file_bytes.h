#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/midi_bytes.h"

namespace quarlo_model {

// The bytes of a standard MIDI file with one track, made while events arrive. Knows ticks and bytes, no file.
class MidiTrackBytes {
 public:
  static constexpr size_t kLengthOffset = 18;  // where the file keeps the track's length
  static constexpr uint32_t kEndSize = 4;

  explicit MidiTrackBytes(uint32_t ticksPerQuarter, double originBeat = 0);

  // What has been made since `clear`. Reserve it ahead where nothing may be allocated.
  std::vector<uint8_t> bytes;

  void addHeader();                                             // header chunk, track chunk with length 0, prologue
  void addMessage(double beat, std::span<const uint8_t> midi);  // channel messages, as a file separates them
  void addRaw(double beat, std::span<const uint8_t> stream);    // any other bytes of a MIDI stream
  void addNoteOffs(double beat);  // for every note that is still on, by channel, then note
  void addEnd();

  uint32_t length() const { return length_; }  // of the whole track so far

 private:
  void addDelta(double beat);
  void append(std::span<const uint8_t> part);

  double ticksPerQuarter_;
  int64_t lastTick_;
  uint32_t length_ = 0;
  std::array<uint8_t, midi::kChannels* midi::kNotes> notesOn_ =
      {};  // how often each note was started and not yet ended
};

// Appends a variable-length quantity: 7 bits a byte, most significant first. Returns its size.
size_t appendVariableInt(std::vector<uint8_t>& out, uint32_t value);

struct MidiFileEvent {
  double beat = 0;
  uint8_t status = 0, data1 = 0, data2 = 0;  // data2 is 0 for messages of one data byte
};

// Reads a standard MIDI file held in memory. Any bytes may be given: nothing is read beyond their end.
class MidiFileParser {
 public:
  enum class Found { event, nothing, unexpectedMeta, unexpectedStatus, end };

  explicit MidiFileParser(std::span<const uint8_t> file, size_t start = 0) : in_(file), end_(file.size()) {
    at_ = start < end_ ? start : end_;
  }

  bool readHeader();  // false: not a MIDI file, or one without a time base
  bool openTrack();   // the next track chunk, other chunks are passed over; false: there is none
  Found next();       // reads one event of the open track
  void limit(size_t size) { *this = MidiFileParser(in_.first(size < end_ ? size : end_), at_); }  // before any read

  uint32_t format = 0, numTracks = 0, division = 0;
  double quartersPerTick = 0;

  MidiFileEvent event;              // after Found::event
  uint8_t kind = 0;                 // the meta type or status byte that was not expected
  uint32_t size = 0;                // the length of that meta event
  uint32_t longestVariableInt = 0;  // bytes of the longest quantity in the last event; more than 4 is no good file
  bool damaged = false;             // something reached beyond the end of its track or of the data

 private:
  uint8_t byte();
  uint32_t number(int bytes);
  uint32_t variableInt();
  void skip(uint32_t count);

  std::span<const uint8_t> in_;
  size_t at_ = 0, end_ = 0, trackEnd_ = 0;
  uint64_t tick_ = 0;
  uint8_t running_ = 0;
  bool over_ = false;
};

}  // namespace quarlo_model
