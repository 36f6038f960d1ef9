#include "model/modules/sequencers/step_edits.h"

#include <gmock/gmock.h>

#include <string>

#include "model/modules/sequencers/lane_shift.h"

namespace music {
namespace {

// Runs an operation on a lane of letters to its end.
std::string shifted(std::string lane, LaneShift& shift) {
  const char first = lane[shift.firstStep()];
  while (shift.isRunning()) {
    const LaneMove move = shift.next(static_cast<int>(lane.size()));
    if (move.kind == LaneMove::kCopy) lane[move.to] = lane[move.from];
    if (move.kind == LaneMove::kPutBack) lane[move.to] = first;
    if (move.kind == LaneMove::kInvert) lane[move.to] = static_cast<char>(std::toupper(lane[move.to]));
  }
  return lane;
}

TEST(LaneShift, RotatesTheZone) {
  LaneShift shift;
  EXPECT_TRUE(shift.startLeft({0, 3, 6}));
  EXPECT_FALSE(shift.startRight({0, 3, 6}));
  EXPECT_EQ(shifted("abcdef", shift), "bcdaef");
  shift.startRight({0, 3, 6});
  EXPECT_EQ(shifted("abcdef", shift), "dabcef");
  shift.startLeft({4, 1, 6});  // w x y z on steps 4, 5, 0, 1
  EXPECT_EQ(shifted("yz--wx", shift), "zw--xy");
  shift.startRight({4, 1, 6});
  EXPECT_EQ(shifted("yz--wx", shift), "xy--zw");
  EXPECT_FALSE(shift.startLeft({2, 2, 6}));
  shift.startInvert(6);
  EXPECT_EQ(shifted("abcdef", shift), "ABCDEF");
}

TEST(LaneShift, EndsWhenTheSequenceShrinks) {
  for (const StepZone& zone : {StepZone{0, 31, 32}, {20, 3, 32}, {3, 20, 32}, {31, 0, 32}}) {
    for (const auto start : {&LaneShift::startLeft, &LaneShift::startRight}) {
      LaneShift shift;
      (shift.*start)(zone);
      shift.next(32);
      for (int i = 0; i < 64 && shift.isRunning(); ++i) EXPECT_LT(shift.next(16).to, 16);
      EXPECT_FALSE(shift.isRunning());
    }
  }
}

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
  repeatCell({16, 5, 18}, 3, [&](int from, int to) { lane[to] = lane[from]; });
  EXPECT_EQ(lane, "cabcab..........ab");
  lane = "abc.......";
  repeatCellPieces(
      {0, 7, 10}, 3, [] { return 0.5f; }, [&](int from, int to) { lane[to] = lane[from]; });
  EXPECT_EQ(lane, "abcabab...");
}

}  // namespace
}  // namespace music
