#pragma once
#include "model/modules/sequencers/note_set.h"
#include "oc_ctl/editors/sequencers/kc_mono_note_ctlr.h"

// The base of the panels that show all 128 notes over the steps: their names, scrolling up and down, the panel's
// height, and lanes that can make room for the notes.
class KCNoteGridCtlr : public KCMonoNoteCtlr {
 public:
  using KCMonoNoteCtlr::KCMonoNoteCtlr;

  void createBindings() override;
  bool supportsPitchGlide() const override { return false; }
  void setModuleSize(int size) override;
  void resizeSeqScrollViewNumCols(int columns) override;
  void scrollPitchGrid(float fraction);  // 0: the lowest notes
  void showTimingAndVelocitySection() { setLanesShown(true); }
  void hideTimingAndVelocitySection() { setLanesShown(false); }

  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) override;
  void scrollWheelTag(const ui::Event&, int tag) override;

 protected:
  static constexpr int kNumNotes = music::NoteSet::kSize, kNumWords = music::NoteSet::kWords;
  virtual void setupNotes(ui::View& pitchBox) = 0;
  void tweakRunModeCtlr(KCModRunModeCtlr& dialog) override { dialog.setupForPolyNote(); }

 private:
  void setupNoteNames();
  void setLanesShown(bool shown);
  double scrollableHeight();

  bool lanesShown_ = true;
};
