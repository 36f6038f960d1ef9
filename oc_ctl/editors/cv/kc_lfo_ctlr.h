#pragma once
#include "oc_ctl/editors/cv/kc_param_mod_helper.h"
#include "views/kv_slider.h"
#include "views/kv_waveform.h"

// What the panels of LFOs do beyond their tables: they show the output as it moves.
class LfoPanel : public KCModuleCtlr {
 public:
  using KCModuleCtlr::KCModuleCtlr;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override {
    enum { Output = 12, BaseUnit = 126, Min = 331, Max = 332 };
    KCModuleCtlr::updateParamId(id, index, value, ignoreTag);
    auto& scope = out<KVWaveform>("_waveform");
    if (id == Output) scope.addDataPoint(value.asFloat());
    if (id == Min) scope.setMinValue(value.asFloat());
    if (id == Max) scope.setMaxValue(value.asFloat());
    if (id == BaseUnit) {  // sixteenths, beats and bars come whole
      const int unit = value.asInt();
      out<KVSlider>(index ? "_frequencyBSlider" : "_frequencyASlider").setQuantize(unit >= 1 && unit <= 3 ? 1 : 0);
    }
  }
  void animate(int blinkPhase) override {
    out<KVWaveform>("_waveform").animate();
    KCModuleCtlr::animate(blinkPhase);
  }
};

// The panel of an LFO. Its tables say what each control shows and sets.
class KCLfoCtlr final : public ModulatorEditor<KCLfoCtlr, LfoPanel> {
 public:
  using ModulatorEditor::ModulatorEditor;
  static constexpr EditorDecl kDecl{"KCLfoCtlr", "LfoDetail", "LFO", {0, 0.32f, 0.45f}};
  static constexpr Control kControls[] = {
      label("_voiceALabel", "LFO A"),
      label("_waveformALabel", "Wave"),
      label("_pulseWidthALabel", "PW", Just::Centre),
      label("_hardSyncALabel", "HardSync", Just::Left),
      label("_baseUnitALabel", "Unit"),
      label("_frequencyALabel", "Period"),
      label("_startPhaseALabel", "Phase", Just::Centre),
      label("_levelALabel", "Level", Just::Centre),
      multi("_waveformAMultiBtn", 124, "Sine|Sqr|Saw|Tri|S&H").accent(),
      multi("_baseUnitAMultiBtn", 126, "Hertz|1/16|Beat|Bar|Wide").accent(),
      toggle("_muteABtn", 58, "Mute").body(),
      push("_resetABtn", 425, "Reset").accent(),
      toggle("_rectifyABtn", 102, "Rectify").accent().noBorder(),
      toggle("_invertABtn", 29, "Invert").accent().noBorder(),
      knob("_pulseWidthKnob", 125, 1, 99).accent(),
      slider("_frequencyASlider", 127, 1, 100).accent(),
      real("_frequencyANumBox", 127, 0.01f, 100).accent(),
      knob("_startPhaseKnob", 128, 0, 360).accent(),
      knob("_levelAKnob", 112, 0, 1).accent().withBox("_levelANumBox", 2),
      menu("_hardSyncAMenu", 17, "HardSync").accent(),
      label("_targetRangeLbl", "Output Range:", Just::Centre),
      real("_minValueNumBox", 331, -99999, 99999).accent(),
      real("_maxValueNumBox", 332, -99999, 99999).accent(),
      menu("_module1Menu", 120, nullptr).accent(),
      menu("_param1Menu", 121, nullptr).accent(),
      whole("_paramIndex1NBox", 123, 1, 1).accent(),
      toggle("_muteBtn1", 381, "Mute").accent(),
      multi("_dataRateMBtn", param(65, -1), "L|M|H").accent(),
      label("_moduleLabel", "Target Module", Just::Centre),
      label("_paramLabel", "Target Param", Just::Centre),
      label("_indexLabel", "Index", Just::Centre),
      label("_rateSectionLabel", "Rate", Just::Centre),
      label("_valueLabel", "Value", Just::Centre),
      multi("_playStopMBtn", 150, "Stop|Play").icons(Icon::Stop, Icon::Play).accent(),
      label("_runModeLabel", "Run Mode:"),
      menu("_runModeMenu", 143, "lfoRunMode").body(),
      push("_resetBtn", 130).icons(Icon::Reset, Icon::Reset).accent(),
      label("_pmodLabel", "Param Mod:"),
  };
  static constexpr Frame kFrames[] = {
      {"_waveBlock", LeftEnd}, {"_levelBlock"}, {"_modBlock"}, {"_transBlock", RightEnd}, {"_pmodBlock", LeftEnd}};
};
