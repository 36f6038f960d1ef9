/*
 * Carries presses, knob turns, new steps and parameter changes between a pad controller and a
 * sequencer. The handlers at the end bundle sequencer, surface and place into a Pads, let
 * gridPages() find the page for the place's currPage, and leave the work to that page. Pages and
 * grids are constant objects without state of their own; what changes lies in the sequencer's
 * parameters or in the controller's ModuleRemoteInfo. A press may move the place to another page,
 * after which pageWasChosen() runs and the pads are redrawn as a whole.
 */
#include "model/modules/sequencers/grid/sequencer_grid.h"

#include "model/modules/sequencers/grid_rows.h"
#include "model/rack/module/remote_surface.h"

namespace quarlo_module {

using namespace music;

// Start, end and skips ------------------------------------------------------------------------------------------------

namespace {

// Thirty-two steps twice. Above, a press sets the end, and another while that is held the start; below, it skips.
class StartEndPage final : public GridPage {
 public:
  GridColors paint(const Pads& pads) const override {
    GridColors colors;
    for (unsigned step = 0; step < kSteps; ++step) {
      colors[step] = markerColor(pads, int(step), kPadOff);
      colors[kSteps + step] = skipColor(pads, int(step), kPadOff);
    }
    return colors;
  }
  bool shows(unsigned id) const override { return isOneOf(id, {kSeqStartStepID, kSeqEndStepID, kSeqStepSkipValueID}); }

  void press(const Pads& pads, GridPad pad) const override {
    // Pads 8 and 40 both mean step 8.
    const int step = int(pad.index() % kSteps);
    pads.seq.autoAdjustSeqLength(step);
    if (pad.index() >= kSteps) return pads.set(kSeqStepSkipValueID, step, int(!pads.whole(kSeqStepSkipValueID, step)));
    // Holding pad 15 and pressing pad 4 gives end 15 and start 4. The second pad is not
    // remembered, so further presses go on moving the start for as long as the first is held.
    if (pads.place.heldMarker) return pads.set(kSeqStartStepID, 0, step);
    pads.place.heldMarker = pad.index();
    pads.setIfOther(kSeqEndStepID, step);
  }
  void release(const Pads& pads, GridPad pad) const override {
    // Letting go of a pad that set the start changes nothing; the hold ends with the pad that set
    // the end.
    if (pads.place.heldMarker == pad.index()) pads.place.heldMarker.reset();
  }

  void showStep(const Pads& pads, int previous, int step) const override {
    // The old step goes first: if both are the same, the new light would otherwise be put out
    // again.
    show(pads, previous, kPadOff);
    show(pads, step, kYellowFull);
  }

 private:
  static constexpr unsigned kSteps = kGridPads / 2;

