#pragma once
#include "oc_ctl/editors/sequencers/kc_mono_note_ctlr.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"

// The views of one step of a chord sequencer. The editor binds and fills them.
class KCChordStepCtlr {
 public:
  static constexpr int kVoices = 6;

  KCChordStepCtlr();
  ui::Ref<ui::View> chordBox() const { return file_.find("_chordBox"); }
  KVMenuButton& menu(const std::string& outlet) { return *file_.out<KVMenuButton>(outlet); }
  KVLabel& voiceLabel(int voice) { return *file_.out<KVLabel>("_voice" + std::to_string(voice) + "Label"); }

 private:
  ui::InterfaceFile file_;
};

// The panel of the chord sequencer: menus for each step's chord, and the notes that come of them.
class KCChordSeqCtlr final : public ModuleEditor<KCChordSeqCtlr, KCMonoNoteCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCChordSeqCtlr", "ChordSeqDetail", "ChordSeq"};

  KCChordStepCtlr& stepCtlr(int step) { return chordStepCtlrs_.at(size_t(step)); }

  void createBindings() override;
  bool supportsPitchGlide() const override { return false; }
  void setSeqSize(int columns) override;
  void setTimingEditMode(unsigned mode) override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;

 protected:
  void tweakRunModeCtlr(KCModRunModeCtlr& dialog) override { dialog.setupForChordSeq(); }
  bool isMappedByStep(unsigned paramId) const override;

 private:
  void setupChordMenus();
  void layoutChordRow();
  void addStep();
  void updateChordFamily(int family, int step);
  void updateChordLabelForVoice(int voice, int step);
  void updateArpMode(int mode);

  std::vector<KCChordStepCtlr> chordStepCtlrs_;  // for as many steps as there have ever been
  ui::Ref<KVMenu> chordFamilyMenu_;
  std::vector<ui::Ref<KVMenu>> chordMenus_;  // one for each family
};
