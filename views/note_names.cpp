#include "views/note_names.h"

std::string noteName(int noteNum) {
  constexpr const char* kNames[] = {"C", "Db", "D", "Eb", "E", "F", "Gb", "G", "Ab", "A", "Bb", "B"};
  const int pitchClass = (noteNum % 12 + 12) % 12;
  return kNames[pitchClass] + std::to_string(noteNum / 12 - 2);
}
