/*
 * Checks the mapping between the cells of an 8 by 8 grid and musical keys in both directions, and
 * the painters that colour one column. The keyboard tests turn a cell into an interval and an
 * octave and look the same cell up again. The painter tests fill eight colours, compare them whole
 * and copy them into a flat grid.
 */
#include <gmock/gmock.h>

#include <array>

#include "model/music/grid_columns.h"
#include "model/music/grid_keyboard.h"

namespace music {
namespace {

using testing::ElementsAre;

TEST(GridKeyboard, EveryKeyIsFoundAgain) {
  for (unsigned row = 0; row < 8; ++row) {
    for (unsigned column = 0; column < 8; ++column) {
      const int interval = intervalForKeyboard(row, column);
      // A negative interval marks a cell without a key, which must then be unlit. The colour takes
      // the column first, the interval the row.
      EXPECT_EQ(interval < 0, playColorFor(column, row) == kGridUnlit);
      if (interval < 0) continue;
      // 9 lies outside the grid, so outputs left unwritten would fail below.
      unsigned foundColumn = 9, foundRow = 9;
      // The lookup counts octaves from 0 where octaveForKeyboard starts at -2, so row 7 gives -2 +
      // 2 = 0.
      EXPECT_EQ(keyboardColAndRowFor(octaveForKeyboard(row) + 2, interval, &foundColumn, &foundRow), 1);
      EXPECT_EQ(foundColumn, column);
      EXPECT_EQ(foundRow, row);
    }
  }
  EXPECT_EQ(intervalForKeyboard(2, 3), -1);
  EXPECT_EQ(intervalForKeyboard(3, 7), -1);
  EXPECT_EQ(intervalForKeyboard(1, 7), 12);
  EXPECT_EQ(playColorFor(1, 0), kGridBlackKey);
  EXPECT_EQ(octaveForKeyboard(7), -2);
}

TEST(GridKeyboard, PositionsOfKeys) {
  unsigned column = 9, row = 9;
  EXPECT_EQ(keyboardColAndRowFor(2, 6, &column, &row), 1);
  EXPECT_EQ(column, 4u);
  EXPECT_EQ(row, 2u);
  EXPECT_EQ(keyboardColAndRowFor(-1, 0, &column, &row), 0);
  EXPECT_EQ(keyboardColAndRowFor(4, 1, &column, &row), 0);
  EXPECT_EQ(keyboardColAndRowFor(0, -1, &column, &row), 0);
  int keyRow = 5, keyColumn = 5;
  EXPECT_EQ(rowAndColForKey(6, &keyRow, &keyColumn, 3), 4);
  EXPECT_EQ(keyColumn, 4);
  EXPECT_EQ(keyForRowAndCol(4, 4), 6);
  EXPECT_EQ(keyForRowAndCol(5, 7), 12);
}

TEST(GridColumns, Painters) {
  constexpr unsigned o = kGridUnlit, X = kGridLit, f = kGridFineAdjust;
  std::array<unsigned, 8> c{};
  colColorsForTrumpet(c.data(), 8, 7, 1);
  EXPECT_THAT(c, ElementsAre(o, o, o, o, o, X, X, X));
  colColorsForTrumpet(c.data(), 8, 0, 1);
  EXPECT_THAT(c, ElementsAre(X, X, X, o, o, o, o, o));
  // Two cells either side of 6 would be 4 to 8; the five lit cells are shifted to 3 to 7 instead
  // of being cut off.
  colColorsForTrumpet(c.data(), 8, 6, 2);
  EXPECT_THAT(c, ElementsAre(o, o, o, X, X, X, X, X));
  colColorsForFineAdjValue(0.3f, c.data(), 8);
  EXPECT_THAT(c, ElementsAre(o, o, o, o, f, f, f, o));
  std::array<unsigned, 64> grid{};
  copyColColorsToGrid(grid.data(), c.data(), 2);
  EXPECT_EQ(grid[2 + 8 * 4], f);
}

}  // namespace
}  // namespace music
