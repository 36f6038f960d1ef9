#include "views/typed_note.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

namespace {

constexpr int kSemitones[] = {0, 2, 4, 5, 7, 9, 11};
constexpr int kLetterOf[] = {0, 1, 1, 2, 2, 3, 4, 4, 5, 5, 6, 6};  // a black key counts as the letter above

}  // namespace

TypedNote::TypedNote(int noteNum) {
  const int note = std::clamp(noteNum, 0, 127);
  scalarNote_ = kLetterOf[note % 12];
  octave_ = note / 12 - 2;
}

int TypedNote::noteNum() const { return 24 + 12 * octave_ + kSemitones[scalarNote_] - flat_; }

bool TypedNote::type(char32_t key) {
  constexpr std::u32string_view kLetters = U"CDEFGAB";
  const char32_t upper = key >= 'a' && key <= 'g' ? key - 'a' + 'A' : key;
  if (key == 'b' && letterCount_ % 2 == 1) {  // after a letter
    flat_ = true;
    ++letterCount_;
  } else if (const size_t letter = kLetters.find(upper); letter != kLetters.npos) {
    scalarNote_ = int(letter);
    flat_ = false;
    ++letterCount_;
  } else if (key >= '0' && key <= '9') {
    const int digit = int(key - '0');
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
