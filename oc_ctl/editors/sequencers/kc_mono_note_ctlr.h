#pragma once
#include "oc_ctl/editors/sequencers/kc_sequencer_ctlr.h"
#include "oc_ctl/editors/sequencers/lane_switch.h"

// The panel of the mono-note sequencer, and the base of those of its relatives: the steps' numbers, pitches, one lane
// of timing and one of timbre, and three rows of marks.
class KCMonoNoteCtlr : public ModuleEditor<KCMonoNoteCtlr, KCSequencerCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCMonoNoteCtlr", "MonoNoteDetail", "MonoNote"};

  void createBindings() override;
  virtual bool supportsPitchGlide() const { return true; }
  void setTimingEditMode(unsigned mode);
  void setTimbreEditMode(unsigned mode) { timbre_.show(mode); }

  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  int numIndexedItemsToDisplayForParamMeta(const quarlo_model::ParamMeta&) const override;
  bool moduleCanLoadMidiFile(const std::string& path, KVModuleBgView&) override;
  void animate(int blinkPhase) override;

 protected:
  void tweakRunModeCtlr(KCModRunModeCtlr& dialog) override { dialog.setupForMonoNote(); }
  const char* valueRow() const override { return "_pitchRow"; }

 private:
  void setupRows();
  void setupLook();

  LaneSwitch timing_, timbre_;
};
