#pragma once
#include "oc_ctl/editors/kc_mod_run_mode_ctlr.h"
#include "oc_ctl/editors/lane_switch.h"
#include "views/kv_row.h"

// The panel of the mono-note sequencer, and the base of those of its relatives: the steps' numbers, pitches, one lane
// of timing and one of timbre, and three rows of marks, in an area that scrolls.
class KCMonoNoteCtlr : public ModuleEditor<KCMonoNoteCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCMonoNoteCtlr", "MonoNoteDetail", "MonoNote"};

  void createBindings() override;
  virtual bool supportsPitchGlide() const { return true; }
  void setTimingEditMode(unsigned mode);
  void setTimbreEditMode(unsigned mode) { timbre_.show(mode); }
  void setSeqSize(int columns);
  void setupForDivMode(int mode);
  void editRunMode();

  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void viewIsChanging(int tag, int index, int value, unsigned modFlags) override;
  void getMinMaxValuesForParamId(int id, int index, float& min, float& max) override;
  bool moduleCanLoadMidiFile(const std::string& path, KVModuleBgView&) override;
  void animate(int blinkPhase) override;

 protected:
  virtual void tweakRunModeCtlr(KCModRunModeCtlr& dialog) { dialog.setupForMonoNote(); }

 private:
  void setupRows();
  void setupLook();
  void showRecordCursor();
  std::vector<KVRow*> rows();

  LaneSwitch timing_, timbre_;
  KCModRunModeCtlr::Values runValues_;
  ui::Ref<KCModRunModeCtlr> runModeCtlr_;
};
