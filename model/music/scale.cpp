/*
 * Moves pitches into a scale and translates between semitones and scale degrees, all by table
 * lookup. Each table has one row per scale type, so a type is checked before it picks a row,
 * except where the row is fixed. Pitches and intervals are first cut to whole semitones and folded
 * into one octave; the remainder then selects the column. A negative remainder has no column and
 * is answered before a table is read.
 */
#include "model/music/scale.h"

#include <cstdint>

#include "model/music/units.h"

namespace music {
namespace {

// Where a note at a distance of 0 to 11 semitones above the root goes.
constexpr int8_t kQuantized[kNumScaleTypes][12] = {{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11},    //
                                                   {0, 2, 2, 4, 4, 5, 7, 7, 9, 9, 11, 11},    // Major
                                                   {0, 2, 2, 3, 3, 5, 7, 7, 8, 8, 10, 10},    // Minor
                                                   {0, 2, 2, 3, 3, 5, 7, 7, 9, 9, 10, 10},    // Dorian
                                                   {0, 1, 1, 3, 3, 5, 7, 7, 8, 8, 10, 10},    // Phrygian
                                                   {0, 2, 2, 4, 4, 6, 6, 7, 9, 9, 11, 11},    // Lydian
                                                   {0, 2, 2, 4, 4, 5, 7, 7, 9, 9, 10, 10},    // Mixolydian
                                                   {0, 1, 1, 3, 3, 5, 6, 6, 8, 8, 10, 10},    // Locrian
                                                   {0, 2, 2, 3, 3, 5, 7, 7, 8, 8, 11, 11},    // Harm. Minor
                                                   {0, 2, 2, 3, 3, 5, 7, 7, 9, 9, 11, 11},    // Mel. Minor
                                                   {0, 2, 2, 4, 4, 6, 6, 8, 8, 10, 10, 10},   // Whole Tone
                                                   {0, 1, 3, 3, 4, 6, 6, 7, 9, 9, 10, 10},    // Octatonic1,2
                                                   {0, 2, 2, 3, 5, 5, 6, 8, 8, 9, 11, 11},    // Octatonic2,1
                                                   {0, 2, 2, 4, 4, 4, 7, 7, 9, 9, 9, 12},     // Pentatonic
                                                   {0, 0, 3, 3, 3, 5, 5, 7, 7, 10, 10, 10}};  // Pent. Minor

// Per semitone above the root the degree, and '+' or '-' for its accidental.
constexpr const char* kDegrees[kNumScaleTypes] = {"1 2+2 3+3 4 5+5 6+6 7+7 ",   //
                                                  "1 2+2 3+3 4 5+5 6+6 7+7 ",   // Major
                                                  "1 2+2 3 3-4 5+5 6 6-7 7-",   // Minor
                                                  "1 2+2 3 3-4 5+5 6+6 7 7-",   // Dorian
                                                  "1 2 2-3 3-4 5+5 6 6-7 7-",   // Phrygian
                                                  "1 2+2 3+3 4+4 5 6+6 7+7 ",   // Lydian
                                                  "1 2+2 3+3 4 5+5 6+6 7 7-",   // Mixolydian
                                                  "1 2 2-3 3-4 5 5-6 6-7 7-",   // Locrian
                                                  "1 2+2 3 3-4 5+5 6 6-7+7 ",   // Harm. Minor
                                                  "1 2+2 3 3-4 5+5 6+6 7+7 ",   // Mel. Minor
                                                  "1 2+2 3+3 4+4 5+5 6+6 6-",   // Whole Tone
                                                  "1 2 3+3 4 5+5 6 7+7 8 8-",   // Octatonic1,2
                                                  "1 2+2 3 4+4 5 6+6 7 8+8 ",   // Octatonic2,1
                                                  "1 2+2 3+3 3-4+4 5+5 5-6+",   // Pentatonic
                                                  "1 1-2+2 3+3 3-4 4-5+5 5-"};  // Pent. Minor

// Degrees 2 to 7; the short scales go on into the next octave.
constexpr int8_t kSemitones[kNumScaleTypes][6] = {
    {2, 4, 5, 7, 9, 11},  {2, 4, 5, 7, 9, 11}, {2, 3, 5, 7, 8, 10}, {2, 3, 5, 7, 9, 10},  {1, 3, 5, 7, 8, 10},
    {2, 4, 6, 7, 9, 11},  {2, 4, 5, 7, 9, 10}, {1, 3, 5, 6, 8, 10}, {2, 3, 5, 7, 8, 11},  {2, 3, 5, 7, 9, 11},
    {2, 4, 6, 8, 10, 12}, {1, 3, 4, 6, 7, 9},  {2, 3, 5, 6, 8, 9},  {2, 4, 7, 9, 12, 14}, {3, 5, 7, 10, 12, 15}};

// Guards the rows of all three tables: 0 to 14 are valid.
bool isScaleType(int type) { return type >= 0 && type < kNumScaleTypes; }

// Negative for intervals more than five octaves down.
int semitoneInOctave(float interval) { return (toWhole(interval) + 60) % 12; }

// Every semitone takes two characters, the degree and its accidental or a space, hence the factor
// 2. In major, semitone 1 reads "2+", which gives degree 2 with accidental +1. The caller must
// have checked both numbers, as nothing here does.
int degreeAt(int semitone, int scaleType, int* accidental) {
  const char* cell = kDegrees[scaleType] + 2 * semitone;
  *accidental = cell[1] == '+' ? 1 : cell[1] == '-' ? -1 : 0;
  return cell[0] - '0';
}

}  // namespace

float quantizePitch(float pitch, int scaleType, int root) {
  // Chromatic pitches leave before the truncation, so they keep their fraction.
  if (scaleType == 0) return pitch;
  const int note = toWhole(pitch);
  const int distance = (note - root) % 12;
  // The remainder takes the sign of note - root, so it can be negative below the root. Such notes,
  // and those of unknown scale types, lose their fraction but are not moved.
  if (distance < 0 || !isScaleType(scaleType)) return static_cast<float>(note);
  return static_cast<float>(note - distance + kQuantized[scaleType][distance]);
}

int scaleDegreeForInterval(float interval, int* accidental, int scaleType) {
  *accidental = 0;
  // The 60 added there keeps intervals down to -60 out of the negative remainders: -1 becomes 59,
  // and 59 % 12 is 11. The sum cannot overflow, since toWhole stays within 2 to the 30th. NaN
  // comes out as the lower bound, whose remainder is -4, and so has no degree.
  const int semitone = semitoneInOctave(interval);
  // The root is degree 1 in any scale, so this comes before the type is checked.
  if (semitone == 0) return 1;
  if (semitone < 0 || !isScaleType(scaleType)) return 0;
  return degreeAt(semitone, scaleType, accidental);
}

// The scale type is ignored and row 1, major, is read instead, so no type check is needed. A
// negative remainder answers 8 here, not 0.
int gridScaleDegreeForInterval(float interval, int* accidental, int) {
  *accidental = 0;
  const int semitone = semitoneInOctave(interval);
  return semitone < 0 ? 8 : degreeAt(semitone, 1, accidental);
}

int semitoneForScaleDegree(int degree, int scaleType) {
  // The octave is 12 semitones for any type, even an unknown one.
  if (degree == 8) return 12;
  // Degree 1 also ends here, and 0 is its proper distance. The table starts at degree 2, hence the
  // - 2 below: degree 5 in minor reads index 3, which is 7.
  if (degree < 2 || degree > 7 || !isScaleType(scaleType)) return 0;
  return kSemitones[scaleType][degree - 2];
}

}  // namespace music
