/*
 * Puts a mono note sequencer on pads and on controllers with knobs. The edit page turns pads into
 * intervals by way of DegreePage, the keyboard plays and records through startNote() and
 * endNote(), and the control page adds the base note to the shared controls. MonoNoteGrid picks
 * the page by number and passes what it doesn't know to NoteSequencerGrid. Pages reach the
 * sequencer through its parameters and recording events, while setupPageRemotes() builds matching
 * lists of knob and button pages.
 */
#include "model/modules/sequencers/grid/mono_note_grid.h"

#include "model/modules/sequencers/mono_note.h"
#include "model/music/grid_keyboard.h"
#include "model/music/scale.h"
#include "model/rack/module/remote_surface.h"

namespace quarlo_module {

using namespace music;

// The keyboard --------------------------------------------------------------------------------------------------------

static constexpr float kPadVelocity = 0.75f;

// The lights of the playing step go out before the pad turns red; the other way round, a pad that
// was lit would get its own colour back over the red.
void KeyboardPage::press(const Pads& pads, GridPad pad) const {
  lightOnly(pads, 0, kRedFull);
  pads.grid.updateGridBtn(pad.row, pad.column, kRedFull);
  const auto key = keyAtPad(pad);
  // A pad without a key is an eraser for as long as it is held: stepBegins() mutes step after step
  // until release() turns it off.
  if (!key) return pads.place.setTrackEraser(0, true);
  // The middle key stands for the base note: with base note 48, the key two above it gives 50,
  // which is then adjusted for recording.
  startNote(pads, pad, gr_adjustNoteNumForRtRec(pads.whole(kNsBaseNoteNumID) + *key - kMiddleGridKey), kPadVelocity);
}

void KeyboardPage::release(const Pads& pads, GridPad pad) const {
  restore(pads, pad);
  // Makes the same test as press(), so that whatever the pad began, a note or the eraser, is what
  // ends here.
  keyAtPad(pad) ? endNote(pads, pad, kPadVelocity) : pads.place.setTrackEraser(0, false);
}

void KeyboardPage::stepBegins(const Pads& pads, int) const {
  // Takes the step that recording would write to, not the one passed in, so erasing and recording
  // agree on their target.
  if (pads.place.getTrackEraser()) erase(pads, pads.as<NoteSequencer>().getStepNumForRealtimeRec());
}

void KeyboardPage::showStep(const Pads& pads, int, int step) const {
  // A muted step passes an empty set, which still puts out the pads of the step before.
  lightOnly(pads, pads.whole(kNsMuteStepID, step) ? 0 : keysOf(pads, step), kRedFull);
}

PlayedPage::PadSet KeyboardPage::padOf(int key) {
  // A key that has no pad gives an empty set, so an interval beyond the keyboard lights nothing.
  const auto pad = padForKey(key);
  return pad ? only(*pad) : 0;
}

PlayedPage::PadSet KeyboardPage::keysOf(const Pads& pads, int step) const {
  // The reverse of press(): interval 0 lights the middle key, interval 2 the key two above it.
  return padOf(kMiddleGridKey + toWhole(pads.real(kSeqStepValueID, step)));
}

// Erasing only mutes: the interval stays, and can be brought back on the edit page.
void KeyboardPage::erase(const Pads& pads, int step) const { pads.set(kNsMuteStepID, step, 1); }

namespace {

// The edit page -------------------------------------------------------------------------------------------------------

class IntervalPage final : public DegreePage {
 public:
  bool shows(unsigned id) const override {
    return isOneOf(id, {kSeqStepValueID, kNsGateLenID, kNsMuteStepID, kMnQuantizeModeID});
  }

 private:
  // Silence has two causes, no gate length or a mute. edit() must lift both to bring a note back.
  static bool sounds(const Pads& pads, int step) {
    return pads.real(kNsGateLenID, step) != 0 && pads.whole(kNsMuteStepID, step) != 1;
  }

  GridColumn column(const Pads& pads, int step, bool playing) const override {
    GridColumn colors = emptyColumn(pads, step, playing);
    if (!sounds(pads, step)) return colors;
    const auto [octave, semitone] = octaveAndSemitone(pads.real(kSeqStepValueID, step));
    int accidental = 0;
    // The octave is split off first, so the scale sees only 0 to 11. An accidental other than 0
    // means the note lies off the scale, and its degree is painted in the dimmer green.
    const int degree = gridScaleDegreeForInterval(float(semitone), &accidental, pads.whole(kMnQuantizeModeID));
    markInterval(colors, pads, octave, degree, accidental != 0);
    return colors;
  }

