#pragma once
#include <algorithm>
#include <bitset>
#include <optional>
#include <vector>

#include "model/runtime/base/memory_manager.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

// Remembers what one way for MIDI leaves behind: the notes that sound, the sustain pedals that are down and the pitch
// wheels that are bent. All of it can be ended.
class NoteTracker {
 public:
  static constexpr float kOffVelocity = 0.5f;  // of the note-offs that no player sent

  struct NoteInfo {
    float noteNum;
    unsigned channel;
    float altValue;
    // Notes closer than a hundredth of a semitone are one.
    int key() const { return int(channel) * 10000 + clampToInt(noteNum * 100.f); }
  };

  void track(const MidiEvent*);
  void noteOn(const MidiEvent* event, float altValue = 0) { hold(infoOf(event, altValue)); }  // with the owner's number
  std::optional<NoteInfo> noteOff(const MidiEvent*);  // the oldest of the event's note and channel
  void doubt(const MidiEvent*);                       // its end may not have been heard, nor its beginning
  void add(const NoteTracker&);
  bool holds(const MidiEvent*) const;   // what the event begins or ends
  static bool isEnd(const MidiEvent*);  // of a note, or a pedal or wheel that is at rest
  bool wouldEnd(const MidiEvent* event) const { return isEnd(event) && holds(event); }
  bool isEmpty() const { return notes_.empty() && pedals_.none() && bends_.none(); }
  void clear() { *this = {}; }

  // `send` is given a new event for each end, and what has ended is forgotten.
  template <class Send>
  void endAll(Send send) {
    for (unsigned channel = 0; !isEmpty() && channel < midi::kChannels; ++channel) {
      endNotes(channel, send);
      if (pedals_[channel]) send(MidiEvent::newCcEvent(currentMemory, channel, midi::kSustainPedal, 0));
      if (bends_[channel]) send(MidiEvent::newPitchWheelEvent(currentMemory, channel, 0));
      pedals_[channel] = bends_[channel] = false;
    }
  }
  template <class Send>
  void endNotes(unsigned channel, Send send) {
    std::erase_if(notes_, [&](const NoteInfo& note) {
      if (note.channel == channel) send(MidiEvent::newNoteOffEvent(currentMemory, channel, note.noteNum, kOffVelocity));
      return note.channel == channel;
    });
  }

  size_t size() const { return notes_.size(); }
  auto begin() const { return notes_.begin(); }
  auto end() const { return notes_.end(); }

 private:
  // A pad may never end its notes. A note that was struck more often gets no more ends than this.
  static constexpr long kMostStrikes = 4;
  static constexpr size_t kMostNotes = 1024;
  static NoteInfo infoOf(const MidiEvent* event, float altValue = 0) {
    return {event->getNoteNum(), event->getChannel(), altValue};
  }
  void hold(const NoteInfo&);

  std::vector<NoteInfo, PoolAllocator<NoteInfo>> notes_;  // oldest first
  std::bitset<midi::kChannels> pedals_, bends_;
};

}  // namespace quarlo_model
