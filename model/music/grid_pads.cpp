/*
 * Draws bars and marks as columns of eight colours, turns knob messages into values, and maps keys
 * to pads and back. The bar drawn from the middle and the pad touched on it share one rule for how
 * far a row lies from the centre. Nothing is kept between calls, and the keyboard layout comes
 * from grid_keyboard.h.
 */
#include "model/music/grid_pads.h"

#include <algorithm>

#include "model/music/grid_keyboard.h"
#include "platform/midi_bytes.h"

namespace music {

static constexpr int kUpperMiddleRow = 3, kLowerMiddleRow = 4;

GridColumn barFromRow(int topRow, unsigned lit, unsigned dim) {
  GridColumn column;
  for (int row = 0; row < int(kGridSize); ++row) column[size_t(row)] = row >= topRow ? lit : dim;
  return column;
}

GridColumn markAtRow(int row, unsigned lit, unsigned dim) {
  auto column = filledWith<GridColumn>(dim);
  column[size_t(std::clamp(row, 0, int(kGridSize) - 1))] = lit;
  return column;
}

GridColumn barFromMiddle(int pads, unsigned lit, unsigned dim, unsigned centre) {
  auto column = filledWith<GridColumn>(dim);
  if (pads == 0) column[kUpperMiddleRow] = column[kLowerMiddleRow] = centre;
  for (unsigned row = 0; row < kGridSize; ++row) {
    // Passing 0 leaves the plain reach, as no row has a reach of 0. With 2 pads, rows 3 and 2
    // (reach 1 and 2) light up; with -2, rows 4 and 5 do.
    const int reach = barFromMiddleForRow(row, 0);
    if (reach > 0 ? pads >= reach : pads <= reach) column[row] = lit;
  }
  return column;
}

int barFromMiddleForRow(unsigned row, int padsNow) {
  const int pads = (int(row) <= kUpperMiddleRow ? kLowerMiddleRow : kUpperMiddleRow) - int(row);
  return pads == padsNow && (pads == 1 || pads == -1) ? 0 : pads;
}

float turnedValue(float now, unsigned knobValue, bool relative, float min, float max, double step) {
  if (!relative) return min + (max - min) * float(knobValue) / midi::kHighestDataByte;
  return std::clamp(float(knobValue < kFirstStepDown ? now + step : now - step), min, max);
}

std::optional<GridPad> padForKey(int key) {
  GridPad pad{};
  // The sign is tested first because division truncates: key -1 would become octave 0 with
  // interval -1.
  if (key < 0 || !keyboardColAndRowFor(key / 12, key % 12, &pad.column, &pad.row)) return {};
  return pad;
}

std::optional<int> keyAtPad(GridPad pad) {
  const int interval = intervalForKeyboard(pad.row, pad.column);
  if (interval < 0) return {};
  // The lowest C lies in octave -2, so it gives 24 + 12 * -2 + 0 = 0.
  return kMiddleGridKey + 12 * octaveForKeyboard(pad.row) + interval;
}

GridColors keyboardColors() {
  GridColors colors;
  for (unsigned i = 0; i < kGridPads; ++i) colors[i] = playColorFor(GridPad::at(i).column, GridPad::at(i).row);
  return colors;
}

}  // namespace music
