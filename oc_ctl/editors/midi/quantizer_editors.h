/*
 * Declares the editors of three MIDI quantizers. Two of them derive from a common panel of
 * semitone columns and differ in the look they pass to it and in their own few controls. The third
 * has no columns and consists of its declaration and control table alone.
 */
#pragma once
#include "model/modules/midi/inserts/quantizers.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

// A key, and a column for each semitone: the note that comes in, and what its offsets make of it.
class NoteColumnsPanel : public KCModuleCtlr {
 public:
  using KCModuleCtlr::KCModuleCtlr;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;

 protected:
  struct Look {
    // Names the menu that both offset rows use. It is a bare pointer, so the string must outlive
    // the panel; the editors pass literals.
    const char* offsetsMenu;
    ui::Color whiteKey, blackKey;
    bool followsKey;  // else the columns begin with C
    std::optional<ui::Color> fields = {};  // behind the note that comes in, and the menus; else the key's shows
  };
  void layoutNoteRow(Look);
  // The controls of a column are found by stem and number, counted from 0: "_noteMuteBtn" and 3
  // give "_noteMuteBtn3".
  KVView& column(const char* outlet, int semitone) { return out<KVView>(outlet + std::to_string(semitone)); }

 private:
  void showColumn(int semitone);
  // Kept because columns are repainted long after the layout, whenever the key or an offset
  // changes.
  Look look_{};
};

class KCNoteQuantizerCtlr final : public ModuleEditor<KCNoteQuantizerCtlr, NoteColumnsPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::NoteQuantizer;
  static constexpr EditorDecl kDecl{"KCNoteQuantizerCtlr", nullptr, "NoteQuantizer"};
  static constexpr Control kControls[] = {
      label("_scaleLbl", "Scale:"),
      menu("_quantizeMenu", M::kScale, "Quant").body(),
  };
  void createBindings() override;
};

class KCProgQuantizerCtlr final : public ModuleEditor<KCProgQuantizerCtlr, NoteColumnsPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::ProgQuantizer;
  static constexpr EditorDecl kDecl{"KCProgQuantizerCtlr", nullptr, "Custom Scale"};
  static constexpr Control kControls[] = {
      label("mapModeLbl", "Mode:"),
      menu("mapModeMenu", M::kMapMode, "NMapMode").body(),
  };
  void createBindings() override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;

 private:
  // True shows the descending rows, false hides them and retitles the ascending ones.
  void updateLayoutForNoteMapMode(bool dual);
};

class KCPelgScaleCtlr final : public ModuleEditor<KCPelgScaleCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::PelgScale;
  static constexpr EditorDecl kDecl{"KCPelgScaleCtlr", nullptr, "Pelgram Scale Quantizer"};
  static constexpr Control kControls[] = {
      label("_modeLbl", "Quantize Mode:"),
      menu("_scaleModeMenu", M::kPelgramMode, "PelgScaleMode").body(),
  };
};
