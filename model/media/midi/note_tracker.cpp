#include "model/media/midi/note_tracker.h"

#include <algorithm>

#include "model/media/media_buffer.h"

namespace quarlo_model {

std::optional<NoteTracker::NoteInfo> NoteTracker::noteOff(const MidiEvent* event) {
  const int key = keyValueForNoteEvent(event->getNoteNum(), event->getChannel());
  const auto found = std::find_if(notes_.begin(), notes_.end(), [&](const NoteInfo& note) {
    return keyValueForNoteEvent(note.noteNum, note.channel) == key;
  });
  if (found == notes_.end()) return {};
  const NoteInfo note = *found;
  notes_.erase(found);
  return note;
}

void NoteTracker::allNotesOff(MidiEvent** slots, unsigned slot) {
  for (const NoteInfo& note : notes_)
    addMidiEvent(slots[slot], MidiEvent::newNoteOffEvent(currentMemory, note.channel, note.noteNum, kOffVelocity));
  notes_.clear();
}

}  // namespace quarlo_model
