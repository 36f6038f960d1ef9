#pragma once
#include <optional>
#include <vector>

#include "model/runtime/base/memory_manager.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

// Remembers which notes sound, so that each gets its note-off. With every note goes a number of the owner's, such as
// the note that was sent in its place.
class NoteTracker {
 public:
  static constexpr float kOffVelocity = 0.5f;  // of the note-offs that no player sent

  struct NoteInfo {
    float noteNum;
    unsigned channel;
    float altValue;
  };

  void track(const MidiEvent* event) {
    if (event->isNoteOnEquivalent()) {
      noteOn(event);
    } else if (event->isNoteOffEquivalent()) {
      noteOff(event);
    }
  }
  void noteOn(const MidiEvent* event, float altValue = 0) {
    notes_.push_back({event->getNoteNum(), event->getChannel(), altValue});
  }
  std::optional<NoteInfo> noteOff(const MidiEvent*);  // the oldest of the event's note and channel
  // Ends every note, in one slot of a buffer.
  void allNotesOff(MidiEvent** slots, unsigned slot);
  void clear() { notes_.clear(); }
  bool isEmpty() const { return notes_.empty(); }
  size_t size() const { return notes_.size(); }
  auto begin() const { return notes_.begin(); }
  auto end() const { return notes_.end(); }

  bool needAllNotesOff = false;  // for its owner, who ends the notes in the next pass that has frames

  // Notes closer than a hundredth of a semitone are one.
  static int keyValueForNoteEvent(float noteNum, unsigned channel) {
    return int(channel) * 10000 + clampToInt(noteNum * 100.f);
  }

 private:
  std::vector<NoteInfo, PoolAllocator<NoteInfo>> notes_;  // oldest first
};

}  // namespace quarlo_model
