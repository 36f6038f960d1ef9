/*
 * Gives the drum sequencer its pages on the pad grid: hits of four tracks, velocities of one, pads
 * to play with erasers, and controls with mutes. A hit is a velocity other than 0 in the track's
 * lane, so the pages share the same values and need no separate on and off state. paint draws a
 * page at rest, and showStep changes single pads as the playing step moves. DrumSeqGrid picks the
 * page and keeps one section for the hits and another for the pages of columns.
 */
#include "model/modules/sequencers/drum/drum_seq.h"
#include "model/modules/sequencers/grid/note_sequencer_grid.h"
#include "model/modules/sequencers/grid_rows.h"

namespace quarlo_module {

using namespace music;

namespace {

float hitAt(const Pads& pads, int track, int step) { return pads.real(DrumSeq::velocityParamIdForTrack(track), step); }
bool isTrackMuted(const Pads& pads, int track) { return pads.whole(DrumSeq::kTrackMute, track); }

// Four tracks of sixteen steps, each on two rows.
class HitsPage final : public GridPage {
 public:
  // Four parts of four tracks reach 16 tracks, and two sections of sixteen steps reach 32 steps.
  static constexpr unsigned kLastPart = 3, kLastSection = 1;

  GridColors paint(const Pads& pads) const override {
    GridColors colors;
    for (unsigned i = 0; i < kGridPads; ++i) colors[i] = colorAt(pads, i, false);
    return colors;
  }
  bool shows(unsigned id) const override { return DrumSeq::trackOfLane(id) >= 0; }

  // Toggles the hit. A new one gets the default velocity, and clearing one loses the velocity it
  // had. The sequence length is adjusted to the step before the value is written.
  void press(const Pads& pads, GridPad pad) const override {
    const int track = trackAt(pads, pad.index()), step = stepAt(pads, pad.index());
    pads.seq.autoAdjustSeqLength(step);
    pads.set(DrumSeq::velocityParamIdForTrack(track), step,
             hitAt(pads, track, step) != 0 ? 0.f : pads.real(DrumSeq::kDefaultVelocity));
  }

  // Repaints just the pads of the step that ends and the step that begins, the first to take the
  // playing color away again. With four tracks that is at most eight pads.
  void showStep(const Pads& pads, int previous, int step) const override {
    for (unsigned i = 0; i < kGridPads; ++i)
      if (const int own = stepAt(pads, i); own == previous || own == step)
        pads.grid.updateGridBtn(GridPad::at(i).row, GridPad::at(i).column, colorAt(pads, i, own == step));
  }

 private:
  static constexpr unsigned kSteps = 16, kTracks = kGridPads / kSteps;
  // Pad 35 in part 2 is track 4 * 2 + 35 / 16 = 10, and in section 1 it is step 16 + 35 % 16 = 19.
  static int trackAt(const Pads& pads, unsigned pad) { return int(kTracks * pads.place.currPart + pad / kSteps); }
  static int stepAt(const Pads& pads, unsigned pad) { return int(kSteps * pads.place.currSection + pad % kSteps); }

  // At rest, odd and even tracks differ in color, which tells apart the pairs of rows. While the
  // step plays, a hit is red on either.
  static unsigned colorAt(const Pads& pads, unsigned pad, bool playing) {
    const int track = trackAt(pads, pad);
    if (hitAt(pads, track, stepAt(pads, pad)) == 0) return playing ? kYellowFull : kPadOff;
    return playing ? kRedFull : track % 2 ? kAmberLow : kRedLow;
  }
};

// The velocities of one track, which the top row chooses among the part's eight.
class TrackPage final : public ColumnPage {
 public:
  static constexpr unsigned kLastPart = 1;
  bool shows(unsigned id) const override { return DrumSeq::trackOfLane(id) >= 0; }

 private:
  // Part 1 with altPart 3 is track 8 + 3 = 11. There is no track if fewer are active, and callers
  // have to allow for that.
  static std::optional<int> trackOf(const Pads& pads) {
    const int track = int(kGridSize * pads.place.currPart + pads.place.altPart);
    return track < pads.as<DrumSeq>().getNumActiveTracks() ? std::optional(track) : std::nullopt;
  }

  GridColumn column(const Pads& pads, int step, bool playing) const override {
    const auto track = trackOf(pads);
    const float velocity = track ? hitAt(pads, *track, step) : 0;
    GridColumn colors;
    colors[0] = pads.columnOf(step) == pads.place.altPart ? kGreenFull : kAmberLow;
    for (unsigned row = 1; row < kGridSize; ++row) {
      // A row is lit once the velocity exceeds the value of the pad below it, so a velocity
      // between two pads lights the upper one. Below the last row the limit is 0, and the faintest
      // hit still shows.
      const float padBelow = row + 1 < kGridSize ? zeroToOneValueFor7Row(int(row + 1)) : 0;
      colors[row] = velocity > padBelow ? unsigned(kRedFull) : background(playing);
    }
    return colors;
  }