  // The pad of a step's note mutes it, and brings it back.
  void edit(const Pads& pads, int step, GridPad pad) const override {
    // Part 5 is octave 0, so semitone 4 gives interval 4 there, 16 in part 6 and -8 in part 4.
    const int interval = semitoneMeant(pads, pad) + 12 * octaveOf(pads);
    // Before the value is set, so that the range has been widened by then.
    widenRangeFor(pads, interval);
    // Three cases: another interval is stored and made to sound, the same one is muted if it
    // sounds, and the same one is revived if it's silent. Only muting returns early; the others go
    // on to the gate and mute below.
    if (float(interval) != pads.real(kSeqStepValueID, step)) {
      pads.set(kSeqStepValueID, step, float(interval), Origin::kController);
    } else if (sounds(pads, step)) {
      return pads.set(kNsMuteStepID, step, 1, Origin::kController);
    }
    // Without a gate length the step would stay silent even when unmuted. One that has a length
    // keeps it.
    if (pads.real(kNsGateLenID, step) == 0) pads.set(kNsGateLenID, step, 0.5f, Origin::kController);
    if (pads.whole(kNsMuteStepID, step)) pads.set(kNsMuteStepID, step, 0, Origin::kController);
  }

  // No pad lies above the seventh: where that is minor, the one below it makes it major.
  static int semitoneMeant(const Pads& pads, GridPad pad) {
    constexpr int kSeventh = 7, kMinorSeventh = 10;
    const Degree meant = degreeMeant(pads, pad);
    const int degree = degreeAt(meant.row), semitone = semitoneForScaleDegree(degree, pads.whole(kMnQuantizeModeID));
    // Degree 7 is in row 1, and the row above chooses octaves, so a sharp can't be asked for. The
    // pad below therefore turns 10 into 11, while a major seventh of 11 is flattened to 10 as
    // usual.
    return degree == kSeventh && semitone == kMinorSeventh && meant.shift < 0 ? semitone + 1 : semitone + meant.shift;
  }
};

// The controls, with the base note below them -------------------------------------------------------------------------

class KeyControlsPage final : public SeqCtlPage {
 public:
  using SeqCtlPage::SeqCtlPage;

  GridColors paint(const Pads& pads) const override {
    GridColors colors = SeqCtlPage::paint(pads);
    // Octave 4 lights column 2. Lower octaves than the first stop at column 0, as a negative
    // number would wrap when made unsigned; one too high is left out by exists().
    const GridPad octave{kOctaveRow, unsigned(std::max(pads.whole(kNsBasePitchOctaveID) - kFirstOctave, 0))};
    if (octave.exists()) colors[octave.index()] = kRedFull;
    // Painted over the shared controls from the black row down, but only where a pad has a key;
    // other pads keep the colour from SeqCtlPage.
    for (unsigned i = GridPad{kBlackRow, 0}.index(); i < kGridPads; ++i) {
      const GridPad pad = GridPad::at(i);
      const int key = keyForRowAndCol(pad.row, pad.column);
      if (key >= 0)
        colors[i] = key == pads.whole(kNsBasePitchNoteID) ? kRedFull : pad.row == kBlackRow ? kGreenLow : kAmberLow;
    }
    return colors;
  }
  bool shows(unsigned id) const override {
    return SeqCtlPage::shows(id) || isOneOf(id, {kNsBasePitchNoteID, kNsBasePitchOctaveID});
  }

  void press(const Pads& pads, GridPad pad) const override {
    // Rows above the keys give -1, so a press on the controls or the octave row can't change the
    // base note.
    const int key = pad.row >= kBlackRow ? keyForRowAndCol(pad.row, pad.column) : -1;
    if (pad.row == kOctaveRow) pads.set(kNsBasePitchOctaveID, 0, kFirstOctave + int(pad.column));
    // The octave is a parameter of its own, so the note must stay within 0 to 11; a key of 12 or
    // more is ignored here.
    if (key >= 0 && key < 12) pads.set(kNsBasePitchNoteID, 0, key);
    SeqCtlPage::press(pads, pad);
  }

