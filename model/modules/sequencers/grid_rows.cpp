/*
 * Converts between values and button positions without keeping any state. Values from 0 to 1 fall
 * into eight bands of 0.125 counted from the top, and step lengths are looked up in a table of two
 * rows.
 */
#include "model/modules/sequencers/grid_rows.h"

#include "model/modules/sequencers/step_length.h"

namespace music {
namespace {

constexpr int kClockDivs[2][8] = {{3, 4, 6, 9, 12, 15, 16, 17}, {5, 7, 8, 10, 11, 13, 14, 18}};

bool isRow(int row) { return row >= 0 && row < 8; }

}  // namespace

// Each band includes its upper limit, so a value from zeroToOneValueForRow finds its own row
// again: 0.5 is not above row 3's limit of 0.5, but it is above row 4's 0.375. Row 7 takes
// whatever is left, 0 included.
int getRowForZeroToOneParam(float value) {
  int row = 0;
  while (row < 7 && !(value > 0.875f - 0.125f * static_cast<float>(row))) ++row;
  return row;
}

void getRowColorsForZeroToOneParam(float value, unsigned* colours, unsigned lit, unsigned dim) {
  // The top button needs exactly 1, so the 0.9 of gateValueForRow lights rows 1 to 7.
  colours[0] = value == 1 ? lit : dim;
  for (int row = 1; row < 8; ++row) colours[row] = value > 0.875f - 0.125f * static_cast<float>(row) ? lit : dim;
}

float zeroToOneValueForRow(int row) { return isRow(row) ? 1 - 0.125f * static_cast<float>(row) : 0.125f; }

float zeroToOneValueForRow(int row, int fineRow) {
  return zeroToOneValueForRow(row) - (0.125f - zeroToOneValueForRow(fineRow) * 0.125f);
}

float zeroToOneValueFor7Row(int row) {
  constexpr float kValues[] = {0.14f, 1, 0.86f, 0.71f, 0.57f, 0.43f, 0.28f, 0.14f};
  return isRow(row) ? kValues[row] : 0.14f;
}

float gateValueForRow(int row) { return row == 1 ? 0.9f : zeroToOneValueForRow(row); }

GridPlace getRowAndColForSeqRate(int clockDiv) {
  for (int row = 0; row < 2; ++row) {
    for (int column = 0; column < 8; ++column) {
      if (kClockDivs[row][column] == clockDiv) return {row + 1, column};
    }
  }
  return {1, 0};
}

int clockDivForRowAndCol(int row, int column) {
  return (row == 1 || row == 2) && isRow(column) ? kClockDivs[row - 1][column] : music::kQuarterBeatDiv;
}

}  // namespace music
