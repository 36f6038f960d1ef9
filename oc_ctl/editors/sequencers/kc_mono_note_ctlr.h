#pragma once
#include "oc_ctl/editors/sequencers/kc_note_sequencer_ctlr.h"

// The panel of the mono-note sequencer, and the base of those of its relatives: the steps' numbers, pitches, one lane
// of timing and one of timbre, and three rows of marks.
class KCMonoNoteCtlr : public ModuleEditor<KCMonoNoteCtlr, KCNoteSequencerCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCMonoNoteCtlr", "MonoNoteDetail", "MonoNote"};

  void createBindings() override;
  virtual bool supportsPitchGlide() const { return true; }
  void setTimbreEditMode(unsigned mode) { timbre_.show(mode); }
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;

 protected:
  void setupMonoNote(std::span<const sequencer::Lane> timingLanes);  // all but the pitches and the look
  void tweakRunModeCtlr(KCModRunModeCtlr& dialog) override { dialog.setupForMonoNote(); }
  const char* valueRow() const override { return "_pitchRow"; }

 private:
  LaneSwitch timbre_;
};
