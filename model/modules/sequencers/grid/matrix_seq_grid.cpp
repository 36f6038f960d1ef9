/*
 * Lets pads flip bits in a bitmap of rows kept for each step. Painting and editing both go through
 * bitAt(), so a lit pad shows the same bit that a press flips. The part in view is currPart,
 * changed by the top row or by movePart(), and pages other than the two edit pages come from
 * NoteSequencerGrid.
 */
#include "model/modules/sequencers/grid/note_sequencer_grid.h"
#include "model/modules/sequencers/matrix/matrix_seq.h"

namespace quarlo_module {

using namespace music;

namespace {

// Six of the twelve rows at a time; the first two pads of the top row choose which.
class MatrixPage final : public ColumnPage {
 public:
  static constexpr unsigned kLastPart = 1;
  bool shows(unsigned id) const override { return id == kPnPitchBitmap1ID; }

 private:
  static constexpr unsigned kFirstRow = 2;
  // The bottom pad is the lowest bit of its part: rows 7 to 2 are bits 0 to 5 in part 0 and bits 6
  // to 11 in part 1. It holds for rows from kFirstRow on.
  static uint32_t bitAt(const Pads& pads, unsigned row) {
    return 1u << ((kGridSize - kFirstRow) * pads.place.currPart + kGridSize - 1 - row);
  }

  GridColumn column(const Pads& pads, int step, bool playing) const override {
    auto colors = filledWith<GridColumn>(kPadOff);
    if (const unsigned part = pads.columnOf(step); part <= kLastPart)
      colors[0] = part == pads.place.currPart ? kGreenFull : kAmberLow;
    const uint32_t rows = pads.as<MatrixSeq>().rowsOf(step);
    for (unsigned row = kFirstRow; row < kGridSize; ++row)
      colors[row] = rows & bitAt(pads, row) ? unsigned(kGreenFull) : background(playing);
    return colors;
  }
  bool choose(const Pads& pads, GridPad pad) const override {
    if (pad.row == 0 && pad.column <= kLastPart) pads.place.currPart = pad.column;
    // Row 1 is claimed too, though it does nothing: in part 0 bitAt() would make it bit 6, which
    // belongs to part 1.
    return pad.row < kFirstRow;
  }
  void edit(const Pads& pads, int step, GridPad pad) const override {
    // Exclusive or flips one row and keeps the step's others, those out of view included.
    pads.set(kPnPitchBitmap1ID, step, int(pads.as<MatrixSeq>().rowsOf(step) ^ bitAt(pads, pad.row)));
  }
};
constexpr MatrixPage kMatrixSteps{};

class MatrixSeqGrid final : public NoteSequencerGrid {
 public:
  const GridPage& page(const Pads& pads, unsigned number) const override {
    return number == kEditPage || number == kAltEditPage ? kMatrixSteps : NoteSequencerGrid::page(pads, number);
  }
  bool movePart(ModuleRemoteInfo& place, int by) const override {
    return move(place.currPart, by, 0, MatrixPage::kLastPart);
  }
  TwoColors partColors(const ModuleRemoteInfo& place) const override {
    if (place.currPage != kEditPage) return {};
    return place.currPart ? TwoColors{kGreenFull, kPadOff} : TwoColors{kPadOff, kGreenFull};
  }

 private:
  std::span<const GridPageNum> pagesOfScene(unsigned scene) const override {  // it has no semitone offset
    // Only the first page of this scene stays, so the base must list at least one there.
    const auto pages = NoteSequencerGrid::pagesOfScene(scene);
    return scene == kSeqCtlPage ? pages.first(1) : pages;
  }
};
constexpr MatrixSeqGrid kMatrixSeqGrid{};

}  // namespace

const SequencerGrid& MatrixSeq::gridPages() const { return kMatrixSeqGrid; }

}  // namespace quarlo_module
