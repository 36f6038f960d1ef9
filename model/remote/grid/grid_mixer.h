/*
 * Turns volume, pan and send levels into lit rows of an eight-pad column, and a pressed row back
 * into a level. Both directions use the same step per row.
 */
#pragma once
#include <algorithm>
#include <cmath>

#include "model/music/grid_pads.h"
#include "model/music/units.h"

// A stack's output as a column of pads, and what a press of one of them sets.
namespace quarlo_model::grid_mixer {

using music::GridColumn;

inline constexpr unsigned kMuteRow = 7, kAuxChoiceRow = 0;
inline constexpr int kSilentRow = 6, kNoSendRow = 7;
inline constexpr float kVolumePerRow = 20, kPanPerRow = 0.25f, kSendPerRow = 0.166667f;

inline int rowsFor(float value, float perRow) { return music::toWhole(std::round(value / perRow)); }

inline GridColumn volumeColumn(float volume, bool muted) {
  // Volume 120 is six rows, so the bar starts at row 0, and 0 leaves it at row 6, above the mute
  // pad.
  GridColumn column = music::barFromRow(kSilentRow - rowsFor(volume, kVolumePerRow), music::kGreenFull);
  column[kMuteRow] = muted ? music::kRedFull : music::kPadOff;
  return column;
}
inline float volumeForRow(unsigned row) { return float(kSilentRow - int(row)) * kVolumePerRow; }

inline GridColumn panColumn(float pan) {
  return music::barFromMiddle(rowsFor(pan, kPanPerRow), music::kAmberFull, music::kPadOff, music::kAmberLow);
}
inline float panForRow(unsigned row, float now) {
  return float(music::barFromMiddleForRow(row, rowsFor(now, kPanPerRow))) * kPanPerRow;
}

inline GridColumn sendColumn(float level) {
  return music::barFromRow(kNoSendRow - rowsFor(level, kSendPerRow), music::kAmberFull);
}
// Row 1 gives 1.000002 and row 0 about 1.17, hence the upper limit of 1.
inline float sendForRow(unsigned row) { return std::min(float(kNoSendRow - int(row)) * kSendPerRow, 1.f); }

}  // namespace quarlo_model::grid_mixer
