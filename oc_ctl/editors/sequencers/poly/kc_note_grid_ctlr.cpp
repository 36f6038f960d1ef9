/*
 * Provides what the 128-note grids have in common: a column of note names, one vertical scroll
 * position for names and notes, and lanes that can give their height to the notes. The scroll
 * slider holds the position as a fraction from 0 to 1; the slider, the wheel and a change of size
 * all end in scrollPitchGrid, which moves both scroll views by it. The notes themselves come from
 * setupNotes, which a derived panel supplies. Changes of the two controls owned here are caught by
 * tag, and the rest go on to KCMonoNoteCtlr.
 */
#include "oc_ctl/editors/sequencers/poly/kc_note_grid_ctlr.h"

#include <algorithm>
#include <cmath>
#include "model/runtime/notes.h"
#include "oc_ctl/editors/sequencers/mono_note_controls.h"
#include "views/kv_button.h"
#include "views/kv_matrix_row.h"
#include "views/kv_scroller.h"
#include "views/kv_slider.h"
#include "views/palette.h"

namespace {
// KCGridSeqCtlr uses -203 for a control of its own and looks for it before passing changes on to
// this class, so a new tag here must differ from that one too.
enum NoteGridTag { PitchScrollTag = -201, ShowLanesTag = -202 };
}

void KCNoteGridCtlr::createBindings() {
  setupMonoNote(mono_note::kTimingLanes);
  // The names come before setupNotes, because KCPolyNoteCtlr may write other names and colours
  // over them there.
  setupNoteNames();
  setupNotes(out<ui::View>("_pitchBox"));
  setupLook(slateLook());
  setupModuleSizeMenu("Grid Height", "ModSizeFull");

  setup(toggle("_showTimingAndVelocity", {}).body().tip("Show or hide the lanes of timing and velocity"));
  own("_showTimingAndVelocity", ShowLanesTag).setLabel("ShowDet");
  // The button starts at 1 to agree with lanesShown_, which starts as true.
  out<KVButton>("_showTimingAndVelocity").setIntValue(1);
  out<KVGeneralScrollView>("_pitchScrollView").setDelegate(this);
  own("_pitchScrollSlider", PitchScrollTag).setBackgroundColor(slateLook().border);
  constexpr float kAroundMiddleC = 0.5215f;
  scrollPitchGrid(kAroundMiddleC);
}

void KCNoteGridCtlr::setupNoteNames() {
  constexpr const char* kNames[] = {"C", "Db,C#", "D", "Eb,D#", "E", "F", "Gb,F#", "G", "Ab,G#", "A", "Bb,A#", "B"};
  const Look look = slateLook();
  auto& names = out<KVMatrixRow>("_noteNameRow");
  names.setNumColsNumRows(1, kNumNotes);
  names.setMouseable(false);
  names.setLabelMode(KVMatrixRow::RowLabels);
  names.setMainColor(look.ground);
  names.setBorderColor(look.border);
  names.setTextColor(paletteColor("Gray7Clr"));
  for (int note = 0; note < kNumNotes; ++note) {
    // Note 60 has 60 % 12 = 0 and 60 / 12 - 2 = 3, which gives "C 3"; note 0 is "C -2".
    names.setMainLabelIndex(kNames[note % 12] + (" " + std::to_string(note / 12 - 2)), note);
    names.setRowColorIndex(quarlo_model::K2NoteNumIsBlackKey(note) ? look.detail2 : look.detail1, note);
  }
  // The wheel over the names must not part them from the notes.
  out<KVGeneralScrollView>("_noteNameScrollView").setDelegate(this);
}

// Sizes and scrolling -------------------------------------------------------------------------------------------------

void KCNoteGridCtlr::setModuleSize(int size) {
  constexpr double kHeights[] = {514, 670, 826, 982, 1959};
  // Size 2 gives a height of 826. A size outside the table, such as -1 or 5, falls back to the
  // first height, 514.
  setBodyHeight(kHeights[size > 0 && size < int(std::size(kHeights)) ? size : 0]);
}

void KCNoteGridCtlr::resizeSeqScrollViewNumCols(int columns) {
  KCMonoNoteCtlr::resizeSeqScrollViewNumCols(columns);
  auto& notes = out<ui::View>("_pitchBox");
  notes.setFrameSize({out<ui::View>("_steps").frame().w, notes.frame().h});
  // The heights may have changed since the last scroll, so the fraction kept in the slider is
  // turned into a new offset.
  scrollPitchGrid(out<KVSlider>("_pitchScrollSlider").floatValue());
}

