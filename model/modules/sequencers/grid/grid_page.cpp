/*
 * Turns pad presses, knob turns and step changes into parameter edits and pad colours. A column
 * page maps its eight columns to the steps of the section in view, lets choose() claim a press
 * first, and otherwise has edit() change one step. Degree pages build octave parts on that, while
 * played pages light pads and record notes. What must last between calls, such as the part in
 * view, the lit pads and the held notes, is kept in the ModuleRemoteInfo that comes with each
 * call.
 */
#include "model/modules/sequencers/grid/grid_page.h"

#include "model/modules/sequencers/grid_rows.h"
#include "model/modules/sequencers/note_step.h"
#include "model/music/grid_columns.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

using namespace music;

// Columns -------------------------------------------------------------------------------------------------------------

GridColors ColumnPage::paint(const Pads& pads) const {
  GridColors colors;
  for (unsigned i = 0; i < kGridSize; ++i)
    copyColColorsToGrid(colors.data(), column(pads, pads.stepAt(i), false).data(), i);
  return colors;
}

void ColumnPage::press(const Pads& pads, GridPad pad) const {
  // Comes first, so that a press that only chooses something doesn't lengthen the sequence.
  if (choose(pads, pad)) return;
  pads.seq.autoAdjustSeqLength(pads.stepAt(pad.column));
  edit(pads, pads.stepAt(pad.column), pad);
}

// Repaints two columns at most. A step before the section wraps to a huge unsigned column (step 3
// in section 1 gives 3 - 8), so one comparison rules out both sides. The previous step goes first:
// if both are the same, the playing colours must win.
void ColumnPage::showStep(const Pads& pads, int previous, int step) const {
  if (pads.columnOf(previous) < kGridSize)
    pads.grid.updateGridCol(pads.columnOf(previous), column(pads, previous, false));
  if (pads.columnOf(step) < kGridSize) pads.grid.updateGridCol(pads.columnOf(step), column(pads, step, true));
}

// Lanes ---------------------------------------------------------------------------------------------------------------

void LanePage::turn(const Pads& pads, unsigned knob, unsigned value, bool relative) const {
  constexpr double kStepsInRange = 100;
  if (!knob_.lane) return;
  const int step = pads.stepAt(knob);
  pads.seq.autoAdjustSeqLength(step);
  // The last argument is a hundredth of the knob's range: 0.01 for a range from 0 to 1.
  pads.set(knob_.lane, step,
           turnedValue(pads.real(knob_.lane, step), value, relative, knob_.min, knob_.max,
                       (knob_.max - knob_.min) / kStepsInRange));
}

GridColumn LanePage::barOf(float value, unsigned color, bool playing) {
  GridColumn column;
  getRowColorsForZeroToOneParam(value, column.data(), playing ? unsigned(kAmberFull) : color, background(playing));
  return column;
}

// The lowest row gives its value to an empty step or a taller bar, and 0 only when the bar is
// already that low; a second press thus clears the step. The match is exact, so a row function
// clears only where it yields the very float of the lowest row.
static float orCleared(float value, float now) {
  const float lowest = zeroToOneValueForRow(kGridSize - 1);
  return value == lowest && now > 0 && now <= lowest ? 0 : value;
}

float LanePage::barValue(const Pads&, unsigned row, float now) {
  return orCleared(zeroToOneValueForRow(int(row)), now);
}

float LanePage::gateValue(const Pads&, unsigned row, float now) { return orCleared(gateValueForRow(int(row)), now); }

// Degrees -------------------------------------------------------------------------------------------------------------

bool DegreePage::choose(const Pads& pads, GridPad pad) const {
  if (pad.row == 0) pads.place.currPart = pad.column + 1;
  return pad.row == 0;
}

GridColumn DegreePage::emptyColumn(const Pads& pads, int step, bool playing) {
  auto column = filledWith<GridColumn>(background(playing));
  column[0] = pads.columnOf(step) + 1 == pads.place.currPart ? kGreenFull : kAmberFull;
  return column;
}

