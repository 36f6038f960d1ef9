/*
 * Maps a grid of pads to piano keys and back. Rows work in pairs, an odd one with the white keys
 * and the even one above it with the black keys, and each pair spans an octave; -1 stands for a
 * pad without a key.
 */
#include "model/music/grid_keyboard.h"

#include "model/music/grid_columns.h"

namespace music {
namespace {

constexpr int kWhiteKeys[8] = {0, 2, 4, 5, 7, 9, 11, 12};
constexpr int kBlackKeys[8] = {-1, 1, 3, -1, 6, 8, 10, -1};

struct Pad {
  int column;
  bool isBlack;
};
constexpr Pad kPads[13] = {{0, false}, {1, true}, {1, false}, {2, true}, {2, false}, {3, false}, {4, true},
                           {4, false}, {5, true}, {5, false}, {6, true}, {6, false}, {7, false}};

bool isWhiteRow(unsigned row) { return row % 2 == 1; }
bool isTopC(unsigned row, unsigned column) { return row == 1 && column == 7; }

}  // namespace

// Rows 6 and 7 give -2, rows 0 and 1 give 1. keyboardColAndRowFor counts the same octaves from 0.
int octaveForKeyboard(unsigned row) { return static_cast<int>(((7 - row) >> 1) - 2); }

int keyForRowAndCol(unsigned row, unsigned column) {
  if (column > 7) return -1;
  return isWhiteRow(row) ? kWhiteKeys[column] : kBlackKeys[column];
}

int intervalForKeyboard(unsigned row, unsigned column) {
  // Column 7 would repeat the C that starts the next pair up; only the top pair has none above it.
  const bool pastTheOctave = isWhiteRow(row) && column == 7 && !isTopC(row, column);
  return pastTheOctave ? -1 : keyForRowAndCol(row, column);
}

unsigned playColorFor(unsigned column, unsigned row) {
  if (intervalForKeyboard(row, column) < 0) return kGridUnlit;
  return isWhiteRow(row) ? kGridLit : kGridBlackKey;
}

int keyboardColAndRowFor(int octave, int interval, unsigned* column, unsigned* row) {
  *column = *row = 0;
  if ((octave == 4 && interval == 0) || (octave == 3 && interval == 12)) {
    *column = 7;
    *row = 1;
    return 1;
  }
  // On failure column and row are both 0, which is also a real position, so check the result.
  // Octave 2, interval 6 gives row 3, then 2 for a black key, and column 4.
  if (octave < 0 || octave > 3 || interval < 0 || interval > 11) return 0;
  *row = 7u - 2u * static_cast<unsigned>(octave);
  *column = static_cast<unsigned>(kPads[interval].column);
  if (kPads[interval].isBlack) --*row;
  return 1;
}

int rowAndColForKey(int key, int* row, int* column, int octaveRow) {
  // Any other key keeps the caller's column and just shifts the caller's row.
  if (key >= 0 && key <= 12) {
    *row = kPads[key].isBlack ? 0 : 1;
    *column = kPads[key].column;
  }
  *row += 2 * octaveRow - 2;
  return *row;
}

}  // namespace music
