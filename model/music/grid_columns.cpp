/*
 * Computes the colours of one column of pads, which copyColColorsToGrid then places in the full
 * grid. The painters write to the caller's array and leave it untouched when the mode or count
 * doesn't suit them.
 */
#include "model/music/grid_columns.h"

#include <algorithm>

#include "model/music/units.h"

namespace music {

unsigned trumpetCentre(unsigned count, unsigned row, int mode) {
  if (mode == 1) return row == 0 ? 1 : row == count - 1 ? count - 2 : row;
  // With 8 cells, row 7 gives centre 5 and row 0 gives 2. The subtraction is unsigned, so count
  // must be at least 3.
  if (count - 3 < row) return count - 3;
  return std::max(row, 2u);
}

void colColorsForTrumpet(unsigned* colours, unsigned count, unsigned row, int mode) {
  if (mode < 1 || mode > 3) return;
  const unsigned centre = trumpetCentre(count, row, mode);
  const unsigned reach = mode == 1 ? 1 : 2;
  for (unsigned i = 0; i < count; ++i) {
    // Adding reach to i, not taking it from centre, keeps the unsigned values from wrapping below
    // 0.
    const bool isLit = mode == 3 || (i + reach >= centre && i <= centre + reach);
    colours[i] = isLit ? kGridLit : kGridUnlit;
  }
}

float fineAdjustValue(float value) {
  const float rows = value * 8;
  return rows - std::trunc(rows);
}

void colColorsForFineAdjValue(float value, unsigned* colours, unsigned count) {
  if (count != 8) return;
  // A value of 0.3 is 2.4 rows, so fine is about 0.4 and cells 4, 5 and 6 light up.
  const float fine = fineAdjustValue(value);
  constexpr float kAbove[6] = {0.75f, 0.625f, 0.5f, 0.375f, 0.25f, 0.125f};
  colours[0] = fine == 1.f ? kGridFineAdjust : kGridUnlit;
  for (int i = 0; i < 6; ++i) colours[i + 1] = fine > kAbove[i] ? kGridFineAdjust : kGridUnlit;
  colours[7] = fine < 0.125f ? kGridFineAdjust : kGridUnlit;
}

void colColorsForEmptyCol(unsigned* colours, unsigned count) { std::fill_n(colours, count, kGridUnlit); }

void copyColColorsToGrid(unsigned* grid, const unsigned* columnColours, unsigned column) {
  for (unsigned i = 0; i < 8; ++i) grid[column + 8 * i] = columnColours[i];
}

}  // namespace music
