/*
 * Names notes and intervals by their place within the octave.
 */
#include "views/note_names.h"

// The second remainder lifts negative results: -1 becomes 11.
static int pitchClass(int semitones) { return (semitones % 12 + 12) % 12; }

std::string noteName(int noteNum) {
  constexpr const char* kNames[] = {"C", "Db", "D", "Eb", "E", "F", "Gb", "G", "Ab", "A", "Bb", "B"};
  // For 61 this gives "Db" and 61 / 12 - 2 = 3.
  return kNames[pitchClass(noteNum)] + std::to_string(noteNum / 12 - 2);
}

const char* intervalNumeral(int semitones) {
  constexpr const char* kNames[] = {"I", "ii", "II", "iii", "III", "IV", "v", "V", "vi", "VI", "vii", "VII"};
  return kNames[pitchClass(semitones)];
}

const char* intervalName(int semitones) {
  constexpr const char* kNames[] = {"U", "m2", "M2", "m3", "M3", "P4", "tt", "P5", "m6", "M6", "m7", "M7"};
  // Only 0 is "U"; other whole octaves, such as 12, -12 and 24, are "P8".
  return semitones != 0 && pitchClass(semitones) == 0 ? "P8" : kNames[pitchClass(semitones)];
}
