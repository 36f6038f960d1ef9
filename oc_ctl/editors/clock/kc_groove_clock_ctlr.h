#pragma once
#include "oc_ctl/editors/kc_module_ctlr.h"

// The panel of a groove clock: tempo, groove and, for the clock that leads the project, MIDI sync.
class KCGrooveClockCtlr final : public ModuleEditor<KCGrooveClockCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCGrooveClockCtlr", nullptr, "GrooveClock", {0.6166667f, 0.2f, 0.3f}};
  static const Control kControls[46];
  static constexpr Frame kFrames[] = {
      {"_transBlock", RightEnd}, {"_bpmAdjustBlock", RightEnd}, {"_grooveBlock", RightEnd}, {"_syncBlock", LeftEnd}};

  void createBindings() override;
  bool isIndispensable() const override { return isMaster_; }
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;

 private:
  void showAsMaster(bool isMaster);
  void updateBpmAdjustSlider();
  void updateGrooveRange(bool bipolar);
  void showWhoLeads(int externalSync);
  bool isMaster_ = false;
};
