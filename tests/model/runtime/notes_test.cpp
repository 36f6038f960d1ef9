/*
 * Checks the helpers that name notes and intervals, build note numbers and round or limit values.
 * Note 60 is C3 here, and black keys are named as flats.
 */
#include "model/runtime/notes.h"

#include <gtest/gtest.h>

#include <cmath>

namespace quarlo_model {
namespace {

TEST(NoteNames, AreNamedByLetterFlatAndOctave) {
  const struct {
    int note;
    const char* name;
    int step;
  } cases[] = {{60, "C3", 0}, {61, "Db3", 1}, {0, "C-2", 0}, {71, "B3", 6}, {127, "G8", 4}};
  for (const auto& c : cases) {
    EXPECT_EQ(K2NoteNameFromNum(c.note), c.name);
    EXPECT_EQ(K2ScalarNoteFromNoteNum(c.note), c.step);
    // A black key is one semitone below its step, so 61 is step 1, flat. Octaves passed in start
    // 24 semitones higher than those of note / 12: for 60 the octave is 5 and the result 84.
    EXPECT_EQ(K2CalcNoteNumFromParts(c.step, K2NoteNumIsBlackKey(c.note), unsigned(c.note / 12)) - 24, c.note);
  }
  EXPECT_EQ(K2CalcNoteNumFromParts(0, true, 3), 59);
  EXPECT_EQ(K2NoteNameFromNumNoOctave(-1), "B");
}

TEST(NoteNames, IntervalsHaveNames) {
  const struct {
    int semitones;
    const char *roman, *quality;
  } cases[] = {{0, "I", "U"}, {7, "V", "P5"}, {12, "I", "P8"}, {13, "ii", "m2"}, {-1, "VII", "M7"}, {-12, "8va", "P8"}};
  for (const auto& c : cases) {
    EXPECT_EQ(K2IntervalINameFromNum(c.semitones), c.roman);
    EXPECT_EQ(K2IntervalMNameFromNum(c.semitones), c.quality);
  }
}

TEST(NoteNames, NumbersAreRoundedAndLimited) {
  // Halves go away from zero, and a float too large for an int stops at the limit.
  for (const auto& [x, rounded] : {std::pair{2.5f, 3}, {-2.5f, -3}, {-2.4f, -2}, {0.f, 0}, {1e20f, INT32_MAX}}) {
    EXPECT_EQ(K2RoundToInt(x), rounded);
  }
  EXPECT_EQ(K2LimitValue(5, 0, 1), 1);
  EXPECT_EQ(K2LimitValue(-1, 0, 1), 0);
  EXPECT_EQ(K2LimitValue(std::nanf(""), 0, 1), 0);
}

}  // namespace
}  // namespace quarlo_model
