/*
 * Shows a step sequence as a piano roll whose notes live in the module as bitmaps, one parameter
 * per 32-note word of each step. The roll asks numNotesForStep and paramsForStep for what to draw,
 * and both read the bitmaps afresh through notesOf. A click arrives in toggleActionAtStep and, by
 * edit mode, either flips a note in the local selection or sends a changed word to the module.
 * Values that come back pass through updateParamId, which prunes the selection and asks for a
 * redraw.
 */
#include "oc_ctl/editors/sequencers/poly/kc_grid_seq_ctlr.h"

#include "views/kv_multi_button.h"

using namespace quarlo_module;

namespace {
constexpr int kEditModeTag = -203;
}

void KCGridSeqCtlr::setupNotes(ui::View& pitchBox) {
  noteView_ = ui::make<KVNoteView>(pitchBox.bounds());
  noteView_->setResizeMask(ui::FlexWidth);
  noteView_->setBackgroundColor(slateLook().row);
  noteView_->setBackground2Color(slateLook().row2);
  pitchBox.addSubview(noteView_);
  ViewSpec* spec = quarlo_model::RowSpec::newSpec(mm());
  // Each word gets a tag of its own, so that toggling a note can be sent as a change of just the
  // word that holds it.
  for (int word = 0; word < kNumWords; ++word)
    bindParam(wordTags_[word] = takeTag(), kPnPitchBitmap1ID + word, kEveryIndex, spec);
  noteView_->setTag(wordTags_[0]);

  setup(multi("_editModeMBtn", {}, "Sel|Tog").body().tip("Whether a click selects a note, or draws and erases one"));
  own("_editModeMBtn", kEditModeTag);
  // The library has no generators for this type.
  for (const char* outlet : {"_generateLbl", "_genAlgMenuBtn", "_generateBtn"}) out<KVView>(outlet).setHidden(true);
}

void KCGridSeqCtlr::resizeSeqScrollViewNumCols(int columns) {
  ModuleEditor::resizeSeqScrollViewNumCols(columns);
  // The roll takes its cell width from the gate row, so that a note stands in line with the lanes
  // of its step.
  noteView_->setCellWidth(out<KVRow>("_gateRow").cellWidthForSeqOfSize(columns));
}

music::NoteSet KCGridSeqCtlr::notesOf(int step) const {
  music::NoteSet notes;
  // A step at or past the end gives an empty set, because the loop body never runs for it.
  for (int word = 0; word < kNumWords && step < numSteps(); ++word)
    notes.words[word] = uint32_t(knownValue(kPnPitchBitmap1ID + word, step).asInt());
  return notes;
}

void KCGridSeqCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  const int word = id - int(kPnPitchBitmap1ID);
  if (word >= 0 && word < kNumWords) {
    // The selection is cut down to notes that still exist. If notes 60 and 62 of a step are
    // selected and its new word lacks 62, only 60 stays selected; a note that is new in the word
    // is not selected by this.
    if (const auto chosen = selection_.find(index); chosen != selection_.end())
      chosen->second.words[word] &= uint32_t(value.asInt());
    noteView_->setNeedsDisplay();
  }
  ModuleEditor::updateParamId(id, index, value, ignoreTag);
}

int KCGridSeqCtlr::numNotesForStep(int step) {
  int count = 0;
  notesOf(step).forEach([&](int) { ++count; });
  return count;
}

std::optional<RollNote> KCGridSeqCtlr::paramsForStep(int step, int note) {
  std::optional<RollNote> found;
  const auto chosen = selection_.find(step);
  notesOf(step).forEach([&](int pitch) {
    // The argument is a position among the step's notes, not a pitch. With 1, the first pitch
    // counts it down to 0 and the second is taken; after that it is negative and matches no more.
    // A position past the last note leaves the result empty.
    if (note-- != 0) return;
    const bool selected = chosen != selection_.end() && chosen->second.has(pitch);
    found = RollNote{pitch, 0.5f, 0, lengthOfStepInTicks(step), selected};
  });
  return found;
}

// The user ------------------------------------------------------------------------------------------------------------

void KCGridSeqCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  if (tag != kEditModeTag) return ModuleEditor::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  // The tabs read "Sel|Tog" while the enum lists Toggling first, so the value can't simply be cast
  // to EditMode.
  editMode_ = value == 0 ? Selecting : Toggling;
}

void KCGridSeqCtlr::toggleActionAtStep(int step, int note) {
  editMode_ == Selecting ? toggleNoteSelectionAtStep(step, note) : toggleNoteExistsAtStep(step, note);
}

void KCGridSeqCtlr::toggleNoteExistsAtStep(int step, int note) {
  if (step < 0 || step >= numSteps() || !music::NoteSet::holds(note)) return;
  music::NoteSet notes = notesOf(step);
  notes.flip(note);
  // Note 60 lies in word 60 / 32 = 1, so the whole of word 1, with that one note flipped, is sent
  // under the second tag. It takes the same way as a change made in a bound view.
  const int word = note / music::NoteSet::kWordSize;
  viewChangedIndexIntValueModFlags(wordTags_[word], step, int(notes.words[word]), 0);
}

void KCGridSeqCtlr::toggleNoteSelectionAtStep(int step, int note) {
  // A note that doesn't exist can't be selected. The first selection in a step creates its entry
  // in the map.
  if (notesOf(step).has(note)) selection_[step].flip(note);
}
