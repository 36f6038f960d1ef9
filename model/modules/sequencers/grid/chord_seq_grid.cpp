/*
 * Paints the chord sequencer on the pad grid and turns presses into step values. On the edit page
 * place.currPart selects an entry of kChordParts, and painting and editing both go by that entry,
 * so a pad sets the value it stands for. ChordSeqGrid hands out the pages: the chords for editing,
 * arpeggios in place of the divide page while an arpeggio mode is on, and otherwise those of
 * MonoNoteGrid.
 */
#include <cmath>

#include "model/modules/sequencers/chord/chord_seq.h"
#include "model/modules/sequencers/grid/mono_note_grid.h"

namespace quarlo_module {

using namespace music;

namespace {

// What a part of the edit page shows of each chord. The top row chooses the part.
struct ChordPart {
  unsigned lane;
  // topValue belongs to row 0, and each row further down is one less. A part may start above its
  // most, as degrees do: row 0 would be 7, and the highest degree, 6, is on row 1.
  int topValue, most;
  PadColor lit, dim;
};
constexpr ChordPart kChordParts[] = {
    {ChordSeq::kDegree, 7, 6, kGreenFull, kGreenLow},      {ChordSeq::kType, 7, 7, kAmberFull, kAmberLow},
    {ChordSeq::kType, 14, 14, kAmberFull, kAmberLow},      {ChordSeq::kFamily, 7, 7, kRedFull, kRedLow},
    {ChordSeq::kInversion, 7, 6, kAmberFull, kAmberLow},   {ChordSeq::kSpacing, 7, 7, kAmberFull, kAmberLow},
    {ChordSeq::kOctaveOffset, 4, 4, kGreenFull, kGreenLow}};
constexpr unsigned kNumChordParts = std::size(kChordParts);

class ChordPage final : public ColumnPage {
 public:
  bool shows(unsigned id) const override { return std::ranges::count(kChordParts, id, &ChordPart::lane) > 0; }

 private:
  GridColumn column(const Pads& pads, int step, bool playing) const override {
    constexpr int kMostOctaves = 3;
    auto colors = filledWith<GridColumn>(background(playing));
    const unsigned choice = pads.columnOf(step), shown = pads.place.currPart;
    colors[0] = choice >= kNumChordParts ? kPadOff
                : choice == shown        ? kChordParts[choice].lit
                                         : kChordParts[choice].dim;
    const ChordPart& part = kChordParts[shown];
    int value = pads.whole(part.lane, step);
    if (part.lane == ChordSeq::kOctaveOffset) value = std::clamp(value, -kMostOctaves, kMostOctaves);
    // Unsigned arithmetic drops values on both sides. Type 9 is at 14 - 9 = row 5 in the part that
    // starts at 14, while 7 - 9 wraps to a huge row in the other and lights nothing.
    if (const unsigned row = unsigned(part.topValue) - unsigned(value); row < kGridSize) colors[row] = part.lit;
    return colors;
  }

  bool choose(const Pads& pads, GridPad pad) const override {
    const bool chooses = pad.row == 0 && pad.column < kNumChordParts;
    if (chooses) pads.place.currPart = pad.column;
    return chooses;
  }

  void edit(const Pads& pads, int step, GridPad pad) const override {
    const ChordPart& part = kChordParts[pads.place.currPart];
    const ChordSeq& chords = pads.as<ChordSeq>();
    const int value = part.topValue - int(pad.row);
    // Types and families are limited by what exists now, not by the table. With 5 families most is
    // 4: row 2 means 7 - 2 = 5 and is ignored, row 3 sets 4.
    const int most = part.lane == ChordSeq::kType     ? chords.numChordsInCurrFamily(step) - 1
                     : part.lane == ChordSeq::kFamily ? chords.numChordFamilies() - 1
                                                      : part.most;
    if (value <= most) pads.set(part.lane, step, value);
  }
};

constexpr float kArpPerPad = 0.25f;
// Counts a value in pads of 0.25, so 0.6 / 0.25 = 2.4 becomes 2 pads.
int arpPads(float value) { return toWhole(std::round(value / kArpPerPad)); }
GridColumn arpColumn(const Pads&, float value, bool playing) {
  return barFromMiddle(arpPads(value), kAmberFull, playing ? kYellowFull : kPadOff, kAmberLow);
}
float arpValue(const Pads&, unsigned row, float now) {
  return float(barFromMiddleForRow(row, arpPads(now))) * kArpPerPad;
}

constexpr ChordPage kChords{};
constexpr GridPage kNoKeyboard{};
constexpr LanePage kArpeggios(ChordSeq::kArpStepValue, arpColumn, arpValue, LanePage::Knob{kNsDivideID, 1, 16});

class ChordSeqGrid final : public MonoNoteGrid {
 public:
  const GridPage& page(const Pads& pads, unsigned number) const override {
    const bool arpeggiates = number == kDividePage && pads.whole(ChordSeq::kArpMode) != ChordSeq::kGateDivide;
    return arpeggiates ? kArpeggios : MonoNoteGrid::page(pads, number);
  }
  // The choice in page depends on this parameter, so a change of it can put another page in place.
  bool choosesPages(unsigned paramId) const override { return paramId == ChordSeq::kArpMode; }
  bool movePart(ModuleRemoteInfo& place, int by) const override {
    return move(place.currPart, by, 0, kNumChordParts - 1);
  }
  TwoColors partColors(const ModuleRemoteInfo& place) const override {
    if (place.currPage != kEditPage) return {};
    const PadColor color = kChordParts[place.currPart].lit;
    // Parts 0 to 3 light the second color and 4 to 6 the first, since 7 / 2 is 3.
    return place.currPart <= kNumChordParts / 2 ? TwoColors{kPadOff, color} : TwoColors{color, kPadOff};
  }

 private:
  const GridPage& editPage() const override { return kChords; }
  const GridPage& playPage() const override { return kNoKeyboard; }
  bool inverts() const override { return false; }
};
constexpr ChordSeqGrid kChordSeqGrid{};

}  // namespace

const SequencerGrid& ChordSeq::gridPages() const { return kChordSeqGrid; }

}  // namespace quarlo_module
