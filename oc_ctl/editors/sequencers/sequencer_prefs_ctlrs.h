#pragma once
#include <span>

#include "oc_ctl/dialogs/kc_binding_dialog.h"

// Small windows with a sequencer's settings, for a plug-in: its other MIDI output is one of the plug-in's devices.
class KCSequencerPrefsPanel : public KCBindingDialog {
 public:
  void init() override;
  void show() override;
  void setMidiOutMenu(const ui::Ref<KVMenu>&);

 protected:
  KCSequencerPrefsPanel(const char* file, std::span<const Control> controls, entityId module, KCController* parent,
                        std::string refString)
      : KCBindingDialog({file, "panel"}, "mod", module, parent, std::move(refString)), controls_(controls) {}

 private:
  const std::span<const Control> controls_;
};

// The channel and the other output.
class KCMidiPrefsCtlr final : public KCSequencerPrefsPanel {
 public:
  KCMidiPrefsCtlr(const KCBindingCtlr& moduleCtlr, KCController* parent);
  void init() override;
};

// Those, and how a mono-note sequencer plays and labels its steps.
class KCMonoNotePrefsCtlr final : public KCSequencerPrefsPanel {
 public:
  KCMonoNotePrefsCtlr(const KCBindingCtlr& monoNoteCtlr, KCController* parent);
};