DegreePage::OctaveAndSemitone DegreePage::octaveAndSemitone(float interval) {
  // The second modulo keeps the semitone within 0 to 11 for intervals below the unison: -1 becomes
  // semitone 11 in octave -1, since (-1 - 11) / 12 is -1.
  const int semitones = toWhole(interval), semitone = (semitones % 12 + 12) % 12;
  return {(semitones - semitone) / 12, semitone};
}

void DegreePage::widenRangeFor(const Pads& pads, int interval) {
  if (pads.whole(kSeqRangeID) == kOneOctave) pads.setIfOther(kSeqRangeID, rangeForInterval(interval));
}

void DegreePage::markInterval(GridColumn& column, const Pads& pads, int octave, int degree, bool offScale) {
  // Degrees 1 to 7 fall on rows 7 to 1. Others are dropped, as degree 8 would paint over the part
  // pads in row 0.
  if (degree < 1 || degree >= int(kGridSize)) return;
  const unsigned inView = offScale ? kGreenLow : kGreenFull;
  column[kGridSize - unsigned(degree)] = octave > octaveOf(pads)   ? kAmberLow
                                         : octave < octaveOf(pads) ? kRedLow
                                                                   : inView;
}

DegreePage::Degree DegreePage::degreeMeant(const Pads& pads, GridPad pad) {
  const auto held = pads.grid.getHeldButtonIndexes();
  // Rows count downwards: with row 4 held, row 3 gives shift 1 and row 5 gives -1, both on the
  // degree of row 4. A pad further off, or in another column, counts as itself.
  const int shift = held && held->column == pad.column && held->row != 0 ? int(held->row) - int(pad.row) : 0;
  return shift == 1 || shift == -1 ? Degree{held->row, shift} : Degree{pad.row, 0};
}

// Playing -------------------------------------------------------------------------------------------------------------

void PlayedPage::lightOnly(const Pads& pads, PadSet lit, unsigned color) const {
  const PadSet before = std::exchange(pads.place.litPads, lit);
  // Spares a full paint when nothing was lit and nothing will be.
  if (!before && !lit) return;
  const GridColors own = paint(pads);
  // A pad that goes out keeps its colour while its note is held, so a passing step doesn't wipe
  // the mark of a finger; restore() repaints it on release.
  for (unsigned i = 0; i < kGridPads; ++i) {
    const GridPad pad = GridPad::at(i);
    if (lit & only(pad)) {
      pads.grid.updateGridBtn(pad.row, pad.column, color);
    } else if (before & only(pad) && !pads.place.heldNotes[i]) {
      pads.grid.updateGridBtn(pad.row, pad.column, own[i]);
    }
  }
}

void PlayedPage::restore(const Pads& pads, GridPad pad) const {
  pads.grid.updateGridBtn(pad.row, pad.column, paint(pads)[pad.index()]);
}

static bool takesKeys(const Pads& pads) {
  return pads.whole(kSeqRecOnID) && pads.whole(kSeqRecModeID) == kRealtimeRecording;
}

void PlayedPage::startNote(const Pads& pads, GridPad pad, int note, float velocity) {
  if (note < 0 || note > midi::kHighestNote || !takesKeys(pads)) return;
  // Kept per pad, so that endNote() ends this very note even if the base note changes while the
  // pad is down.
  pads.place.heldNotes[pad.index()] = uint8_t(note);
  pads.seq.addRealtimeRecEvent(MidiEvent::newNoteOnEvent(pads.seq.mm(), 0, float(note), velocity));
}

// A recording that has ended has ended its notes.
void PlayedPage::endNote(const Pads& pads, GridPad pad, float velocity) {
  // Emptied before the recording is checked, so no pad stays held after recording stops.
  const auto note = std::exchange(pads.place.heldNotes[pad.index()], std::nullopt);
  if (note && takesKeys(pads))
    pads.seq.addRealtimeRecEvent(MidiEvent::newNoteOffEvent(pads.seq.mm(), 0, float(*note), velocity));
}

}  // namespace quarlo_module
