#pragma once
#include "oc_ctl/editors/cv/kc_param_mod_helper.h"
#include "oc_ctl/editors/sequencers/kc_sequencer_ctlr.h"

// The panel of the control sequencer in all its variants: a row of values, and marks for skipped and selected steps.
class KCControlSeqCtlr : public ModuleEditor<KCControlSeqCtlr, KCSequencerCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCControlSeqCtlr", "CtlSeqDetail", "CVSeq"};

  void createBindings() override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
  std::string moduleSettingsDirName() const override;

 protected:
  void tweakRunModeCtlr(KCModRunModeCtlr& dialog) override { dialog.setupForCtlSeq(); }
  const char* valueRow() const override { return "_controlRow"; }
};

// A control sequencer that moves a parameter of another module.
class KCModulationSeqCtlr final : public ModulatorEditor<KCModulationSeqCtlr, KCControlSeqCtlr> {
 public:
  using ModulatorEditor::ModulatorEditor;
  static constexpr EditorDecl kDecl{"KCModulationSeqCtlr", "ModSeqDetail", "ModulationSeq"};
  static constexpr ModTarget::RangeBoxes kRangeBoxes{"_minValue1NBox", "_maxValue1NBox", true};

  void createBindings() override;
  std::string moduleSettingsDirName() const override { return decl().settingsFolder; }
};
