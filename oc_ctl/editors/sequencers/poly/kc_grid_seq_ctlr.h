#pragma once
#include <map>
#include "oc_ctl/editors/sequencers/poly/kc_note_grid_ctlr.h"
#include "views/kv_note_view.h"

// The panel of the grid sequencer: a piano roll in which a click selects a note, or draws and erases one.
class KCGridSeqCtlr final : public ModuleEditor<KCGridSeqCtlr, KCNoteGridCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCGridSeqCtlr", "GridSeqDetail", "GridSeq"};
  enum EditMode { Toggling, Selecting };

  KVNoteView& noteView() const { return *noteView_; }
  EditMode editMode() const { return editMode_; }
  void toggleNoteExistsAtStep(int step, int note);
  void toggleNoteSelectionAtStep(int step, int note);

  void resizeSeqScrollViewNumCols(int columns) override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;

  // For the note view
  int numberOfStepsInSeq() override { return numSteps(); }
  float lengthOfStepInTicks(int step) override { return step >= 0 && step < numSteps() ? ppqn() / 4 : 0; }
  int numNotesForStep(int step) override;
  std::optional<RollNote> paramsForStep(int step, int note) override;
  void toggleActionAtStep(int step, int note) override;

 protected:
  void setupNotes(ui::View& pitchBox) override;

 private:
  music::NoteSet notesOf(int step) const;

  ui::Ref<KVNoteView> noteView_;
  std::array<int, kNumWords> wordTags_{};
  std::map<int, music::NoteSet> selection_;  // by step; the module knows nothing of it
  EditMode editMode_ = Selecting;
};
