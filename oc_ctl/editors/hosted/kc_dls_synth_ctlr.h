/*
 * Declares the panel of a sound-bank synth: the table of its controls and the state gathered from
 * the module's messages. Most controls are tied to a parameter in the table, while the load button
 * has an empty binding and is handled in viewChangedIndexIntValueModFlags. A chosen bank goes out
 * as a path, and what became of it comes back through propertyChanged.
 */
#pragma once
#include "model/modules/hosted/dls_synth.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

// The sound-bank synth: its bank, and an instrument for each of the sixteen parts.
class KCDlsSynthCtlr final : public ModuleEditor<KCDlsSynthCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::DlsSynth;
  static constexpr EditorDecl kDecl{"KCDlsSynthCtlr"};
  // The # in a name stands for a number counted from 1, so part 0 has the outlet _part1Menu;
  // menuOfPart adds the 1.
  static constexpr Control kControls[] = {
      push("_loadBankBtn", {}, "Load Bank"),
      label("_bankNameLbl", "", Just::Left),
      label("_part1to4Lbl", "Parts 1-4", Just::Centre),
      label("_part5to8Lbl", "Parts 5-8", Just::Centre),
      label("_part9to12Lbl", "Parts 9-12", Just::Centre),
      label("_part13to16Lbl", "Parts 13-16", Just::Centre),
      menu("_part#Menu", M::kInstrument, nullptr).times(M::kParts),
      label("_qualityLbl", "Quality"),
      menu("_qualityMenu", M::kQuality, "Qual"),
      label("_maxCpuLbl", "Max CPU"),
      whole("_maxCpuNumBox", M::kMaxCpu),
      label("_volumeLbl", "Volume"),
      slider("_volumeSlider", M::kLevel).body().withBox("_volumeNumBox", 2),
      label("_tuningLbl", "Tuning"),
      slider("_tuningSlider", M::kTuning).body().withBox("_tuningNumBox", 2),
  };

  void createBindings() override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void updateParamId(int id, int index, ParamValue, int ignoreTag) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;

  // True tells only that a file was chosen, not that the module could load it.
  bool loadNewBank();  // false: cancelled
  void loadBank(const std::string& path);

 private:
  void buildPatchMenu(const quarlo_base::ArrayList& numbersAndNames);
  KVMenuButton& menuOfPart(unsigned part);
  void showInstrument(unsigned part);

  // In the order of the module's list, and replaced as a whole by buildPatchMenu.
  std::vector<platform::BankInstrument> instruments_;
  std::string bankPath_;
  bool failed_ = false;
};
