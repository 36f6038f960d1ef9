/*
 * Checks random draws and repeated cells of the step edits. The random numbers are passed in as
 * fixed values, so the results are exact, and the repeats copy characters in a string in place of
 * steps.
 */
#include "model/modules/sequencers/step_edits.h"

#include <gmock/gmock.h>

namespace music {
namespace {

TEST(StepEdits, RandomDraws) {
  EXPECT_EQ(weightedOctave(0), 0);
  EXPECT_EQ(weightedOctave(0.5f), 5);
  EXPECT_EQ(weightedOctave(0.9999f), 9);
  EXPECT_EQ(roundedStep({4, 7, 16}, 0.99f), 7);
  EXPECT_EQ(roundedStep({14, 1, 16}, 0.5f), 14);
  EXPECT_EQ(movedValue(0.85f, 0.3f, 0.3f, 0.9f, 0.7f), 0.85f - 0.3f);
  EXPECT_EQ(movedByRange(5, 4, 0, 7, 0.9f, 0.99f), 7);
  EXPECT_EQ(cellLength(2, 4, 15, CellParity::odd, 0.9f), 2);
  EXPECT_EQ(cellLength(2, 5, 15, CellParity::odd, 0.5f), 5);
  EXPECT_EQ(cellLength(2, 16, 7, CellParity::any, 0.99f), 7);
  EXPECT_EQ(rangeForScaleMode(3).max, 16);
  EXPECT_EQ(rangeForScaleMode(77).min, -12);
  EXPECT_EQ(sizeForSteps(31), 32);
  EXPECT_EQ(sizeForSteps(96), 128);
}

TEST(StepEdits, CellsRepeatInPlayingOrder) {
  std::string lane = "cd..............ab";  // the zone runs from step 16 over 0 to 5
  // The cell is steps 16, 17 and 0, which hold a, b and c; steps 1 to 5 then get a, b, c, a, b.
  repeatCell({16, 5, 18}, 3, [&](int from, int to) { lane[to] = lane[from]; });
  EXPECT_EQ(lane, "cabcab..........ab");
  lane = "abc.......";
  repeatCellPieces(
      {0, 7, 10}, 3, [] { return 0.5f; }, [&](int from, int to) { lane[to] = lane[from]; });
  EXPECT_EQ(lane, "abcabab...");
}

}  // namespace
}  // namespace music