  static unsigned markerColor(const Pads& pads, int step, PadColor otherwise) {
    const bool start = step == pads.whole(kSeqStartStepID), end = step == pads.whole(kSeqEndStepID);
    return start && end ? kAmberFull : start ? kGreenFull : end ? kRedFull : otherwise;
  }
  static unsigned skipColor(const Pads& pads, int step, PadColor otherwise) {
    return pads.whole(kSeqStepSkipValueID, step) ? kAmberFull : otherwise;
  }
  static void show(const Pads& pads, int step, PadColor otherwise) {
    // The cast turns -1 into a huge number, so one test drops both a step that does not exist and
    // those past the thirty-two shown.
    if (unsigned(step) >= kSteps) return;
    const GridPad marker = GridPad::at(unsigned(step)), skip = GridPad::at(kSteps + unsigned(step));
    // The passing light only replaces `otherwise`: start, end and skips keep their colours while
    // steps go by, and a plain pad returns to dark.
    pads.grid.updateGridBtn(marker.row, marker.column, markerColor(pads, step, otherwise));
    pads.grid.updateGridBtn(skip.row, skip.column, skipColor(pads, step, otherwise));
  }
};

}  // namespace

// The controls --------------------------------------------------------------------------------------------------------

namespace {

constexpr unsigned kDirectionRow = 0, kFirstRateRow = 1, kLastRateRow = 2, kCommandRow = 3;

struct DimAndLit {
  PadColor dim, lit;
};
constexpr DimAndLit kRedPad{kRedLow, kRedFull}, kGreenPad{kGreenLow, kGreenFull}, kAmberPad{kAmberLow, kAmberFull};
// Indexed by the value of kSeqDirectionID, which is also the column of the pad.
constexpr DimAndLit kDirectionPads[] = {kGreenPad, kRedPad, kAmberPad, kAmberPad, kRedPad};

struct CommandPad {
  unsigned paramId;
  DimAndLit colors;
  unsigned needs = 0;
};
// Indexed by column. Entries without `needs` work on any controls page, the others only if the
// page was built with their bit.
constexpr CommandPad kCommandPads[kGridSize] = {{kSeqGenerateNowID, kRedPad, SeqCtlPage::kGenerates},
                                                {kNsEvolveXID, kGreenPad, SeqCtlPage::kGenerates},
                                                {kNsEvolveYID, kGreenPad, SeqCtlPage::kGenerates},
                                                {kNsEvolveZID, kGreenPad, SeqCtlPage::kGenerates},
                                                {kSeqDoubleSeqID, kRedPad},
                                                {kSeqShiftLeftID, kAmberPad},
                                                {kSeqShiftRightID, kAmberPad},
                                                {kSeqInvertID, {kYellowFull, kRedFull}, SeqCtlPage::kInverts}};

}  // namespace

GridColors SeqCtlPage::paint(const Pads& pads) const {
  GridColors colors = GridPage::paint(pads);
  for (unsigned i = 0; i < std::size(kDirectionPads); ++i)
    colors[GridPad{kDirectionRow, i}.index()] =
        int(i) == pads.whole(kSeqDirectionID) ? kDirectionPads[i].lit : kDirectionPads[i].dim;
  for (unsigned i = 0; i < kGridSize; ++i) {
    colors[GridPad{kFirstRateRow, i}.index()] = colors[GridPad{kLastRateRow, i}.index()] = kAmberLow;
    // A bit that is needed but not granted survives the mask: with kGenerates alone, the invert
    // pad gives 2 & ~1 = 2 and gets no colour.
    if (!(kCommandPads[i].needs & ~commands_)) colors[GridPad{kCommandRow, i}.index()] = kCommandPads[i].colors.dim;
  }
  // Comes last because the rate rows have just been filled with amber, which the current rate has
  // to cover.
  const GridPlace rate = getRowAndColForSeqRate(pads.whole(kSeqClockDivModeID));
  colors[GridPad{unsigned(rate.row), unsigned(rate.column)}.index()] = kRedFull;
  return colors;
}

void SeqCtlPage::press(const Pads& pads, GridPad pad) const {
  // Columns past the table stand for no direction; without the test they would store a number that
  // paint() has no pad for.
  if (pad.row == kDirectionRow && pad.column < std::size(kDirectionPads))
    pads.set(kSeqDirectionID, 0, int(pad.column), Origin::kController);
  if (pad.row == kFirstRateRow || pad.row == kLastRateRow)
    pads.set(kSeqClockDivModeID, 0, clockDivForRowAndCol(int(pad.row), int(pad.column)), Origin::kController);
  // Passed on from any row, since command() checks the row itself.
  command(pads, pad, true);
}

void SeqCtlPage::command(const Pads& pads, GridPad pad, bool pressed) const {
  const CommandPad& command = kCommandPads[pad.column];
  if (pad.row != kCommandRow || command.needs & ~commands_) return;
  // A press writes 1 and the release 0, so both have to arrive here.
  pads.set(command.paramId, 0, int(pressed), Origin::kController);
  // Set directly because paint() shows a command pad dim whether it is held or not. The pictures
  // that gr_HandleGridButton() compares before and after the press therefore do not differ here,
  // and the light stays until the release.
  pads.grid.updateGridBtn(pad.row, pad.column, pressed ? command.colors.lit : command.colors.dim);
}

// The menu ------------------------------------------------------------------------------------------------------------

GridColors MenuPage::paint(const Pads& pads) const {
  GridColors colors = GridPage::paint(pads);
  for (const Entry& entry : entries_) colors[entry.pad.index()] = entry.color;
  return colors;
}

void MenuPage::press(const Pads& pads, GridPad pad) const {
  const auto entry = std::ranges::find(entries_, pad, &Entry::pad);
  if (entry == entries_.end()) return;
  // Only the place changes here. Sequencer::gr_HandleGridButton() sees the new number, calls
  // pageWasChosen() and has the pads redrawn.
  pads.place.currPage = entry->page;
  if (entry->turn >= 0) pads.place.setPageButtonState(pad.row, unsigned(entry->turn));
}

// Between the pages ---------------------------------------------------------------------------------------------------

namespace {
constexpr MenuPage::Entry kPlainMenuEntries[] = {
    {{0, 7}, kRedFull, kEditPage, 0}, {{2, 7}, kYellowFull, kStartEndPage}, {{3, 7}, kRedLow, kSeqCtlPage}};
constexpr MenuPage kPlainMenu(kPlainMenuEntries);
constexpr GridPage kDarkPage{};
constexpr StartEndPage kStartEnd{};
constexpr SeqCtlPage kPlainControls(0);
constexpr SequencerGrid kPlainSequencerGrid{};
}  // namespace

const GridPage& SequencerGrid::page(const Pads&, unsigned number) const {
  if (number == kStartEndPage) return kStartEnd;
  if (number == kSeqCtlPage) return kPlainControls;
  // An unknown number gives a dark page, so callers always have a page to work with. The pages are
  // static, which keeps the reference valid.
  return number == kMenuPage ? kPlainMenu : kDarkPage;
}

const char* SequencerGrid::title(unsigned page) const {
  // The position is the page number: the nulls hold places 13 and 14 and keep the probability page
  // at 15.
  constexpr const char* kTitles[] = {
      "EDIT",     "PLAY",   "START/END, SKIP", "SEQ CONTROLS", "GATE",     "VELOCITY", "DIVIDE", "RND JUMP",
      "STEP LEN", "GROOVE", "STEP REPEAT",     "PITCH GLIDE",  "ALT EDIT", nullptr,    nullptr,  "PROBABILITY"};
  return page < std::size(kTitles) ? kTitles[page] : nullptr;
}

bool SequencerGrid::sceneButton(const Pads& pads, unsigned scene) const {
  // The first scene buttons bear the numbers of their pages. The later ones answer false, and the
  // caller then leaves the page as it is.
  if (scene <= kSeqCtlPage) pads.place.currPage = scene;
  return scene <= kSeqCtlPage;
}

void SequencerGrid::command(const Pads& pads, unsigned scene) const {
  enum { kDouble = 3, kRandomize = 7 };
  if (scene == kDouble) pads.seq.doubleSequence();
  if (scene == kRandomize) pads.seq.randomize();
}

bool SequencerGrid::move(unsigned& place, int by, unsigned first, unsigned last) {
  // The limit is tested before the move, which holds the place between first and last only for
  // steps of one. At a limit it stays untouched.
  if (by > 0 ? place >= last : place <= first) return false;
  // For -1 the cast gives the largest unsigned number, and the sum wraps round: 2 becomes 1.
  place += unsigned(by);
  return true;
}

// The lit button tells the half, green the outermost section: 0 to 3 give {green, off}, {amber,
// off}, {off, amber} and {off, green}.
SequencerGrid::TwoColors SequencerGrid::colorsOfSection(unsigned section) {
  const unsigned color = section == 0 || section == kLastSection ? kGreenFull : kAmberFull;
  return section <= kLastSection / 2 ? TwoColors{color, kPadOff} : TwoColors{kPadOff, color};
}

SequencerGrid::TwoColors SequencerGrid::sectionColors(const ModuleRemoteInfo& place) const {
  return place.currPage == kEditPage || isLanePage(place.currPage) ? colorsOfSection(place.currSection) : TwoColors{};
}

// What a controller asks of a sequencer -------------------------------------------------------------------------------

const SequencerGrid& Sequencer::gridPages() const { return kPlainSequencerGrid; }

// For callers that look up the place through getModuleRemoteInfo(). The overload below takes the
// one that the surface reports, and its surface must not be null.
static Pads padsOf(Sequencer& seq, GridSurface& grid, ModuleRemoteInfo& place) {
  return {seq, grid, place, seq.gridPages().section(place)};
}
static Pads padsOf(Sequencer& seq, GridSurface* grid) { return padsOf(seq, *grid, grid->place()); }
// Goes by currPage at the moment of the call; a reference taken before a press still means the old
// page after it.
static const GridPage& pageOf(const Pads& pads) { return pads.seq.gridPages().page(pads, pads.place.currPage); }

ModuleRemoteInfo* Sequencer::createModuleRemoteInfo(RemoteSurface* manager) {
  ModuleRemoteInfo* info = StandardModule::createModuleRemoteInfo(manager);
  // The first part need not be 0: MonoNoteGrid starts at DegreePage::kMiddlePart and lets nobody
  // go below 1.
  if (manager->isGridCtlr()) info->currPart = gridPages().firstPart();
  return info;
}

void Sequencer::setRemoteManagerFocused(RemoteSurface* manager, bool focused) {
  StandardModule::setRemoteManagerFocused(manager, focused);
  // A surface without pads gives null here and needs no more than the base class has done.
  if (GridSurface* grid = manager->asGrid())
    gridPages().focusChanged(padsOf(*this, *grid, *getModuleRemoteInfo(manager)), focused);
}

unsigned Sequencer::getNumSectionsForPageRemote(unsigned pageSize, const PageRemote& page) const {
  // 40 steps in pages of 16 make 2 sections, and 10 steps still make 1. A page size of 0 is caught
  // before the division.
  return page.isSectioned() && pageSize ? std::max(1u, unsigned(seqSize()) / pageSize) : 1;
}

void Sequencer::gr_UpdateFullGrid(GridSurface* grid, GridColors& colors) {
  const Pads pads = padsOf(*this, grid);
  colors = pageOf(pads).paint(pads);
}

void Sequencer::gr_GetSceneColors(GridSurface* grid, GridColumn& colors) {
  constexpr struct {
    GridPageNum page;
    unsigned scene;
    PadColor color;
  } kLaterPages[] = {{kStepLenPage, 4, kRedFull},      {kGroovePage, 5, kRedFull},  {kStepRepeatPage, 6, kRedFull},
                     {kPitchGlidePage, 7, kAmberFull}, {kAltEditPage, 0, kRedFull}, {kProbabilityPage, 7, kRedFull},
                     {kSemitonePage, 3, kRedFull}};
  const unsigned page = grid->place().currPage;
  // Low page numbers are also button numbers. Pages that share a button with another find it in
  // the table, with a colour that tells them apart: button 4 is green for gates and red for step
  // lengths.
  if (page < colors.size()) colors[page] = kGreenFull;
  for (const auto& later : kLaterPages)
    if (later.page == page) colors[later.scene] = later.color;
}

GridHooks::TwoColors Sequencer::gr_GetPartColors(GridSurface* grid) { return gridPages().partColors(grid->place()); }

GridHooks::TwoColors Sequencer::gr_GetSectionColors(GridSurface* grid) {
  return gridPages().sectionColors(grid->place());
}

bool Sequencer::movePart(GridSurface* grid, int by) { return gridPages().movePart(grid->place(), by); }

bool Sequencer::moveSection(GridSurface* grid, int by) { return gridPages().moveSection(grid->place(), by); }

int Sequencer::gr_currSection(GridSurface* grid) const { return int(gridPages().section(grid->place())); }

String* Sequencer::gr_currRackEditPageDesc(GridSurface* grid) const {
  const char* title = gridPages().title(grid->place().currPage);
  return title ? String::newFromCString(mm(), title) : nullptr;
}

bool Sequencer::gr_SetEditPage(GridSurface* grid, unsigned page) {
  // Stored first, since pageWasChosen() reads the number from the place.
  grid->place().currPage = page;
  gridPages().pageWasChosen(padsOf(*this, grid));
  return true;
}

void Sequencer::gr_HandleGridButton(GridSurface* grid, GridPad pad, bool pressed, float) {
  const Pads pads = padsOf(*this, grid);
  const GridPage& page = pageOf(pads);
  if (!pressed) return page.release(pads, pad);
  // Copies, because press() may change the very place that `pads` refers to.
  const unsigned number = pads.place.currPage, part = pads.place.currPart, altPart = pads.place.altPart;
  const GridColors before = page.paint(pads);
  page.press(pads, pad);
  if (pads.place.currPage != number) gridPages().pageWasChosen(pads);
  // `page` is still the page from before the press, so after a move its picture would no longer
  // fit. Only if the place has stayed the same can the two pictures be compared.
  if (pads.place.currPage != number || pads.place.currPart != part || pads.place.altPart != altPart)
    return grid->updateFullGridForRackEditMode();
  grid->updateChangedPads(before, page.paint(pads));
}

bool Sequencer::gr_HandleSceneButton(GridSurface* grid, unsigned row, bool pressed) {
  if (!pressed) return false;
  const Pads pads = padsOf(*this, grid);
  if (grid->getTopButtonState(GridSurface::kActionButton)) {
    gridPages().command(pads, row);
    setSessionChanged();
    // A command changes the sequence but chooses no page, hence false.
    return false;
  }
  if (!gridPages().sceneButton(pads, row)) return false;
  gridPages().pageWasChosen(pads);
  return true;
}

void Sequencer::gr_HandleGridKnob(GridSurface* grid, unsigned knob, unsigned value, bool relative) {
  const Pads pads = padsOf(*this, grid);
  pageOf(pads).turn(pads, knob, value, relative);
}

void Sequencer::gr_UpdateRemoteForParamChange(RemoteSurface* manager, const ParamChange& change) {
  GridSurface* grid = manager->asGrid();
  if (grid->getMode() != GridMode::kRackEdit) return;
  const Pads pads = padsOf(*this, *grid, *getModuleRemoteInfo(manager));
  // Size and randomizing redraw whatever page is up. Other parameters do so only if the grid picks
  // its pages by them or the current page says that it shows them.
  if (change.paramId == kSeqSizeID || change.paramId == kSeqRandomizeID || gridPages().choosesPages(change.paramId) ||
      pageOf(pads).shows(change.paramId))
    grid->setNeedFullRackEditModeUpdate();
}

// The light of a step that could not be shown goes out with the next one that can.
void Sequencer::gr_UpdateGridForNewStep(RemoteSurface* manager, int previous, unsigned step) {
  GridSurface* grid = manager->asGrid();
  if (grid->getMode() != GridMode::kRackEdit) return;
  const Pads pads = padsOf(*this, grid);
  const GridPage& page = pageOf(pads);
  // Stands before the throttle test because pages do more than light pads here: a held eraser on
  // the keyboard has to catch steps whose light is left out.
  page.stepBegins(pads, int(step));
  int& lastShown = pads.place.prevNonThrottledStep;
  // -1 means that no light is waiting to go out. If the move from 4 to 5 is throttled, 4 is kept;
  // the move to 6 then calls showStep() with 4 and 6 and resets to -1. Passing 5 instead would
  // leave 4 lit.
  if (lastShown < 0) lastShown = previous;
  if (!grid->needToThrottle()) page.showStep(pads, std::exchange(lastShown, -1), int(step));
}

}  // namespace quarlo_module
