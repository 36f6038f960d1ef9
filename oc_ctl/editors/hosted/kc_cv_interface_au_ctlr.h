#pragma once
#include "model/modules/hosted/cv_interface_au.h"
#include "oc_ctl/editors/hosted/kc_generic_au_ctlr.h"

// The panel of a unit that makes control voltages: that of any unit, and a menu for each pair of its outputs.
class KCCvInterfaceAuCtlr final : public ModuleEditor<KCCvInterfaceAuCtlr, KCGenericAuCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::CvInterfaceAu;
  static constexpr EditorDecl kDecl{"KCCvInterfaceAuCtlr", "GenericAuDetail"};

  void createBindings() override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;

 private:
  void layoutAudioOutputs(unsigned count);
  void showOutputMode();

  unsigned numAudioOutputs_ = 0;
  int outputMode_ = quarlo_module::CvUnitKind::kDc;
};
