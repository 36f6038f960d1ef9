#pragma once

// A piano keyboard on eight by eight pads. Rows count from the top; an octave takes two of them, the black keys in the
// upper (even) row and the white keys in the lower (odd) row.
namespace music {

int octaveForKeyboard(unsigned row);                     // 1 for the top two rows, down to -2
int intervalForKeyboard(unsigned row, unsigned column);  // semitones above the octave's C, -1 between the keys
int keyForRowAndCol(unsigned row, unsigned column);      // the same with a thirteenth key in every octave
unsigned playColorFor(unsigned column, unsigned row);    // the colour of a key

// Both start at 0; answers 0 when the pads do not have that key.
int keyboardColAndRowFor(int octave, int interval, unsigned* column, unsigned* row);

// For keys 0 to 12 of the octave whose pads start at `octaveRow`; other keys only move the row. Answers the row.
int rowAndColForKey(int key, int* row, int* column, int octaveRow);

}  // namespace music