  // Also true if there is no track, which keeps such a press from edit, where trackOf is
  // dereferenced unchecked.
  bool choose(const Pads& pads, GridPad pad) const override {
    if (pad.row == 0) pads.place.altPart = pad.column;
    return pad.row == 0 || !trackOf(pads);
  }

  void edit(const Pads& pads, int step, GridPad pad) const override {
    const int track = *trackOf(pads);
    const float now = hitAt(pads, track, step), velocity = zeroToOneValueFor7Row(int(pad.row));
    // The lowest pad stands for a velocity above 0, so it needs a second meaning to clear a hit:
    // pressed when the velocity is no higher than its own, it sets 0. From a louder hit it takes
    // two presses, one to lower it and one to clear it.
    const bool clears = pad.row == kGridSize - 1 && now > 0 && now <= velocity;
    pads.set(DrumSeq::velocityParamIdForTrack(track), step, clears ? 0.f : velocity);
  }
};

// The first eight tracks, the loudest pad at the top, and below each its eraser.
class DrumPadsPage final : public PlayedPage {
 public:
  GridColors paint(const Pads&) const override {
    GridColors colors;
    for (unsigned i = 0; i < kGridPads; ++i) {
      const unsigned row = GridPad::at(i).row;
      colors[i] = row == kEraserRow ? kRedLow : row < kGridSize / 2 ? kAmberFull : kAmberLow;
    }
    return colors;
  }

  // An eraser pad sets a flag for its track instead of starting a note. The erasing itself is done
  // by stepBegins as the steps go by.
  void press(const Pads& pads, GridPad pad) const override {
    pads.grid.updateGridBtn(pad.row, pad.column, pad.row == kEraserRow ? kRedFull : kGreenFull);
    if (pad.row == kEraserRow) return pads.place.setTrackEraser(pad.column, true);
    startNote(pads, pad, pads.as<DrumSeq>().getNoteNumForTrack(int(pad.column)), zeroToOneValueForRow(int(pad.row)));
  }
  // Mirrors press: the flag is cleared or the note ended by the same test of the row. Without this
  // a track would go on being erased after the pad was let go.
  void release(const Pads& pads, GridPad pad) const override {
    restore(pads, pad);
    if (pad.row == kEraserRow) return pads.place.setTrackEraser(pad.column, false);
    endNote(pads, pad, zeroToOneValueForRow(int(pad.row)));
  }

  // Clears the hit of the step that begins in each track whose eraser is held, so holding it for a
  // whole round empties the steps that were played.
  void stepBegins(const Pads& pads, int step) const override {
    for (unsigned track = 0; track < kGridSize; ++track)
      if (pads.place.getTrackEraser(track)) pads.set(DrumSeq::velocityParamIdForTrack(int(track)), step, 0.f);
  }
  void showStep(const Pads& pads, int, int step) const override {
    PadSet hits = 0;
    for (unsigned track = 0; track < kGridSize; ++track)
      if (const float velocity = hitAt(pads, int(track), step); velocity != 0 && !isTrackMuted(pads, int(track)))
        hits |= only({std::min(unsigned(getRowForZeroToOneParam(velocity)), kEraserRow - 1), track});
    lightOnly(pads, hits, kGreenFull);
  }

 private:
  static constexpr unsigned kEraserRow = 7;
};

// The controls, with the tracks' mutes below them: those that are open flash with their hits.
class MuteControlsPage final : public SeqCtlPage {
 public:
  constexpr MuteControlsPage() : SeqCtlPage(kGenerates) {}

  // The mutes are painted over the controls, so the base page has to come first.
  GridColors paint(const Pads& pads) const override {
    GridColors colors = SeqCtlPage::paint(pads);
    for (int track = 0; track < DrumSeq::kMaxTracks; ++track)
      colors[padOf(track).index()] = isTrackMuted(pads, track) ? kRedFull : kGreenLow;
    return colors;
  }
  bool shows(unsigned id) const override { return id == DrumSeq::kTrackMute || SeqCtlPage::shows(id); }

  void press(const Pads& pads, GridPad pad) const override {
    // The index becomes an int before the subtraction, so that a pad ahead of the mutes gives a
    // negative track rather than a huge one.
    if (const int track = int(pad.index()) - kFirstMutePad; track >= 0)
      pads.set(DrumSeq::kTrackMute, track, int(!isTrackMuted(pads, track)));
    SeqCtlPage::press(pads, pad);
  }

  // Muted tracks are passed over and keep the red from paint. The others go back to green at a
  // step without a hit, which ends the flash of the step before.
  void showStep(const Pads& pads, int, int step) const override {
    for (int track = 0; track < DrumSeq::kMaxTracks; ++track)
      if (!isTrackMuted(pads, track))
        pads.grid.updateGridBtn(padOf(track).row, padOf(track).column,
                                hitAt(pads, track, step) != 0 ? kAmberFull : kGreenLow);
  }

