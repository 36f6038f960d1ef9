#pragma once
#include <array>
#include <bit>
#include <cstdint>

namespace music {

// Any of the 128 notes. Sequencers keep one as four words: note n is bit n % 32 of word n / 32.
struct NoteSet {
  static constexpr int kWords = 4, kWordSize = 32, kSize = kWords * kWordSize;

  std::array<uint32_t, kWords> words{};

  bool operator==(const NoteSet&) const = default;
  bool empty() const { return *this == NoteSet{}; }
  static bool holds(int note) { return note >= 0 && note < kSize; }  // what it can't hold, it ignores

  bool has(int note) const { return holds(note) && (words[note / kWordSize] & bit(note)); }
  void set(int note, bool on = true) {
    if (has(note) != on) flip(note);
  }
  void flip(int note) {
    if (holds(note)) words[note / kWordSize] ^= bit(note);
  }

  NoteSet shifted(int semitones) const {
    NoteSet moved;
    forEach([&](int note) { moved.set(note + semitones); });
    return moved;
  }

  // The lowest note of the first word that has any, searching from the bottom or from the top; -1 for none.
  int lowest(bool ofTopWord = false) const {
    for (int i = 0; i < kWords; ++i)
      if (const int word = ofTopWord ? kWords - 1 - i : i; words[word])
        return word * kWordSize + std::countr_zero(words[word]);
    return -1;
  }

  template <class Visit>
  void forEach(Visit&& visit) const {  // rising
    for (int word = 0; word < kWords; ++word)
      for (uint32_t rest = words[word]; rest; rest &= rest - 1) visit(word * kWordSize + std::countr_zero(rest));
  }

 private:
  static uint32_t bit(int note) { return 1u << (note % kWordSize); }
};

// A word of a set, changed by chance: a third come out empty, the others with up to three bits flipped, half of them
// from nothing. `random()` answers 0 up to but not including 1.
template <class Random>
uint32_t randomizedWord(uint32_t word, Random&& random) {
  if (random() > 0.5f) word = 0;
  const float density = random();
  if (density <= 0.33f) return 0;
  for (const float threshold : {0.33f, 0.55f, 0.78f})
    if (density > threshold) word ^= 1u << (int(random() * NoteSet::kWordSize) % NoteSet::kWordSize);
  return word;
}

}  // namespace music
