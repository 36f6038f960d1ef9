/*
 * Turns keys into a note, one at a time: type() changes letter, flat or octave, and noteNum()
 * combines them.
 */
#include "views/typed_note.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "model/runtime/notes.h"
#include "platform/midi_bytes.h"

TypedNote::TypedNote(int noteNum) {
  const int note = std::clamp(noteNum, 0, midi::kHighestNote);
  scalarNote_ = quarlo_model::K2ScalarNoteFromNoteNum(note);
  // Note 60 gives 60 / 12 - 2 = 3.
  octave_ = note / 12 - 2;
}

int TypedNote::noteNum() const { return quarlo_model::K2CalcNoteNumFromParts(scalarNote_, flat_, octave_); }

bool TypedNote::type(char32_t key) {
  constexpr std::u32string_view kLetters = U"CDEFGAB";
  const char32_t upper = key >= 'a' && key <= 'g' ? key - 'a' + 'A' : key;
  // A second "b" in a row is a flat; a third is the letter again, since the count is then even.
  if (key == 'b' && letterCount_ % 2 == 1) {  // after a letter
    flat_ = true;
    ++letterCount_;
  } else if (const size_t letter = kLetters.find(upper); letter != kLetters.npos) {
    scalarNote_ = int(letter);
    flat_ = false;
    ++letterCount_;
  } else if (key >= '0' && key <= '9') {
    const int digit = int(key - '0');
    // After "-" has made 3 into -2, typing 1 gives -1.
    octave_ = octave_ < 0 && digit <= 2 ? -digit : digit;
  } else if (key == '-') {
    octave_ = octave_ < 0 ? -octave_ : std::max(-octave_, -2);
  } else if (key == '+') {
    octave_ = std::abs(octave_);
  } else {
    return false;
  }
  return true;
}
