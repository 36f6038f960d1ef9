/*
 * Declares the panel common to the switch editors and three editors built on it. SwitchPanel makes
 * the shared controls, and a subclass adds a table of its own or changes the captions through
 * titleOfPort.
 */
#pragma once
#include "model/modules/audio/switches/audio_switch.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

// A switch: a button for each of its ports, and only those settings that its mode reads.
class SwitchPanel : public KCModuleCtlr {
 public:
  using KCModuleCtlr::KCModuleCtlr;
  void createBindings() override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;

 protected:
  // Ports count from 0 and captions from 1, so port 0 reads "1". An override must avoid '|', which
  // separates the segments of the button.
  virtual std::string titleOfPort(int port) const { return std::to_string(port + 1); }

 private:
  void updateLayoutForSwitchMode(int mode);
};

class KCAudioSwitchCtlr final : public ModuleEditor<KCAudioSwitchCtlr, SwitchPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCAudioSwitchCtlr", nullptr, "AudioSwitch"};
  // Crossfade is the one setting that this switch adds to the shared ones.
  static constexpr Control kControls[] = {
      label("xFadeLbl", "Crossfade (ms):"),
      real("xFadeNumBox", quarlo_module::AudioSwitch::kCrossfadeMs).body(),
  };
};

class KCCvSwitch2Ctlr final : public ModuleEditor<KCCvSwitch2Ctlr, SwitchPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCCvSwitch2Ctlr", nullptr, "CvSwitch2"};
};

class KCCvSwitchOutCtlr final : public ModuleEditor<KCCvSwitchOutCtlr, SwitchPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCCvSwitchOutCtlr", nullptr, "CvSwitchOut"};
};