 private:
  static constexpr int kFirstMutePad = int(kGridPads) - DrumSeq::kMaxTracks;
  static GridPad padOf(int track) { return GridPad::at(unsigned(kFirstMutePad + track)); }
};

constexpr HitsPage kHits{};
constexpr TrackPage kTrackVelocities{};
constexpr DrumPadsPage kDrumPads{};
constexpr MuteControlsPage kMuteControls{};

// The hits have sections of sixteen steps; all pages of columns go by the alternate section.
class DrumSeqGrid final : public NoteSequencerGrid {
 public:
  const GridPage& page(const Pads& pads, unsigned number) const override {
    if (number == kEditPage) return kHits;
    if (number == kAltEditPage) return kTrackVelocities;
    if (number == kPlayPage) return kDrumPads;
    return number == kSeqCtlPage ? kMuteControls : NoteSequencerGrid::page(pads, number);
  }

  // From the gate page the edit scene starts at its first page, the hits, as the button's state is
  // put back to 0 before the base class reads it.
  bool sceneButton(const Pads& pads, unsigned scene) const override {
    if (scene == kEditPage && pads.place.currPage == kGatePage) pads.place.setPageButtonState(scene, 0);
    return NoteSequencerGrid::sceneButton(pads, scene);
  }

  // Its panel has one row for all lanes.
  void pageWasChosen(const Pads& pads) const override {
    enum { kEditProbabilities = 5, kEditRandomJumps = 6 };
    constexpr std::pair<GridPageNum, int> kEditModes[] = {
        {kPlayPage, kEditGates},          {kGatePage, kEditGates},
        {kDividePage, kEditDivides},      {kRandomJumpPage, kEditRandomJumps},
        {kStepLenPage, kEditStepLengths}, {kGroovePage, kEditGroove},
        {kStepRepeatPage, kEditRepeats},  {kProbabilityPage, kEditProbabilities}};
    armOnPlayPage(pads);
    for (const auto& [page, mode] : kEditModes)
      if (page == pads.place.currPage) pads.setIfOther(kNsTimingEditModeID, mode);
  }
  void focusChanged(const Pads& pads, bool focused) const override { armWithFocus(pads, focused); }

  // Pages without parts get an upper limit of 0. The other limits keep currPart within what
  // partColors can look up: 0 to 3 for the hits, 0 or 1 for the velocities.
  bool movePart(ModuleRemoteInfo& place, int by) const override {
    const unsigned page = place.currPage;
    return move(place.currPart, by, 0,
                page == kEditPage      ? HitsPage::kLastPart
                : page == kAltEditPage ? TrackPage::kLastPart
                                       : 0);
  }
  TwoColors partColors(const ModuleRemoteInfo& place) const override {
    constexpr TwoColors kOfFour[] = {
        {kGreenFull, kPadOff}, {kYellowFull, kPadOff}, {kPadOff, kYellowFull}, {kPadOff, kGreenFull}};
    if (place.currPage == kEditPage) return kOfFour[place.currPart];
    return place.currPage == kAltEditPage ? oneOfTwo(place.currPart) : TwoColors{};
  }

  // The two sections are stored apart, so a move on a page of columns leaves the hits where they
  // were. moveSection and sectionColors must choose between them by the same pages as this does.
  unsigned section(const ModuleRemoteInfo& place) const override {
    return hasColumns(place.currPage) ? place.altSection : place.currSection;
  }
  bool moveSection(ModuleRemoteInfo& place, int by) const override {
    if (place.currPage == kEditPage) return move(place.currSection, by, 0, HitsPage::kLastSection);
    return hasColumns(place.currPage) && move(place.altSection, by, 0, kLastSection);
  }
  TwoColors sectionColors(const ModuleRemoteInfo& place) const override {
    if (place.currPage == kEditPage) return oneOfTwo(place.currSection);
    return hasColumns(place.currPage) ? colorsOfSection(place.altSection) : TwoColors{};
  }

 private:
  std::span<const GridPageNum> pagesOfScene(unsigned scene) const override {
    // Static because the returned span only points at the array, which has to outlive the call.
    static constexpr GridPageNum kEditPages[] = {kEditPage, kAltEditPage};
    const auto pages = NoteSequencerGrid::pagesOfScene(scene);
    if (scene == kSeqCtlPage) return pages.first(1);  // its tracks have no semitone offset
    return scene == kEditPage ? kEditPages : pages;
  }
  // The glide page is left out although it is a lane page, so it has no section to move or to
  // color.
  static bool hasColumns(unsigned page) {
    return page == kAltEditPage || (isLanePage(page) && page != kPitchGlidePage);
  }
  static TwoColors oneOfTwo(unsigned which) {
    return {which == 0 ? kGreenFull : kPadOff, which == 1 ? kGreenFull : kPadOff};
  }
};
constexpr DrumSeqGrid kDrumSeqGrid{};

}  // namespace

const SequencerGrid& DrumSeq::gridPages() const { return kDrumSeqGrid; }

}  // namespace quarlo_module
