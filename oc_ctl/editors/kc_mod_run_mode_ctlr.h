#pragma once
#include "oc_ctl/base/kc_binding_ctlr.h"
#include "platform/ui/panel.h"

// How a sequencer runs and records. Each choice goes to the module at once: closing sends nothing, however it is done.
class KCModRunModeCtlr : public KCBindingCtlr {
 public:
  struct Values {
    int runMode = 0, recMode = 0, midiTranspose = 0, autoReset = 0, triggerQuantize = 0, loopMode = 0, recVelocity = 0,
        usePitch = 0, useMod = 0;
  };
  using KCBindingCtlr::KCBindingCtlr;
  void init() override;
  ui::Ref<ui::View> bodyView() const override { return find("_panel"); }

  void setValues(const Values&);  // shows them, and sends nothing
  void runModal();
  bool result() const { return result_; }
  void keyDown(const ui::Event&) override;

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
  struct Layout {
    const char* menuKey;
    Transpose transpose = Transpose::None;
    bool recording = false;
  };
  void layout(const Layout&);
  bool result_ = false, laidOut_ = false;  // once: the dialog belongs to one sequencer
};
