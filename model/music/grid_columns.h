#pragma once

// Painters for one column of a grid of coloured pads, index 0 at the top.
namespace music {

inline constexpr unsigned kGridUnlit = 12, kGridFineAdjust = 15, kGridBlackKey = 28, kGridLit = 62;

// The middle of the lit cells around a row, moved inwards at the ends: three cells in mode 1, five in mode 2.
unsigned trumpetCentre(unsigned count, unsigned row, int mode);
void colColorsForTrumpet(unsigned* colours, unsigned count, unsigned row, int mode);

float fineAdjustValue(float value);  // how far a value lies between two of eight rows
void colColorsForFineAdjValue(float value, unsigned* colours, unsigned count);  // eight cells or nothing

void colColorsForEmptyCol(unsigned* colours, unsigned count);
void copyColColorsToGrid(unsigned* grid, const unsigned* columnColours, unsigned column);  // 8 x 8, row by row

}  // namespace music
