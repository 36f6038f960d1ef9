/*
 * Declares the dialog for a sequencer's run and record settings. A setupFor function describes the
 * type of sequencer with a Layout, and the private layout function fits the controls and the
 * window to it. setRunMode fills in the values, runModal waits for the user, and result tells how
 * that ended.
 */
#pragma once
#include "oc_ctl/dialogs/kc_binding_dialog.h"

// How a sequencer runs and records.
class KCModRunModeCtlr : public KCBindingDialog {
 public:
  struct Values {
    int runMode = 0, recMode = 0, midiTranspose = 0, autoReset = 0, triggerQuantize = 0, loopMode = 0, recVelocity = 0,
        usePitch = 0, useMod = 0;
  };
  KCModRunModeCtlr(std::string moduleName, entityId module, KCController* parent, std::string refString)
      : KCBindingDialog({"ModRunModeProto", "_panel"}, std::move(moduleName), module, parent, std::move(refString)) {}
  void init() override;

  void setRunMode(const Values&);  // shows them, and sends nothing
  void runModal();
  // False until runModal has ended with Ok.
  bool result() const { return result_; }

  // What each type of sequencer has
  void setupForMonoNote() { layout({.menuKey = "noteSeqRunMode2", .transpose = Transpose::Switch, .recording = true}); }
  void setupForPolyNote() { setupForMonoNote(); }
  void setupForChordSeq() { layout({.menuKey = "noteSeqRunMode2", .transpose = Transpose::Switch}); }
  void setupForDrumSeq();
  void setupForMatrixSeq() { layout({.menuKey = "noteSeqRunMode2", .transpose = Transpose::Menu}); }
  void setupForGateSeq() { layout({.menuKey = "seqRunMode"}); }
  void setupForCtlSeq() { setupForGateSeq(); }

 private:
  enum class Transpose { None, Switch, Menu };
  // Fields left out mean no transposition and no recording, so a setup names just what its
  // sequencer has.
  struct Layout {
    const char* menuKey;
    Transpose transpose = Transpose::None;
    bool recording = false;
  };
  // Takes effect on the first call only; laidOut_ guards it.
  void layout(const Layout&);
  bool result_ = false, laidOut_ = false;  // once: the dialog belongs to one sequencer
};
