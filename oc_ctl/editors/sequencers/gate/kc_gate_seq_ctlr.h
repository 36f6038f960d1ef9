#pragma once
#include "oc_ctl/editors/sequencers/kc_sequencer_ctlr.h"

// The panel of the gate sequencer: a row of gate lengths, and marks for skipped and selected steps.
class KCGateSeqCtlr final : public ModuleEditor<KCGateSeqCtlr, KCSequencerCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCGateSeqCtlr", "GateSeqDetail", "GateSeq"};

  void createBindings() override;
  void updateTransControlsForRunMode(int mode) override;

 protected:
  void tweakRunModeCtlr(KCModRunModeCtlr& dialog) override { dialog.setupForGateSeq(); }
  const char* valueRow() const override { return "_gateRow"; }
  bool showsCursorIn(int recMode) const override { return false; }
};
