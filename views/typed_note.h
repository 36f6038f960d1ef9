#pragma once

// A note's name as it is being typed: a letter, "b" for flat, "-" and the octave, in any order. What isn't typed stays
// as in the note before.
class TypedNote {
 public:
  explicit TypedNote(int noteNum);

  bool type(char32_t key);  // false: the key says nothing about notes
  int noteNum() const;

 private:
  int scalarNote_;  // 0 to 6 for C, D, E, F, G, A, B
  int octave_;
  int letterCount_ = 0;
  bool flat_ = false;
};
