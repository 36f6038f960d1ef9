/*
 * Converts between note numbers, steps, octaves and names. Most of it works on the place in the
 * octave, the number modulo 12, which serves as index into small tables.
 */
#include "model/runtime/notes.h"

#include <cmath>

#include "model/runtime/primitive/param_value.h"

namespace quarlo_model {
namespace {

// A black key has the step of the letter it flattens: Db, at index 1, gives 1 like D.
constexpr int kScalarNotes[] = {0, 1, 1, 2, 2, 3, 4, 4, 5, 5, 6, 6};
constexpr const char* kNoteNames[] = {"C", "Db", "D", "Eb", "E", "F", "Gb", "G", "Ab", "A", "Bb", "B"};

int placeInOctave(int n) { return (n % 12 + 12) % 12; }

}  // namespace

int K2RoundToInt(float x) { return quarlo_primitive::clampToInt(std::round(double(x))); }
float K2RoundToFloat(float x) { return std::round(x); }
float K2LimitValue(float x, float low, float high) { return x > high ? high : x > low ? x : low; }

// A negative note is turned away first, as its remainder would be a negative index. In a natural's
// name the second character is the terminating zero.
bool K2NoteNumIsBlackKey(int note) { return note >= 0 && kNoteNames[note % 12][1] == 'b'; }
int K2ScalarNoteFromNoteNum(int note) { return note < 0 ? 0 : kScalarNotes[note % 12]; }

int K2CalcNoteNumFromParts(int step, bool flat, unsigned octave) {
  constexpr int kSemitones[] = {0, 2, 4, 5, 7, 9, 11};
  // Steps outside 0 to 5 count as 6, a B. Db3 is step 1, flat, octave 3: 2 + 36 + 24 - 1 = 61.
  return kSemitones[step >= 0 && step < 6 ? step : 6] + 12 * int(octave) + 24 - flat;
}

std::string K2NoteNameFromNum(int note) { return K2NoteNameFromNumNoOctave(note) + std::to_string(note / 12 - 2); }
std::string K2NoteNameFromNumNoOctave(int note) { return kNoteNames[placeInOctave(note)]; }

std::string K2IntervalINameFromNum(int semitones) {
  constexpr const char* kNames[] = {"I",  "ii", "II", "iii", "III", "IV", "v",
                                    "V",  "vi", "VI", "vii", "VII", "8va"};
  return kNames[semitones < 0 ? semitones % 12 + 12 : semitones % 12];
}

std::string K2IntervalMNameFromNum(int semitones) {
  constexpr const char* kNames[] = {"U", "m2", "M2", "m3", "M3", "P4", "tt", "P5", "m6", "M6", "m7", "M7", "P8"};
  const int place = placeInOctave(semitones);
  // Only 0 itself is a unison; 12, 24 and -12 give P8.
  return kNames[place == 0 && semitones != 0 ? 12 : place];
}

}  // namespace quarlo_model
