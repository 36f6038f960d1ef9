#pragma once

// Values as bars in a column of eight buttons, row 0 at the top, and the rows of buttons that choose a step length.
namespace music {

int getRowForZeroToOneParam(float value);
void getRowColorsForZeroToOneParam(float value, unsigned* colours, unsigned lit, unsigned dim);  // eight cells

float zeroToOneValueForRow(int row);
float zeroToOneValueForRow(int row, int fineRow);  // within the row's band
float zeroToOneValueFor7Row(int row);              // for columns whose top button does something else
float gateValueForRow(int row);

struct GridPlace {
  int row, column;
};
GridPlace getRowAndColForSeqRate(int clockDiv);
int clockDivForRowAndCol(int row, int column);  // a quarter of a beat where there is none

}  // namespace music
