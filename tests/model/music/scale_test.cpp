/*
 * Checks quantizing of pitches into scales and the naming of intervals by degree and accidental.
 * Tables of cases pin single results, and a sweep over the scale types then holds the three
 * lookups against each other, so a change to one table must agree with the others.
 */
#include "model/music/scale.h"

#include <gtest/gtest.h>

#include <cmath>

namespace music {
namespace {

// Type 0 leaves 61.7 alone, and a pitch below the root is not quantized: 3 with root 5 stays 3.
// Results may pass 127, as 127 in type 13 on root 8 becomes 128.
TEST(Scale, QuantizesIntoTheScaleAboveTheRoot) {
  struct {
    float pitch;
    int type, root;
    float expected;
  } cases[] = {{61.7f, 1, 0, 62}, {61.7f, 0, 0, 61.7f}, {61.7f, 15, 0, 61}, {3, 1, 5, 3},
               {59, 13, 0, 60},   {127, 13, 8, 128},    {-1, 1, 0, -1},     {61, -3, 0, 61}};
  for (const auto& c : cases) EXPECT_EQ(quantizePitch(c.pitch, c.type, c.root), c.expected) << c.pitch << " " << c.type;
  EXPECT_TRUE(std::isfinite(quantizePitch(INFINITY, 1, 0)));
}

// The accidental is the degree's semitone minus the interval: 11 in type 2 is degree 7 at semitone
// 10, hence -1.
TEST(Scale, NamesTheDegreeOfAnInterval) {
  struct {
    float interval;
    int type, degree, accidental;
  } cases[] = {{10, 2, 7, 0}, {11, 2, 7, -1},  {-61, 1, 0, 0}, {12, 1, 1, 0},
               {6, 5, 4, 0},  {-1, 11, 8, -1}, {3, 15, 0, 0}};
  for (const auto& c : cases) {
    int accidental = 9;
    EXPECT_EQ(scaleDegreeForInterval(c.interval, &accidental, c.type), c.degree) << c.interval << " " << c.type;
    EXPECT_EQ(accidental, c.accidental) << c.interval << " " << c.type;
  }
  int accidental = 9;
  // For the same interval of 10 the grid's naming keeps degree 7 but reports an accidental of 1
  // instead of 0.
  EXPECT_EQ(gridScaleDegreeForInterval(10, &accidental, 2), 7);
  EXPECT_EQ(accidental, 1);
  EXPECT_EQ(gridScaleDegreeForInterval(-61, &accidental, 2), 8);
}

// The tables check each other: a degree's semitone is the interval moved by its accidental, and stays when quantized.
TEST(Scale, TablesAgree) {
  // Type 0 is left out because it does not quantize.
  for (int type = 1; type < kNumScaleTypes; ++type) {
    for (int semitone = 0; semitone < 12; ++semitone) {
      int accidental = 0;
      const int degree = scaleDegreeForInterval(static_cast<float>(semitone), &accidental, type);
      if (degree == 8) continue;  // the eighth note of an octatonic scale, but the octave elsewhere
      const int inScale = semitoneForScaleDegree(degree, type);
      EXPECT_EQ(inScale - semitone, accidental) << "type " << type << " semitone " << semitone;
      EXPECT_EQ(quantizePitch(static_cast<float>(inScale), type, 0), inScale) << "type " << type;
    }
  }
  EXPECT_EQ(semitoneForScaleDegree(8, 15), 12);
  EXPECT_EQ(semitoneForScaleDegree(7, 15), 0);
  EXPECT_EQ(semitoneForScaleDegree(7, 14), 15);
}

}  // namespace
}  // namespace music
