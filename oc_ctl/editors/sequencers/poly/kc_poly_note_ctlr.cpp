/*
 * Draws the poly-note grid as a stack of matrix rows, one for each 32-note word of the pitch
 * bitmap, and binds each row to the parameter of its word. KCNoteGridCtlr calls setupNotes while
 * it creates its bindings, when the column of note names is ready. If a setting asks for it, the
 * names and colours of that column and of the rows are then replaced by a scale in groups of 16
 * notes.
 */
#include "oc_ctl/editors/sequencers/poly/kc_poly_note_ctlr.h"

#include <cstdio>
#include "model/runtime/notes.h"
#include "oc_ctl/base/kc_main_ctlr.h"

namespace {

constexpr int kNotesInRow = music::NoteSet::kWordSize, kPelgramSteps = 16;

ui::Color pelgramColor(int note) {
  using ui::Color;
  static const Color plain = Color::white(1), grey = Color::white(0.8f), rose = Color::hsb(0.8472f, 0.4f, 0.98f),
                     amber = Color::hsb(0.1111f, 0.74f, 0.95f), green = Color::hsb(0.3417f, 0.2f, 0.85f),
                     blue = Color::hsb(0.5306f, 0.3f, 0.85f);
  static const Color colors[kPelgramSteps] = {grey, plain, rose,  grey, amber, plain, grey, plain,
                                              grey, plain, green, grey, blue,  plain, grey, plain};
  return colors[note % kPelgramSteps];
}

}  // namespace

void KCPolyNoteCtlr::setupNotes(ui::View& pitchBox) {
  const Look look = slateLook();
  const double height = pitchBox.frame().h / kNumWords;
  for (int word = 0; word < kNumWords; ++word) {
    const auto row = pitchMatrixRows_[word] =
        ui::make<KVMatrixRow>(ui::Rect{0, word * height, pitchBox.frame().w, height});
    row->setResizeMask(ui::FlexWidth);
    row->setNumColsNumRows(numSteps(), kNotesInRow);
    // Row i of word 2 stands for note 64 + i, in its number as well as in its black-key colour
    // below.
    row->setFirstRowNumber(word * kNotesInRow);
    row->setDrawBorder(false);
    for (int i = 0; i < kNotesInRow; ++i)
      row->setRowColorIndex(quarlo_model::K2NoteNumIsBlackKey(word * kNotesInRow + i) ? look.row2 : look.row, i);
    pitchBox.addSubview(row);
    // The ids are counted up from the first one, so the parameters of the words must follow each
    // other without a gap.
    setupRow(*row, quarlo_module::kPnPitchBitmap1ID + word, quarlo_model::RowSpec::newSpec(mm()),
             {skips(), start(), end(), now()});
  }
  // This comes after the loop because it recolours the rows made there. A missing setting counts
  // as false.
  if (mainCtlr()->settings().flag("PelgramScale").value_or(false)) setupPelgramScale();
}

void KCPolyNoteCtlr::setupPelgramScale() {
  constexpr const char* kGroups[] = {"B4", "B3", "B2", "B1", "  M", "T1", "T2", "T3"};
  auto& names = out<KVMatrixRow>("_noteNameRow");
  names.setPelgramScale(true);
  names.setTextColor(ui::Color::white(0));
  for (const auto& row : pitchMatrixRows_) row->setPelgramScale(true);
  for (int note = 0; note < kNumNotes; ++note) {
    char name[16];
    // Note 70 is in group 70 / 16 = 4, "  M", at place 70 % 16 + 1 = 7.
    std::snprintf(name, sizeof name, " %s %2d", kGroups[note / kPelgramSteps], note % kPelgramSteps + 1);
    names.setMainLabelIndex(name, note);
    names.setRowColorIndex(pelgramColor(note), note);
    // The same note 70 is row 6 of word 2, as 70 = 2 * 32 + 6.
    pitchMatrixRow(note / kNotesInRow).setRowColorIndex(pelgramColor(note), note % kNotesInRow);
  }
}
