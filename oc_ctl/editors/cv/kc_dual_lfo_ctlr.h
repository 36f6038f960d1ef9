#pragma once
#include "oc_ctl/editors/cv/kc_lfo_ctlr.h"

// The panel of the LFO with two voices.
class KCDualLfoCtlr final : public ModuleEditor<KCDualLfoCtlr, LfoPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCDualLfoCtlr", "DualLfoDetail", "DualLFO", {1 / 18.f, 0.32f, 0.45f}};
  static constexpr Control kControls[] = {
      label("_voiceALabel", "LFO A"),
      label("_waveformALabel", "Wave"),
      label("_pulseWidthALabel", "PW", Just::Centre),
      label("_hardSyncALabel", "HS"),
      label("_baseUnitALabel", "Unit"),
      label("_frequencyALabel", "Period"),
      label("_startPhaseALabel", "Phase", Just::Centre),
      label("_levelALabel", "Level", Just::Centre),
      multi("_waveformAMultiBtn", param(124, 0), "Sine|Sqr|Saw|Tri|S&H").accent(),
      multi("_baseUnitAMultiBtn", param(126, 0), "Hertz|1/16|Beat|Bar|Wide").accent(),
      toggle("_muteABtn", param(58, 0), "Mute").body(),
      push("_resetABtn", param(425, 0), "Reset").body(),
      toggle("_rectifyABtn", param(102, 0), "Rectify").accent(),
      toggle("_invertABtn", param(29, 0), "Invert").accent(),
      knob("_pulseWidthAKnob", param(125, 0), 1, 99).accent(),
      slider("_frequencyASlider", param(127, 0), 1, 100).accent(),
      real("_frequencyANumBox", param(127, 0), 0.01f, 100).accent(),
      knob("_startPhaseAKnob", param(128, 0), 0, 360).accent(),
      knob("_levelAKnob", param(112, 0), 0, 1).accent().withBox("_levelANumBox", 2),
      menu("_hardSyncAMenu", param(17, 0), "HardSync").accent(),
      label("_voiceBLabel", "LFO B"),
      label("_waveformBLabel", "Wave"),
      label("_pulseWidthBLabel", "PW", Just::Centre),
      label("_hardSyncBLabel", "HS"),
      label("_baseUnitBLabel", "Unit"),
      label("_frequencyBLabel", "Period"),
      label("_startPhaseBLabel", "Phase", Just::Centre),
      label("_levelBLabel", "Level", Just::Centre),
      multi("_waveformBMultiBtn", param(124, 1), "Sine|Sqr|Saw|Tri|S&H").accent(),
      multi("_baseUnitBMultiBtn", param(126, 1), "Hertz|1/16|Beat|Bar|Wide").accent(),
      toggle("_muteBBtn", param(58, 1), "Mute").body(),
      push("_resetBBtn", param(425, 1), "Reset").body(),
      toggle("_rectifyBBtn", param(102, 1), "Rectify").accent(),
      toggle("_invertBBtn", param(29, 1), "Invert").accent(),
      knob("_pulseWidthBKnob", param(125, 1), 1, 99).accent(),
      slider("_frequencyBSlider", param(127, 1), 1, 100).accent(),
      real("_frequencyBNumBox", param(127, 1), 0.01f, 100).accent(),
      knob("_startPhaseBKnob", param(128, 1), 0, 360).accent(),
      knob("_levelBKnob", param(112, 1), 0, 1).accent().withBox("_levelBNumBox", 2),
      menu("_hardSyncBMenu", param(17, 1), "HardSync").accent(),
      label("_mixOpLabel", "MixOp"),
      multi("_mixOpMultiBtn", 129, "Add|Mult"),
      multi("_scopeInputMBtn", 117, "LFO A|LFO B|Mix").accent(),
      multi("_playStopMBtn", 150, "Stop|Play").icons(Icon::Stop, Icon::Play).accent(),
      label("_runModeLabel", "Run Mode:"),
      menu("_runModeMenu", 143, "lfoRunMode").body(),
      push("_resetBtn", 130).icons(Icon::Reset, Icon::Reset).accent(),
  };
  static constexpr Frame kFrames[] = {{"_waveABlock", LeftEnd}, {"_levelABlock"}, {"_modABlock", RightEnd},
                                      {"_waveBBlock", LeftEnd}, {"_levelBBlock"}, {"_modBBlock", RightEnd},
                                      {"_transBlock", RightEnd}};
};
