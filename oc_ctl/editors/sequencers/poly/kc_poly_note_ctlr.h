#pragma once
#include "oc_ctl/editors/sequencers/poly/kc_note_grid_ctlr.h"
#include "views/kv_matrix_row.h"

// The panel of the poly-note sequencer: a cell for each note of each step.
class KCPolyNoteCtlr final : public ModuleEditor<KCPolyNoteCtlr, KCNoteGridCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCPolyNoteCtlr", "PolyNoteDetail", "PolyNote"};

  KVMatrixRow& pitchMatrixRow(int word) const { return *pitchMatrixRows_.at(size_t(word)); }  // 32 notes each

 protected:
  void setupNotes(ui::View& pitchBox) override;

 private:
  void setupPelgramScale();

  std::array<ui::Ref<KVMatrixRow>, kNumWords> pitchMatrixRows_;
};
