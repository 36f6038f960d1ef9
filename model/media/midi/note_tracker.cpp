/*
 * Keeps the notes, pedals and bent wheels that a stream of events has left open, so that endAll
 * can close them later. Notes are matched by a key of channel and note number, while pedals and
 * wheels take one bit for each channel. What enters the note list goes through hold, which keeps
 * the limits on its size.
 */
#include "model/media/midi/note_tracker.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {
bool isPedal(const MidiEvent* event) {
  return event->getEventType() == kControlChange && event->getCcNum() == midi::kSustainPedal;
}
}  // namespace

void NoteTracker::track(const MidiEvent* event) {
  if (event->isNoteOnEquivalent()) {
    noteOn(event);
  } else if (event->isNoteOffEquivalent()) {
    noteOff(event);
  } else if (isPedal(event)) {
    pedals_[event->getChannel()] = event->getCcValue() > 0;
  } else if (event->getEventType() == kPitchWheel) {
    bends_[event->getChannel()] = event->getBendAmount() != 0;
  }
}

void NoteTracker::hold(const NoteInfo& note) {
  // Strikes of one key are held separately, and each note-off takes away one; a fifth is dropped
  // while four are held.
  if (std::ranges::count_if(notes_, [&](const NoteInfo& other) { return other.key() == note.key(); }) >= kMostStrikes)
    return;
  if (notes_.size() >= kMostNotes) notes_.erase(notes_.begin());
  notes_.push_back(note);
}

std::optional<NoteTracker::NoteInfo> NoteTracker::noteOff(const MidiEvent* event) {
  // New notes go to the back, so the first match is the oldest. Channel 1 and note 60.5 give the
  // key 10000 + 6050 = 16050.
  const auto found = std::ranges::find(notes_, infoOf(event).key(), &NoteInfo::key);
  if (found == notes_.end()) return {};
  const NoteInfo note = *found;
  notes_.erase(found);
  return note;
}

void NoteTracker::doubt(const MidiEvent* event) {
  if (holds(event)) return;
  if (event->isNoteOnEquivalent() || event->isNoteOffEquivalent()) {
    // Even a note-off enters a note here, so that endAll will send an end for it.
    noteOn(event);
  } else if (isPedal(event)) {
    pedals_[event->getChannel()] = true;
  } else if (event->getEventType() == kPitchWheel) {
    bends_[event->getChannel()] = true;
  }
}

void NoteTracker::add(const NoteTracker& other) {
  for (const NoteInfo& note : other.notes_) hold(note);
  pedals_ |= other.pedals_;
  bends_ |= other.bends_;
}

bool NoteTracker::isEnd(const MidiEvent* event) {
  return event->isNoteOffEquivalent() || (isPedal(event) && event->getCcValue() == 0) ||
         (event->getEventType() == kPitchWheel && event->getBendAmount() == 0);
}

bool NoteTracker::holds(const MidiEvent* event) const {
  if (event->isNoteOnEquivalent() || event->isNoteOffEquivalent())
    return std::ranges::find(notes_, infoOf(event).key(), &NoteInfo::key) != notes_.end();
  if (isPedal(event)) return pedals_[event->getChannel()];
  return event->getEventType() == kPitchWheel && bends_[event->getChannel()];
}

}  // namespace quarlo_model
