/*
 * Checks the row arithmetic and the step glide at fixed points, the rows against their own inverse
 * functions and the glide at times inside one step.
 */
#include "model/modules/sequencers/grid_rows.h"

#include <gmock/gmock.h>

#include <array>

#include "model/modules/sequencers/step_glide.h"

namespace music {
namespace {

TEST(GridRows, ValuesAndRows) {
  std::array<unsigned, 8> colours;
  getRowColorsForZeroToOneParam(0.9f, colours.data(), 1, 0);
  EXPECT_THAT(colours, testing::ElementsAre(0, 1, 1, 1, 1, 1, 1, 1));
  getRowColorsForZeroToOneParam(1, colours.data(), 1, 0);
  EXPECT_EQ(colours[0], 1u);
  for (int row = 0; row < 8; ++row) EXPECT_EQ(getRowForZeroToOneParam(zeroToOneValueForRow(row)), row);
  EXPECT_EQ(zeroToOneValueForRow(1, 0), 0.875f);
  // Eight rows of eight columns count down from 1 in 64ths: row 0, column 7 gives 1 - 7/64, and
  // row 1, column 0 gives 1 - 8/64.
  EXPECT_EQ(zeroToOneValueForRow(0, 7), 0.890625f);
  for (int clockDiv = 3; clockDiv <= 18; ++clockDiv) {
    const GridPlace place = getRowAndColForSeqRate(clockDiv);
    EXPECT_EQ(clockDivForRowAndCol(place.row, place.column), clockDiv);
  }
  EXPECT_EQ(getRowAndColForSeqRate(6).column, 2);
}

TEST(StepGlide, LandsOnTheNextValueAlsoAfterAnEdit) {
  StepGlide glide;
  glide.startStep(2, 4, 0.25, 8);
  EXPECT_FLOAT_EQ(glide.valueAt(8.125), 3);
  // Halfway from 2 to 4 is 3; with the start edited to 0, the same moment gives 2, while the end
  // stays 4.
  glide.editStep(0, 4, 0.25, 0.5);
  EXPECT_FLOAT_EQ(glide.valueAt(8.125), 2);
  EXPECT_FLOAT_EQ(glide.valueAt(8.25), 4);
  EXPECT_NEAR(slewCoefficient(1), 0.999, 1e-6);
  EXPECT_EQ(slewCoefficient(0), 0);
}

}  // namespace
}  // namespace music
