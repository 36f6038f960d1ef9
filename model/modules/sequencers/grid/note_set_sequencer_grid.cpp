// The pages of the sequencers whose steps are sets of notes.
#include "model/modules/sequencers/grid/mono_note_grid.h"
#include "model/modules/sequencers/poly/note_set_sequencer.h"
#include "model/music/scale.h"

namespace quarlo_module {

using namespace music;

namespace {

class NoteSetPage final : public DegreePage {
 public:
  // The scale counts too, since it decides which semitone a row stands for.
  bool shows(unsigned id) const override {
    return id == kMnQuantizeModeID || std::ranges::count(NoteSetSequencer::kBitmapLanes, id) > 0;
  }

 private:
  static constexpr int kNoFlat = -1;
  // Counted from the start of the octave: the flat of row 5 is 3, so in octave 3 it is note 12 * 3
  // + 3 = 39.
  static constexpr int kFlatOfRow[kGridSize] = {kNoFlat, 10, 8, 6, kNoFlat, 3, 1, kNoFlat};

  // Where a set has a semitone, seen from the octave in view.
  struct Octaves {
    bool here = false, below = false, above = false;
  };
  // With semitone 10 and part 2 in view, note 34 sets `here` and note 22 sets `below`. For kNoFlat
  // the loop must not run: -1 would find the top note of the octave beneath.
  static Octaves octavesWith(const NoteSet& notes, int semitone, unsigned part) {
    Octaves found;
    for (unsigned octave = 1; semitone != kNoFlat && octave <= kLastPart; ++octave)
      if (notes.has(semitone + 12 * int(octave)))
        (octave == part ? found.here : octave < part ? found.below : found.above) = true;
    return found;
  }

  GridColumn column(const Pads& pads, int step, bool playing) const override {
    GridColumn colors = emptyColumn(pads, step, playing);
    const NoteSet notes = pads.as<NoteSetSequencer>().notesOf(step);
    const int scale = pads.whole(kMnQuantizeModeID);
    // The first match wins: the degree in view, its flat in view, either of them below, either
    // above. Where the scale puts a degree on the semitone of its flat, the note counts as the
    // degree. Row 0 and empty steps keep what emptyColumn() gave them.
    for (unsigned row = 1; row < kGridSize && !notes.empty(); ++row) {
      const Octaves own = octavesWith(notes, semitoneForScaleDegree(degreeAt(row), scale), pads.place.currPart);
      const Octaves flat = octavesWith(notes, kFlatOfRow[row], pads.place.currPart);
      if (own.here) {
        colors[row] = own.below || own.above ? kYellowFull : kGreenFull;
      } else if (flat.here) {
        colors[row] = kGreenLow;
      } else if (own.below || flat.below) {
        colors[row] = kRedLow;
      } else if (own.above || flat.above) {
        colors[row] = kAmberLow;
      }
    }
    return colors;
  }

  // A sharp or a flat takes back what the press of the held pad did. No key lies between the third and the fourth.
  void edit(const Pads& pads, int step, GridPad pad) const override {
    constexpr int kThird = 3, kFourth = 4;
    Degree meant = degreeMeant(pads, pad);
    // The third has no sharp here and the fourth no flat, so the press counts as the pressed pad's
    // own degree, unshifted.
    if (meant.shift && degreeAt(meant.row) == (meant.shift > 0 ? kThird : kFourth)) meant = {pad.row, 0};
    const int note =
        semitoneForScaleDegree(degreeAt(meant.row), pads.whole(kMnQuantizeModeID)) + 12 * int(pads.place.currPart);
    // If the degree is note 40 and a flat is meant, 39 goes in first, then 40 a second time to
    // undo the earlier press. An unshifted press makes just the first call.
    pads.as<NoteSetSequencer>().setNoteValue(step, note + meant.shift);
    if (meant.shift) pads.as<NoteSetSequencer>().setNoteValue(step, note);
  }
};

class ChordKeyboardPage final : public KeyboardPage {
  static constexpr int kLowestNote = 36, kHighestNote = 83;

  // Note 48 comes out as 60; the base class leaves notes unchanged.
  int gr_adjustNoteNumForRtRec(int note) const override { return note + 12; }
  PadSet keysOf(const Pads& pads, int step) const override {
    PadSet keys = 0;
    pads.as<NoteSetSequencer>().notesOf(step).forEach([&](int note) {
      // Note 60 is key 24. Above 83 the test drops the note; below 36 the key is negative and
      // padOf() adds nothing.
      if (note <= kHighestNote) keys |= padOf(note - kLowestNote);
    });
    return keys;
  }
  // The empty set clears the whole chord of the step, not a single note.
  void erase(const Pads& pads, int step) const override { pads.as<NoteSetSequencer>().setNotes(step, {}); }
};

constexpr NoteSetPage kNoteSets{};
constexpr ChordKeyboardPage kChordKeyboard{};

class NoteSetGrid final : public MonoNoteGrid {
  const GridPage& editPage() const override { return kNoteSets; }
  const GridPage& playPage() const override { return kChordKeyboard; }
  bool inverts() const override { return false; }
};
constexpr NoteSetGrid kNoteSetGrid{};

}  // namespace

const SequencerGrid& NoteSetSequencer::gridPages() const { return kNoteSetGrid; }

}  // namespace quarlo_module
