/*
 * Shows a sequencer's run and record settings in a modal dialog that one panel design serves for
 * different types of sequencer. The design holds every control; layout hides those that the type
 * lacks and then shrinks the window by the space they leave. setRunMode copies a set of values
 * into the controls, and runModal keeps whether the user closed the dialog with Ok.
 */
#include "oc_ctl/editors/sequencers/kc_mod_run_mode_ctlr.h"

#include <utility>

#include "model/modules/sequencers/param_ids.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "views/decorations.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_view_manager.h"

using namespace quarlo_module;

namespace {

// MIDI transposition appears twice, as a menu and as a switch on the same parameter; layout leaves
// at most one of them visible.
constexpr Control kRunModeControls[] = {
    label("_runModeLbl", "Play Mode"),
    menu("_runModeMenu", kSeqRunModeID, "noteSeqRunMode2"),
    label("_recModeLbl", "Rec Mode"),
    menu("_recModeMenu", kSeqRecModeID, "RecMode2"),
    label("_midiTransLbl", "MIDI Transpose"),
    menu("_midiTransMenu", kSeqMidiTransposeID, "midiArpMode2"),
    multi("_midiTransMBtn", kSeqMidiTransposeID, "Off|On"),
    label("_loopModeLbl", "Loop"),
    multi("_loopModeMBtn", kSeqLoopModeID, "Off|On"),
    label("_autoResetLbl", "Auto Reset"),
    multi("_autoResetMBtn", kSeqAutoResetID, "Off|On"),
    label("_triggerQuantizeLbl", "Beat Quantize"),
    multi("_triggerQuantizeMBtn", kSeqTriggerQuantizeID, "Off|On"),
    label("_recVelocityLbl", "Rec Velocity"),
    multi("_recVelocityMBtn", kNsRecVelocityID, "Off|On"),
    label("_usePitchForCursorLbl", "Pitch Wheel Cursor"),
    multi("_usePitchForCursorMBtn", kSeqUsePitchWheelForCursorID, "Off|On"),
    label("_useModForGateLbl", "Mod Wheel Gate"),
    multi("_useModForGateMBtn", kNsRecModWheelAsGateID, "Off|On"),
};

}  // namespace

void KCModRunModeCtlr::init() {
  KCBindingDialog::init();
  for (const Control& control : kRunModeControls) setup(control);
  updateViewsFromBindings();
}

// Sets hidden controls too, so it need not know the layout. The transposition goes to both of its
// controls, whichever of them is shown.
void KCModRunModeCtlr::setRunMode(const Values& v) {
  const std::pair<const char*, int> values[] = {{"_runModeMenu", v.runMode},
                                                {"_recModeMenu", v.recMode},
                                                {"_midiTransMenu", v.midiTranspose},
                                                {"_midiTransMBtn", v.midiTranspose},
                                                {"_autoResetMBtn", v.autoReset},
                                                {"_triggerQuantizeMBtn", v.triggerQuantize},
                                                {"_loopModeMBtn", v.loopMode},
                                                {"_recVelocityMBtn", v.recVelocity},
                                                {"_usePitchForCursorMBtn", v.usePitch},
                                                {"_useModForGateMBtn", v.useMod}};
  for (const auto& [outlet, value] : values) out<KVView>(outlet).setIntValue(value);
}

void KCModRunModeCtlr::layout(const Layout& layout) {
  // The sizes below are taken off the current ones, so a second pass would shrink the window
  // again.
  if (std::exchange(laidOut_, true)) return;
  const auto show = [this](bool shown, std::initializer_list<const char*> outlets) {
    for (const char* outlet : outlets) out<KVView>(outlet).setHidden(!shown);
  };
  // The label goes with either kind of control, so it is hidden only when there is no
  // transposition at all.
  show(layout.transpose != Transpose::None, {"_midiTransLbl"});
  show(layout.transpose == Transpose::Switch, {"_midiTransMBtn"});
  show(layout.transpose == Transpose::Menu, {"_midiTransMenu"});
  show(layout.recording,
       {"_recBlock", "_recModeLbl", "_recModeMenu", "_recVelocityLbl", "_recVelocityMBtn", "_usePitchForCursorLbl",
        "_usePitchForCursorMBtn", "_useModForGateLbl", "_useModForGateMBtn"});
  auto& runMode = out<KVMenuButton>("_runModeMenu");
  runMode.setKVMenu(KVViewManager::instance().getMenu(layout.menuKey));
  // With recording, the window keeps its full height, even if the transposition row is hidden, as
  // for the drum sequencer.
  if (layout.recording) return;

  constexpr double kRow = 25, kGap = 8;
  // Adds up the height to take off the window, starting with the hidden record block and the gap
  // beside it.
  double unused = out<KVBlock>("_recBlock").frame().h + kGap;
  if (layout.transpose == Transpose::None) {
    auto& block = out<KVBlock>("_playBlock");
    const ui::Rect frame = block.frame();
    // Takes one row off the block at its low edge and leaves y + h as it was: a block at y = 10
    // with h = 100 becomes y = 35 with h = 75, and both end at 110.
    block.setFrame({frame.x, frame.y + kRow, frame.w, frame.h - kRow});
    unused += kRow;
  }
  const auto& window = panel_->panel();
  // If the record block is 100 high, the window loses 108, or 133 when the transposition row goes
  // as well.
  window->setSize({window->size().w, window->size().h - unused});
}

// Drum sequencers have recording but no transposition. The mod wheel switch keeps its parameter
// and gets a caption that fits drums.
void KCModRunModeCtlr::setupForDrumSeq() {
  layout({.menuKey = "noteSeqRunMode2", .recording = true});
  out<KVLabel>("_useModForGateLbl").setStringValue("Mod Wheel Velocity");
}

// Returns when the user has closed the dialog; anything but Ok leaves result() false.
void KCModRunModeCtlr::runModal() {
  setTitle("Run Mode: " + moduleName());
  result_ = runPanel() == Ok;
}
