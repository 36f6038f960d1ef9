/*
 * Lays out two like sets of LFO controls, one per voice, and a shared section for mixing, scope
 * input, run state and reset. It is nearly pure data: the tables say which outlet shows and sets
 * which parameter, while LfoPanel feeds the waveform view and sets the step of the frequency
 * sliders. It derives from ModuleEditor and not from ModulatorEditor, so it has no target section
 * and does not ask for a target again when the session's UI state changes.
 */
#pragma once
#include "oc_ctl/editors/cv/kc_lfo_ctlr.h"

// The panel of the LFO with two voices.
class KCDualLfoCtlr final : public ModuleEditor<KCDualLfoCtlr, LfoPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCDualLfoCtlr", "DualLfoDetail", "DualLFO", {1 / 18.f, 0.32f, 0.45f}};
  // The second argument of param is the voice, 0 for the A controls and 1 for the B controls, so a
  // line copied from one half to the other needs both its outlet and this number changed. LfoPanel
  // finds the sliders by the names _frequencyASlider and _frequencyBSlider, by the same rule. A
  // slider spans 1 to 100, while the number box for the same parameter is given no limits here.
  // The shared controls near the end name their parameter without a voice.
  static constexpr Control kControls[] = {
      label("_voiceALabel", "LFO A"),
      label("_waveformALabel", "Wave"),
      label("_pulseWidthALabel", "PW", Just::Centre),
      label("_hardSyncALabel", "HS"),
      label("_baseUnitALabel", "Unit"),
      label("_frequencyALabel", "Period"),
      label("_startPhaseALabel", "Phase", Just::Centre),
      label("_levelALabel", "Level", Just::Centre),
      multi("_waveformAMultiBtn", param(DualLfo::kWaveform, 0), "Sine|Sqr|Saw|Tri|S&H").accent(),
      multi("_baseUnitAMultiBtn", param(DualLfo::kBaseUnit, 0), "Hertz|1/16|Beat|Bar|Wide").accent(),
      toggle("_muteABtn", param(DualLfo::kMute, 0), "Mute").body(),
      push("_resetABtn", param(DualLfo::kResetVoice, 0), "Reset").body(),
      toggle("_rectifyABtn", param(DualLfo::kRectify, 0), "Rectify").accent(),
      toggle("_invertABtn", param(DualLfo::kInvert, 0), "Invert").accent(),
      knob("_pulseWidthAKnob", param(DualLfo::kPulseWidth, 0)).accent(),
      slider("_frequencyASlider", param(DualLfo::kFrequency, 0), 1, 100).accent(),
      real("_frequencyANumBox", param(DualLfo::kFrequency, 0)).accent(),
      knob("_startPhaseAKnob", param(DualLfo::kStartPhase, 0)).accent(),
      knob("_levelAKnob", param(DualLfo::kLevel, 0)).accent().withBox("_levelANumBox", 2),
      menu("_hardSyncAMenu", param(DualLfo::kHardSync, 0), "HardSync").accent(),
      label("_voiceBLabel", "LFO B"),
      label("_waveformBLabel", "Wave"),
      label("_pulseWidthBLabel", "PW", Just::Centre),
      label("_hardSyncBLabel", "HS"),
      label("_baseUnitBLabel", "Unit"),
      label("_frequencyBLabel", "Period"),
      label("_startPhaseBLabel", "Phase", Just::Centre),
      label("_levelBLabel", "Level", Just::Centre),
      multi("_waveformBMultiBtn", param(DualLfo::kWaveform, 1), "Sine|Sqr|Saw|Tri|S&H").accent(),
      multi("_baseUnitBMultiBtn", param(DualLfo::kBaseUnit, 1), "Hertz|1/16|Beat|Bar|Wide").accent(),
      toggle("_muteBBtn", param(DualLfo::kMute, 1), "Mute").body(),
      push("_resetBBtn", param(DualLfo::kResetVoice, 1), "Reset").body(),
      toggle("_rectifyBBtn", param(DualLfo::kRectify, 1), "Rectify").accent(),
      toggle("_invertBBtn", param(DualLfo::kInvert, 1), "Invert").accent(),
      knob("_pulseWidthBKnob", param(DualLfo::kPulseWidth, 1)).accent(),
      slider("_frequencyBSlider", param(DualLfo::kFrequency, 1), 1, 100).accent(),
      real("_frequencyBNumBox", param(DualLfo::kFrequency, 1)).accent(),
      knob("_startPhaseBKnob", param(DualLfo::kStartPhase, 1)).accent(),
      knob("_levelBKnob", param(DualLfo::kLevel, 1)).accent().withBox("_levelBNumBox", 2),
      menu("_hardSyncBMenu", param(DualLfo::kHardSync, 1), "HardSync").accent(),
      label("_mixOpLabel", "MixOp"),
      multi("_mixOpMultiBtn", DualLfo::kMixOp, "Add|Mult"),
      multi("_scopeInputMBtn", DualLfo::kScopeInput, "LFO A|LFO B|Mix").accent(),
      multi("_playStopMBtn", DualLfo::kRunState, "Stop|Play").icons(Icon::Stop, Icon::Play).accent(),
      label("_runModeLabel", "Run Mode:"),
      menu("_runModeMenu", DualLfo::kRunMode, "lfoRunMode").body(),
      push("_resetBtn", DualLfo::kReset).icons(Icon::Reset, Icon::Reset).accent(),
  };
  // Each voice has a row of three blocks that opens with LeftEnd and closes with RightEnd; the
  // middle block names no end.
  static constexpr Frame kFrames[] = {{"_waveABlock", LeftEnd}, {"_levelABlock"}, {"_modABlock", RightEnd},
                                      {"_waveBBlock", LeftEnd}, {"_levelBBlock"}, {"_modBBlock", RightEnd},
                                      {"_transBlock", RightEnd}};
};
