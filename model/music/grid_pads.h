#pragma once
#include <array>
#include <optional>

// Eight by eight coloured pads, row 0 at the top, and the shapes that several of their pages share.
namespace music {

inline constexpr unsigned kFirstStepDown = 65;  // of what an endless knob sends; the values below it are steps up
inline constexpr unsigned kGridSize = 8, kGridPads = kGridSize * kGridSize;

// 16 x green + red + 12, each from 0 to 3. Devices with other palettes translate them last.
enum PadColor : unsigned {
  kPadOff = 12,
  kRedLow = 13,
  kRedFull = 15,
  kGreenLow = 28,
  kAmberLow = 29,
  kGreenFull = 60,
  kYellowFull = 62,
  kAmberFull = 63,
};

struct GridPad {
  unsigned row, column;
  static constexpr GridPad at(unsigned index) { return {index / kGridSize, index % kGridSize}; }
  constexpr unsigned index() const { return row * kGridSize + column; }
  constexpr bool exists() const { return row < kGridSize && column < kGridSize; }
  bool operator==(const GridPad&) const = default;
};

using GridColumn = std::array<unsigned, kGridSize>;
using GridColors = std::array<unsigned, kGridPads>;  // row by row

template <class Cells>
constexpr Cells filledWith(unsigned color) {
  Cells cells{};
  cells.fill(color);
  return cells;
}

GridColumn barFromRow(int topRow, unsigned lit, unsigned dim = kPadOff);  // down to the bottom
GridColumn markAtRow(int row, unsigned lit, unsigned dim = kPadOff);      // past an end: at that end

// A bar of -4 to 4 pads, up or down from between the two middle rows; for 0 both of them show `centre`.
GridColumn barFromMiddle(int pads, unsigned lit, unsigned dim, unsigned centre);
int barFromMiddleForRow(unsigned row, int padsNow);  // the only pad of a bar takes it back to 0

// A knob's position from 0 to 127, or the steps of one without ends: up below 65, else down.
float turnedValue(float now, unsigned knobValue, bool relative, float min, float max, double step);

// On the keyboard of grid_keyboard.h, whose lowest C is 0 and whose highest is 48.
std::optional<GridPad> padForKey(int key);
std::optional<int> keyAtPad(GridPad);
inline constexpr int kMiddleGridKey = 24;
GridColors keyboardColors();

}  // namespace music
