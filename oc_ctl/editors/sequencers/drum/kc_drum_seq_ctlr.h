#pragma once
#include "oc_ctl/editors/sequencers/kc_note_sequencer_ctlr.h"

// The panel of the drum sequencer: a row of hits for each track in use, with its name, note and mute beside it.
class KCDrumSeqCtlr final : public ModuleEditor<KCDrumSeqCtlr, KCNoteSequencerCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCDrumSeqCtlr", "DrumSeqDetail", "DrumSeq"};

  void createBindings() override;
  void setModuleSize(int numTracks) override;
  void resizeSeqScrollViewNumCols(int columns) override;
  void scrollWheelTag(const ui::Event&, int tag) override;

 protected:
  void tweakRunModeCtlr(KCModRunModeCtlr& dialog) override { dialog.setupForDrumSeq(); }
  bool showsCursorIn(int recMode) const override { return true; }
  bool isMappedByStep(unsigned paramId) const override;
  void updateTransControlsForRunMode(int mode) override {}

 private:
  void setupDrumRow(int track);
};