double KCNoteGridCtlr::scrollableHeight() {
  // A view taller than the notes would give a negative number; 0 then means that there is nothing
  // to scroll.
  return std::max(0.0, out<ui::View>("_pitchBox").frame().h - out<ui::View>("_pitchScrollView").frame().h);
}

void KCNoteGridCtlr::scrollPitchGrid(float fraction) {
  // The slider is the one record of the position: resizing and the wheel read it back from there.
  // With 1000 points to scroll, 0.5215 puts both views at the whole point 521, so that the names
  // stay beside their notes.
  out<KVSlider>("_pitchScrollSlider").rawSetFloatValue(fraction);
  for (const char* outlet : {"_pitchScrollView", "_noteNameScrollView"})
    out<ui::ScrollView>(outlet).scrollTo({0, std::trunc(scrollableHeight() * fraction)});
}

void KCNoteGridCtlr::scrollWheelTag(const ui::Event& event, int) {
  constexpr double kPointsPerTurn = 5;
  const bool sideways = event.dx != 0 || event.has(ui::Shift);
  // When the notes fit without scrolling, an upright turn of the wheel moves the steps instead.
  if (sideways || scrollableHeight() == 0) out<ui::ScrollView>("_seqScrollView").scrollWheel(event);
  // Leaving here at height 0 also keeps the division below from dividing by zero.
  if (event.has(ui::Shift) || scrollableHeight() == 0) return;
  // With 500 points to scroll, a dy of 3 moves the slider by 3 * 5 / 500 = 0.03. The clamp below
  // stops it at either end.
  const double moved =
      out<KVSlider>("_pitchScrollSlider").floatValue() + event.dy * kPointsPerTurn / scrollableHeight();
  scrollPitchGrid(float(std::clamp(moved, 0.0, 1.0)));
}

// The notes take the room of the lanes, and the skip marks stay below them.
void KCNoteGridCtlr::setLanesShown(bool shown) {
  // A repeated call must do nothing, since the frames below are moved relative to where they are:
  // hiding twice would shift them by 204 twice.
  if (std::exchange(lanesShown_, shown) == shown) return;
  for (const char* outlet : {"_gateRow",         "_controlRow",     "_muteRow",
                             "_selRow",          "_gateTabsMBtn",   "_velTabsMBtn",
                             "_zeroAllGateBtn",  "_normAllGateBtn", "_normAllVelocityBtn",
                             "_muteLbl",         "_muteClearBtn",   "_muteActionMenu",
                             "_selLbl",          "_selectClearBtn", "_selectActionMenu",
                             "_gateAdjLbl",      "_gateAdjKnob",    "_velocityAdjLbl",
                             "_velocityAdjKnob", "_muteBtn",        "_legatoBtn",
                             "_quantizeMenu",    "_offsetsLbl"})
    out<ui::View>(outlet).setHidden(!shown);
  constexpr double kTimingAndVelocityHeight = 204;
  const double up = shown ? kTimingAndVelocityHeight : -kTimingAndVelocityHeight;
  for (const char* outlet : {"_skipRow", "_skipLbl", "_skipClearBtn", "_skipActionMenu"})
    out<ui::View>(outlet).setFrame(out<ui::View>(outlet).frame().moved({0, up}));
  for (const char* outlet : {"_pitchScrollView", "_noteNameScrollView", "_pitchScrollSlider"}) {
    const ui::Rect frame = out<ui::View>(outlet).frame();
    // The edge at y + h stays put while the other one moves. Hiding turns y 300 and h 400 into y
    // 96 and h 604, and both add up to 700.
    out<ui::View>(outlet).setFrame({frame.x, frame.y + up, frame.w, frame.h - up});
  }
  // The number of steps is the same, but the visible height isn't, so the scroll offset has to be
  // worked out again.
  resizeSeqScrollViewNumCols(numSteps());
}

// The user ------------------------------------------------------------------------------------------------------------

void KCNoteGridCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  // This changes the panel alone, so it ends here and doesn't reach the base class.
  if (tag == ShowLanesTag) return setLanesShown(value == 1);
  KCMonoNoteCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

void KCNoteGridCtlr::viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) {
  if (tag == PitchScrollTag) return scrollPitchGrid(value);
  KCMonoNoteCtlr::viewChangedIndexFloatValueModFlags(tag, index, value, modFlags);
}
