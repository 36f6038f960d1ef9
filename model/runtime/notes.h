#pragma once
#include <string>

namespace quarlo_model {

// Rounding, and notes and intervals by name. Note 60 is C3; black keys are named as flats.

int K2RoundToInt(float x);  // halves away from zero
float K2RoundToFloat(float x);
float K2LimitValue(float x, float low, float high);  // not a number: low

bool K2NoteNumIsBlackKey(int note);
inline bool K2NoteNumIsFlat(int note) { return K2NoteNumIsBlackKey(note); }
int K2ScalarNoteFromNoteNum(int note);                             // the step of the note's letter: 0 for C to 6 for B
int K2CalcNoteNumFromParts(int step, bool flat, unsigned octave);  // octave 3 begins at note 60
std::string K2NoteNameFromNum(int note);                           // "Db3"
std::string K2NoteNameFromNumNoOctave(int note);
std::string K2IntervalINameFromNum(int semitones);  // I, ii, II, iii ...
std::string K2IntervalMNameFromNum(int semitones);  // U, m2, M2 ... P8

}  // namespace quarlo_model
