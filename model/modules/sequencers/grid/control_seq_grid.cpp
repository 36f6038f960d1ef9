// The control sequencer's steps: by degree where they are intervals, else by their place in the range.
#include "model/modules/sequencers/control_seq.h"
#include "model/modules/sequencers/grid/sequencer_grid.h"
#include "model/modules/sequencers/grid/value_rows.h"
#include "model/modules/sequencers/note_step.h"
#include "model/music/grid_columns.h"
#include "model/music/scale.h"

namespace quarlo_module {

using namespace music;

namespace {

// Relies on the order of the range values: those up to kFourOctaves count as pitched, those after
// it do not.
bool hasPitchedRange(const Sequencer& seq) { return seq.getIntParamById(kSeqRangeID) <= kFourOctaves; }

class PitchedValuePage final : public DegreePage {
 public:
  bool shows(unsigned id) const override { return id == kSeqStepValueID || id == kSeqRangeID; }

 private:
  static constexpr int kMajorScale = 1;

  // The value is split into octave and semitone, and the semitone is then placed by its degree in
  // the major scale, the same scale that edit uses to get back from a pad to an interval.
  GridColumn column(const Pads& pads, int step, bool playing) const override {
    GridColumn colors = emptyColumn(pads, step, playing);
    const auto [octave, semitone] = octaveAndSemitone(pads.real(kSeqStepValueID, step));
    int accidental = 0;
    markInterval(colors, pads, octave, scaleDegreeForInterval(float(semitone), &accidental, kMajorScale), false);
    return colors;
  }

  // A pad for the fifth degree is 7 semitones, and one octave up makes it 7 + 12 = 19. The range
  // is widened first, so that it can hold the interval by the time the value is set. A value that
  // is already there is not set again.
  void edit(const Pads& pads, int step, GridPad pad) const override {
    const int interval = semitoneForScaleDegree(degreeAt(pad.row), kMajorScale) + 12 * octaveOf(pads);
    widenRangeFor(pads, interval);
    if (float(interval) != pads.real(kSeqStepValueID, step)) pads.set(kSeqStepValueID, step, float(interval));
  }
};

class RangedValuePage : public ColumnPage {
 public:
  bool shows(unsigned id) const override {
    return isOneOf(id, {kSeqStepValueID, kSeqRangeID, kSeqMinValueID, kSeqMaxValueID});
  }

 protected:
  static ValueRows rowsOf(const Pads& pads) { return {pads.real(kSeqMinValueID), pads.real(kSeqMaxValueID)}; }

  // The middle of the range has no row of its own. It is drawn as a bar of length 0 from the
  // middle, other values as a single mark on their row.
  GridColumn column(const Pads& pads, int step, bool playing) const override {
    const float value = pads.real(kSeqStepValueID, step);
    if (rowsOf(pads).isMiddle(value)) return barFromMiddle(0, kAmberFull, background(playing), kAmberLow);
    return markAtRow(rowsOf(pads).rowOf(value), playing ? kYellowFull : kAmberFull, background(playing));
  }

  // The pad that is lit stays so, unless it lies beside the middle: then the value goes there.
  void edit(const Pads& pads, int step, GridPad pad) const override {
    const ValueRows rows = rowsOf(pads);
    const int row = int(pad.row);
    // Where min equals max, the row of the current value is not consulted and the pad's own row is
    // used.
    if (rows.min == rows.max || row != rows.rowOf(pads.real(kSeqStepValueID, step)))
      return pads.set(kSeqStepValueID, step, rows.valueOf(row));
    if (row == ValueRows::kAboveMiddle || row == ValueRows::kBelowMiddle)
      pads.set(kSeqStepValueID, step, rows.middle());
  }
};

// While a pad is held: a funnel opens from it to a column that has its eighth of the range.
class FineValuePage final : public RangedValuePage {
 public:
  GridColors paint(const Pads& pads) const override {
    // Dereferenced without a check, here and in press. This page may be used only while fineAdjust
    // has a value, which ControlSeqGrid::page makes sure of.
    const auto [source, fineColumn] = *pads.grid.fineAdjust();
    const int step = pads.stepAt(source.column), toward = fineColumn > source.column ? 1 : -1;
    GridColors colors = GridPage::paint(pads);
    copyColColorsToGrid(colors.data(), column(pads, step, false).data(), source.column);
    for (int width = 1; width <= 3; ++width) {
      GridColumn funnel;
      colColorsForTrumpet(funnel.data(), kGridSize, source.row, width);
      // With toward at -1 the unsigned sum wraps back into range: column 5 and width 2 give column
      // 3.
      copyColColorsToGrid(colors.data(), funnel.data(), source.column + unsigned(width * toward));
    }
    const int fineRow = rowsOf(pads).fineRowOf(pads.real(kSeqStepValueID, step), int(source.row));
    // Painted after the funnel, so the red mark survives if the two share a column.
    copyColColorsToGrid(colors.data(), markAtRow(fineRow, kRedFull).data(), fineColumn);
    return colors;
  }

  // The held pad gives the step and the coarse row, the pressed pad only its row, as the eighth
  // within that. Its column plays no part.
  void press(const Pads& pads, GridPad pad) const override {
    const GridPad source = pads.grid.fineAdjust()->source;
    pads.seq.autoAdjustSeqLength(pads.stepAt(source.column));
    pads.set(kSeqStepValueID, pads.stepAt(source.column), rowsOf(pads).valueOf(int(source.row), int(pad.row)));
  }

  // Left empty so that the playing step doesn't paint over the funnel while a pad is held.
  void showStep(const Pads&, int, int) const override {}
};

constexpr PitchedValuePage kPitchedValues{};
constexpr RangedValuePage kRangedValues{};
constexpr FineValuePage kFineValues{};
constexpr SeqCtlPage kControlsWithInvert(SeqCtlPage::kInverts);

class ControlSeqGrid final : public SequencerGrid {
 public:
  unsigned firstPart() const override { return DegreePage::kMiddlePart; }
  // The pitched test comes before fineAdjust, so a range in octaves gets its degrees even if a pad
  // is held.
  const GridPage& page(const Pads& pads, unsigned number) const override {
    if (number == kSeqCtlPage) return kControlsWithInvert;
    if (number != kEditPage) return SequencerGrid::page(pads, number);
    if (hasPitchedRange(pads.seq)) return kPitchedValues;
    return pads.grid.fineAdjust() ? kFineValues : kRangedValues;
  }
};
constexpr ControlSeqGrid kControlSeqGrid{};

}  // namespace

const SequencerGrid& ControlSeq::gridPages() const { return kControlSeqGrid; }

// Must agree with the choice in ControlSeqGrid::page, which has a fine page just for the edit page
// and a range that is not pitched.
bool ControlSeq::gr_CurrModeSupportsFineAdjust(GridSurface* grid) const {
  return !hasPitchedRange(*this) && grid->place().currPage == kEditPage;
}

}  // namespace quarlo_module
