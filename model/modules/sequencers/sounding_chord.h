#pragma once
#include <algorithm>
#include <span>

#include "model/modules/sequencers/note_set.h"

// From the notes that sound to those that are wanted, so that none is cut off, sent twice or left hanging. `sounding`
// is a vector of SoundingNote; `send(note, isOn)` hears the messages in their order.
namespace music {

struct SoundingNote {
  unsigned channel;
  float noteNum, velocity;

  bool operator==(const SoundingNote&) const = default;
  int key() const { return int(noteNum); }  // what goes over the wire
  bool sameKey(const SoundingNote& other) const { return channel == other.channel && key() == other.key(); }
};

inline bool isPlayable(float noteNum) { return noteNum >= 0 && noteNum < NoteSet::kSize; }

// The notes of one chord: only those that exist, and each key once.
class WantedChord {
 public:
  WantedChord(unsigned channel, float velocity) : channel_(channel), velocity_(velocity) {}

  void add(float noteNum) {
    const SoundingNote note{channel_, noteNum, velocity_};
    if (!isPlayable(noteNum) || keys_.has(note.key())) return;
    keys_.set(note.key());
    notes_[size_++] = note;
  }
  std::span<const SoundingNote> notes() const { return {notes_, size_}; }

 private:
  unsigned channel_;
  float velocity_;
  NoteSet keys_;
  SoundingNote notes_[NoteSet::kSize];
  size_t size_ = 0;
};

template <class List, class Send>
void endChord(List& sounding, Send&& send) {
  for (const SoundingNote& note : sounding) send(note, false);
  sounding.clear();
}

// One more note. If it sounds already it goes on; if its key sounds otherwise, that ends first.
template <class List, class Send>
void addToChord(List& sounding, const SoundingNote& note, Send&& send) {
  const auto old = std::ranges::find_if(sounding, [&](const SoundingNote& other) { return other.sameKey(note); });
  const bool goesOn = old != sounding.end() && *old == note;
  if (old != sounding.end()) {
    if (!goesOn) send(*old, false);
    sounding.erase(old);
  }
  if (!goesOn) send(note, true);
  sounding.push_back(note);
}

// In legato the new notes begin before the old ones end, and those that both chords have go on.
template <class List, class Send>
void changeChord(List& sounding, std::span<const SoundingNote> wanted, bool legato, Send&& send) {
  if (!legato) endChord(sounding, send);
  for (const SoundingNote& note : wanted) addToChord(sounding, note, send);
  const auto firstWanted = sounding.end() - std::ptrdiff_t(wanted.size());
  for (auto old = sounding.begin(); old != firstWanted; ++old) send(*old, false);
  sounding.erase(sounding.begin(), firstWanted);
}

}  // namespace music
