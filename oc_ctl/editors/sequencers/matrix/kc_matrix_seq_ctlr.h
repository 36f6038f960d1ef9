#pragma once
#include "oc_ctl/editors/sequencers/kc_note_sequencer_ctlr.h"

// The panel of the matrix sequencer and the arpeggiator: twelve rows of cells, each with its note and its mute.
class KCMatrixSeqCtlr final : public ModuleEditor<KCMatrixSeqCtlr, KCNoteSequencerCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCMatrixSeqCtlr", "MatrixSeqDetail", "MatrixSeq"};

  void createBindings() override;
  void showBaseNoteBoxes() { setBaseNoteBoxesShown(true); }
  void hideBaseNoteBoxes() { setBaseNoteBoxesShown(false); }  // the rows' labels take their places
  bool moduleCanLoadMidiFile(const std::string& path, KVModuleBgView&) override { return false; }

 protected:
  void tweakRunModeCtlr(KCModRunModeCtlr& dialog) override { dialog.setupForMatrixSeq(); }
  bool showsCursorIn(int recMode) const override { return false; }
  void updateTransControlsForRunMode(int mode) override {}

 private:
  void setBaseNoteBoxesShown(bool shown);
};
