#pragma once
#include <algorithm>
#include <vector>

#include "model/runtime/base/memory_manager.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

// The notes that are held now, one for each whole note number whatever its channel: in the order of playing, or by
// pitch.
class ChordTracker {
 public:
  struct Note {
    float noteNum, velocity;
    unsigned channel;
    int step = -1;  // where a sequencer has recorded it
    int pitch() const { return clampToInt(noteNum); }
  };

  void noteOn(const MidiEvent* event) {  // without a velocity it ends the note
    if (!(event->getVelocity() != 0)) return noteOff(event);
    const Note note{event->getNoteNum(), event->getVelocity(), event->getChannel()};
    if (notes_.size() >= maxSize_ || find(note.pitch()) != notes_.end()) return;
    const auto higher = [&](const Note& other) { return other.pitch() > note.pitch(); };
    notes_.insert(sorted_ ? std::find_if(notes_.begin(), notes_.end(), higher) : notes_.end(), note);
    changed_ = true;
  }
  void noteOff(const MidiEvent* event) {
    const auto held = find(clampToInt(event->getNoteNum()));
    if (held == notes_.end()) return;
    notes_.erase(held);
    changed_ = true;
  }
  void clear() { notes_.clear(); }

  const auto& getNoteList() const { return notes_; }
  void setStep(size_t index, int step) { notes_[index].step = step; }
  unsigned numNotes() const { return unsigned(notes_.size()); }
  float lastNoteNum() const { return notes_.empty() ? 0 : notes_.back().noteNum; }  // the newest, or the highest
  void setSortMode(bool byPitch) { sorted_ = byPitch; }                             // for notes to come
  void setMaxSize(unsigned size) { maxSize_ = size; }
  unsigned getMaxSize() const { return maxSize_; }
  bool getChanged() const { return changed_; }  // until the owner clears it
  void setChanged(bool changed) { changed_ = changed; }

 private:
  using List = std::vector<Note, PoolAllocator<Note>>;
  List::iterator find(int pitch) {
    return std::find_if(notes_.begin(), notes_.end(), [=](const Note& note) { return note.pitch() == pitch; });
  }

  List notes_;
  unsigned maxSize_ = 12;
  bool sorted_ = false, changed_ = false;
};

}  // namespace quarlo_model