 private:
  static constexpr unsigned kOctaveRow = 5, kBlackRow = 6;
  static constexpr int kFirstOctave = 2;
};

constexpr IntervalPage kIntervals{};
constexpr KeyboardPage kMonoKeyboard{};
constexpr KeyControlsPage kKeyControls(SeqCtlPage::kGenerates);
constexpr KeyControlsPage kKeyControlsWithInvert(SeqCtlPage::kGenerates | SeqCtlPage::kInverts);
constexpr MonoNoteGrid kMonoNoteGrid{};

}  // namespace

const SequencerGrid& MonoNote::gridPages() const { return kMonoNoteGrid; }

const GridPage& MonoNoteGrid::editPage() const { return kIntervals; }
const GridPage& MonoNoteGrid::playPage() const { return kMonoKeyboard; }

const GridPage& MonoNoteGrid::page(const Pads& pads, unsigned number) const {
  if (number == kEditPage || number == kAltEditPage) return editPage();
  if (number == kPlayPage) return playPage();
  // The page differs only in its flags, so a grid that can't invert isn't given kInverts.
  if (number == kSeqCtlPage) return inverts() ? kKeyControlsWithInvert : kKeyControls;
  return NoteSequencerGrid::page(pads, number);
}

std::span<const GridPageNum> MonoNoteGrid::pagesOfScene(unsigned scene) const {
  // Static, because the span that is returned points into it and outlives the call.
  static constexpr GridPageNum kLast[] = {kRandomJumpPage, kProbabilityPage, kPitchGlidePage};
  return scene == kRandomJumpPage ? kLast : NoteSequencerGrid::pagesOfScene(scene);
}

void MonoNoteGrid::pageWasChosen(const Pads& pads) const {
  armOnPlayPage(pads);
  NoteSequencerGrid::pageWasChosen(pads);
}

SequencerGrid::TwoColors MonoNoteGrid::partColors(const ModuleRemoteInfo& place) const {
  if (place.currPage != kEditPage) return {};
  // Shows on which side of the middle the part lies: parts 1 to 4 light the second colour, parts 5
  // to 8 the first. The middle part, with the unison, counts as upper.
  return place.currPart < DegreePage::kMiddlePart ? TwoColors{kPadOff, kGreenFull} : TwoColors{kGreenFull, kPadOff};
}

// Controllers with knobs ----------------------------------------------------------------------------------------------

void MonoNote::setupPageRemotes(const RemoteSurface& manager, Ref<ArrayList>& knobPages, Ref<ArrayList>& buttonPages) {
  constexpr struct {
    const char* name;
    unsigned lane;
    bool mutes = false;  // its buttons; else they skip
  } kLanes[] = {{"INTERVALS", kSeqStepValueID},
                {"GATE", kNsGateLenID, true},
                {"VELOCITY", kNsVelocityID, true},
                {"REPEAT", kNsStepRepeatID},
                {"RND JUMP", kNsRandomJumpID},
                {"DIVIDE", kNsDivideID},
                {"GROOVE", kNsGrooveID},
                {"STEP LEN", kNsStepLenID},
                {"CC1", kMnCc1ID},
                {"CC2", kMnCc2ID},
                {"CC3", kMnCc3ID},
                {"A-TOUCH", kMnAftertouchID},
                {"GLIDE", kMnPitchGlideID}};
  knobPages = ArrayList::newArray(mm(), 16);
  buttonPages = ArrayList::newArray(mm(), 16);
  knobPages->add(StandardPageRemote::newPageRemote(
      mm(), "SEQ CTL 1",
      {kSeqStartStepID, kSeqEndStepID, kSeqDirectionID, kSeqClockDivModeID, kNsGateAdjustID, kNsVelocityAdjustID,
       kNsBasePitchNoteID, kNsBasePitchOctaveID}));
  knobPages->add(StandardPageRemote::newPageRemote(
      mm(), "SEQ CTL 2",
      {kSeqExpertDivModeID, kSeqClockDivNmrID, kSeqClockDivDnrID, kSeqClockDivPercentID, kMnQuantizeModeID, kSeqSizeID,
       kSeqLengthID, kSeqHardSyncID}));
  // Both control pages get the same buttons under names of their own, so the button list stays
  // level with the two knob pages added above.
  for (const char* name : {"Seq Ctl 1", "Seq Ctl 2"})
    buttonPages->add(StandardPageRemote::newPageRemote(mm(), name,
                                                       {kSeqShiftLeftID, kSeqShiftRightID, kSeqInvertID, kNsMainMuteID,
                                                        kSeqResetID, kSeqRunStateID, kSeqRecOnID, kSeqCursorID}));
  const auto lanePage = [&](const char* name, unsigned lane) {
    return SectionedPageRemote::newPageRemote(mm(), name, manager.getPageSize(), int(lane), unsigned(seqSize()));
  };
  // Each lane adds one page to both lists, so equal positions belong together. With the two
  // control pages and 13 lanes, each list ends with 15 entries; a page added to just one would
  // shift those after it.
  for (const auto& row : kLanes) {
    knobPages->add(lanePage(row.name, row.lane));
    buttonPages->add(row.mutes ? lanePage("MUTE", kNsMuteStepID) : lanePage("SKIP", kSeqStepSkipValueID));
  }
}

}  // namespace quarlo_module
