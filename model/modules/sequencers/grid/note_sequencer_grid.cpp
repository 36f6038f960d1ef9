/*
 * Gives the lanes of a note sequencer their pad pages and decides which page a scene button leads
 * to. A table ties a page number to its lane: how a value becomes a column of pads, how a pressed
 * row becomes a value, and which edit modes the module takes on with it. page() looks there before
 * it falls back on the plain sequencer's pages. The pages themselves are constant; where a
 * controller stands is kept in pads.place, and currPage has to be stored there before
 * pageWasChosen() reads it.
 */
#include "model/modules/sequencers/grid/note_sequencer_grid.h"

#include <cmath>

#include "model/modules/sequencers/note_sequencer.h"

namespace quarlo_module {

using namespace music;

namespace {

constexpr int kRows = int(kGridSize);

// Step lengths: whole factors, or places in the table of musical lengths.
constexpr int kLengthOfRow[kGridSize] = {14, 13, 12, 11, 9, 7, 6, 2};
// The way back from kLengthOfRow, with lengths that have no row sent to a neighbour: 9 stands at
// index 8 and gives row 4, whose length is 9; 8 shows on row 4 too, and 15 and 16 share row 0 with
// 14.
constexpr int kRowOfLength[] = {7, 7, 7, 7, 6, 6, 5, 4, 4, 3, 3, 2, 1, 0, 0, 0};  // from 1

GridColumn stepLenColumn(const Pads& pads, float value, bool playing) {
  const int length = toWhole(value);
  const bool inTable = length >= 1 && length <= int(std::size(kRowOfLength));
  // By factor, a length of 3 goes to row 8 - 3 = 5 and anything above 8 to the top row. In the
  // other mode the bounds are tested before the look-up, so a length outside 1 to 16 lands on the
  // top row as well.
  const int row = pads.whole(kNsStepLengthModeID) == kStepLengthByFactor ? kRows - std::clamp(length, 1, kRows)
                  : inTable                                              ? kRowOfLength[length - 1]
                                                                         : 0;
  return markAtRow(row, playing ? kRedFull : kAmberFull);
}
float stepLenValue(const Pads& pads, unsigned row, float) {
  return float(pads.whole(kNsStepLengthModeID) == kStepLengthByFactor ? kRows - int(row) : kLengthOfRow[row]);
}

constexpr float kGroovePerPad = 0.125f;
// Whole pads from the middle, -4 to 4: 0.3 / 0.125 is 2.4 and gives 2, while 0.8 is first cut to
// 0.5 and gives 4.
int groovePads(float groove) { return toWhole(std::round(limitValue(groove, -0.5f, 0.5f) / kGroovePerPad)); }
GridColumn grooveColumn(const Pads&, float groove, bool playing) {
  return barFromMiddle(groovePads(groove), playing ? kAmberFull : kGreenFull, playing ? kYellowFull : kPadOff,
                       kGreenLow);
}
// The row alone does not settle the value: the bar as it now stands goes in too. The pads that
// come back are scaled to a groove, 3 of them being 0.375.
float grooveValue(const Pads&, unsigned row, float now) {
  return float(barFromMiddleForRow(row, groovePads(now))) * kGroovePerPad;
}

// A count from 1 to 8, in four colours that repeat.
template <PadColor kPlaying, PadColor... kByRow>
GridColumn countColumn(const Pads&, float count, bool playing) {
  constexpr PadColor kColors[] = {kByRow...};
  GridColumn column;
  for (unsigned row = 0; row < kGridSize; ++row) {
    // Fills from the bottom: a count of 3 lights rows 5, 6 and 7, and anything from 8 up lights
    // the whole column.
    const bool lit = count >= float(kGridSize - row);
    column[row] = playing ? (lit ? kPlaying : kYellowFull) : lit ? kColors[row % std::size(kColors)] : kPadOff;
  }
  return column;
}
float countValue(const Pads&, unsigned row, float) { return float(kGridSize - row); }

// Marks an edit mode that the choice of a page leaves alone; pageWasChosen() tests for it before
// it writes.
constexpr int kAsItIs = -1;
enum ShownTimbre : int { kShowVelocity = 0, kShowProbability = 1, kShowRandomJump = 2, kShowGlide = 7 };

struct LaneRow {
  GridPageNum number;
  LanePage page;
  int timingEditMode, timbreEditMode;
};
// page() hands out references into this table, so it has to live as long as the program.
constexpr LaneRow kLanePages[] = {
    {kGatePage, {kNsGateLenID, LanePage::bar<kGreenLow>, LanePage::gateValue, 0, 1}, kEditGates, kAsItIs},
    {kVelocityPage, {kNsVelocityID, LanePage::bar<kRedLow>, LanePage::barValue, 0, 1}, kAsItIs, kShowVelocity},
    {kDividePage,
     {kNsDivideID, countColumn<kRedFull, kRedFull, kRedLow, kAmberFull, kAmberLow>, countValue, 1, 16},
     kEditDivides,
     kAsItIs},
    {kRandomJumpPage, {kNsRandomJumpID, LanePage::bar<kAmberLow>, LanePage::barValue, 0, 1}, kAsItIs, kShowRandomJump},
    {kStepLenPage, {kNsStepLenID, stepLenColumn, stepLenValue, 1, 16}, kEditStepLengths, kAsItIs},
    {kGroovePage, {kNsGrooveID, grooveColumn, grooveValue, -1, 1}, kEditGroove, kAsItIs},
    {kStepRepeatPage,
     {kNsStepRepeatID, countColumn<kGreenFull, kRedFull, kRedLow, kGreenFull, kGreenLow>, countValue, 1, 8},
     kEditRepeats,
     kAsItIs},
    {kPitchGlidePage,
     {kMnPitchGlideID, LanePage::bar<kYellowFull>, LanePage::barValue, 0, 1},
     kEditDivides,
     kShowGlide},
    {kProbabilityPage,
     {kNsProbabilityID, LanePage::bar<kGreenLow>, LanePage::barValue, 0, 1},
     kAsItIs,
     kShowProbability}};

// Null for a page that edits no lane, so callers must test the answer.
const LaneRow* laneRowOf(unsigned page) {
  const auto found = std::ranges::find(kLanePages, GridPageNum(page), &LaneRow::number);
  return found == std::end(kLanePages) ? nullptr : found;
}

// A keyboard that transposes the sequence.
class SemitonePage final : public GridPage {
 public:
  GridColors paint(const Pads& pads) const override {
    GridColors colors = keyboardColors();
    // An offset whose key lies beyond the pads gets no mark, and the plain keyboard stays.
    if (const auto pad = padForKey(kMiddleGridKey + pads.whole(kNsSemitoneOffsetID))) colors[pad->index()] = kRedFull;
    return colors;
  }
  bool shows(unsigned id) const override { return id == kNsSemitoneOffsetID; }
  void press(const Pads& pads, GridPad pad) const override {
    // The reverse of paint(): the middle key gives 0, the key numbered one higher gives 1. A pad
    // without a key changes nothing.
    if (const auto key = keyAtPad(pad)) pads.set(kNsSemitoneOffsetID, 0, *key - kMiddleGridKey);
  }
};

// The last number is a place in pagesOfScene() for the pad's row: step lengths stand second for
// scene 4, hence 1.
constexpr MenuPage::Entry kNoteMenuEntries[] = {
    {{0, 7}, kRedFull, kEditPage, 0},        {{1, 7}, kAmberLow, kPlayPage},
    {{2, 7}, kYellowFull, kStartEndPage},    {{3, 7}, kRedLow, kSeqCtlPage},
    {{4, 7}, kGreenFull, kGatePage, 0},      {{5, 7}, kGreenLow, kVelocityPage, 0},
    {{6, 7}, kAmberFull, kDividePage, 0},    {{7, 7}, kYellowFull, kRandomJumpPage, 0},
    {{0, 6}, kPadOff, kAltEditPage, 1},      {{4, 6}, kRedLow, kStepLenPage, 1},
    {{5, 6}, kYellowFull, kGroovePage, 1},   {{6, 6}, kRedFull, kStepRepeatPage, 1},
    {{7, 6}, kGreenFull, kPitchGlidePage, 1}};
constexpr MenuPage kNoteMenu(kNoteMenuEntries);
constexpr SemitonePage kSemitones{};
constexpr SeqCtlPage kNoteControls(SeqCtlPage::kGenerates);
constexpr NoteSequencerGrid kNoteSequencerGrid{};

}  // namespace

const SequencerGrid& NoteSequencer::gridPages() const { return kNoteSequencerGrid; }

const GridPage& NoteSequencerGrid::page(const Pads& pads, unsigned number) const {
  // Pitch glide is the one lane checked against the module. Without that parameter its number
  // falls through to the base class, which answers with a dark page instead of a lane with nothing
  // behind it.
  const bool hasLane = number != kPitchGlidePage || pads.seq.getModuleMeta()->getParamMetaForParamId(kMnPitchGlideID);
  if (const LaneRow* lane = laneRowOf(number); lane && hasLane) return lane->page;
  if (number == kSemitonePage) return kSemitones;
  if (number == kSeqCtlPage) return kNoteControls;
  return number == kMenuPage ? kNoteMenu : SequencerGrid::page(pads, number);
}

std::span<const GridPageNum> NoteSequencerGrid::pagesOfScene(unsigned scene) const {
  static constexpr GridPageNum kPages[kGridSize][2] = {{kEditPage},
                                                       {kPlayPage},
                                                       {kStartEndPage},
                                                       {kSeqCtlPage, kSemitonePage},
                                                       {kGatePage, kStepLenPage},
                                                       {kVelocityPage, kGroovePage},
                                                       {kDividePage, kStepRepeatPage},
                                                       {kRandomJumpPage, kProbabilityPage}};
  // The first three rows fill just one of their two places. The shorter span hides the second,
  // which would otherwise read as page 0. The table is static because the span outlives the call.
  return {kPages[scene], scene < kSeqCtlPage ? 1u : 2u};
}

bool NoteSequencerGrid::sceneButton(const Pads& pads, unsigned scene) const {
  const auto pages = pagesOfScene(scene);
  const auto current = std::ranges::find(pages, GridPageNum(pads.place.currPage));
  // On one of its own pages the button steps on: from gates (0 + 1) % 2 = 1 to step lengths, from
  // there (1 + 1) % 2 = 0 back to gates. From elsewhere it takes the stored turn, which the modulo
  // brings into range where a type offers fewer pages.
  const size_t turn =
      (current == pages.end() ? pads.place.getPageButtonState(scene) : size_t(current - pages.begin()) + 1) %
      pages.size();
  pads.place.setPageButtonState(scene, unsigned(turn));
  pads.place.currPage = pages[turn];
  return true;
}

void NoteSequencerGrid::command(const Pads& pads, unsigned scene) const {
  enum { kShiftLeft = 4, kShiftRight = 5, kInvert = 6 };
  if (scene == kShiftLeft) pads.seq.shiftAllStepsLeft();
  if (scene == kShiftRight) pads.seq.shiftAllStepsRight();
  if (scene == kInvert) pads.seq.invertAllPitches();
  // The base class adds doubling on 3 and randomizing on 7, numbers not used above, so no button
  // does two things.
  SequencerGrid::command(pads, scene);
}

void NoteSequencerGrid::pageWasChosen(const Pads& pads) const {
  // kAltEditPage has no row in the table and borrows that of the divides, so choosing it sets the
  // timing mode to kEditDivides.
  const LaneRow* lane = laneRowOf(pads.place.currPage == kAltEditPage ? unsigned(kDividePage) : pads.place.currPage);
  if (lane && lane->timingEditMode != kAsItIs) pads.setIfOther(kNsTimingEditModeID, lane->timingEditMode);
  if (lane && lane->timbreEditMode != kAsItIs) pads.setIfOther(kNsTimbreEditModeID, lane->timbreEditMode);
}

// Off the play page this switches recording off, where armWithFocus() would leave everything as it
// was.
void NoteSequencerGrid::armOnPlayPage(const Pads& pads) {
  pads.place.currPage == kPlayPage ? armWithFocus(pads, true) : pads.setIfOther(kSeqRecOnID, 0);
}

void NoteSequencerGrid::armWithFocus(const Pads& pads, bool focused) {
  if (pads.place.currPage != kPlayPage) return;
  pads.place.resetTrackErasers();
  // The mode goes in before recording is switched on, so that recording does not start in another
  // mode. Losing the focus clears the recording flag but keeps the mode.
  if (focused) pads.setIfOther(kSeqRecModeID, kRealtimeRecording);
  pads.setIfOther(kSeqRecOnID, focused);
}

}  // namespace quarlo_module
