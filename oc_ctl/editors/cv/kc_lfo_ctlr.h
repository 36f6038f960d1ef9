/*
 * Gives the LFO panels a moving waveform and defines the panel with one voice. In that panel a
 * parameter change passes through ModulatorEditor, whose ModTarget keeps the target section up to
 * date, and on to LfoPanel, which lets KCModuleCtlr handle it before it updates the scope and the
 * slider. The panel with two voices shares LfoPanel, which is why that class looks at the index
 * and knows a B slider although the table here has one voice.
 */
#pragma once
#include "model/modules/cv/dual_lfo.h"
#include "oc_ctl/base/outlet.h"
#include "oc_ctl/editors/cv/kc_param_mod_helper.h"
#include "views/kv_slider.h"
#include "views/kv_waveform.h"

using quarlo_module::DualLfo;

// What the panels of LFOs do beyond their tables: they show the output as it moves.
class LfoPanel : public KCModuleCtlr {
 public:
  using KCModuleCtlr::KCModuleCtlr;
  // Output values become points of the scope, and kModMin and kModMax become its limits. These
  // tests are on the id alone; the index matters just for the base unit.
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override {
    KCModuleCtlr::updateParamId(id, index, value, ignoreTag);
    if (id == DualLfo::kOutputValue) scope_->addDataPoint(value.asFloat());
    if (id == quarlo_module::kModMin) scope_->setMinValue(value.asFloat());
    if (id == quarlo_module::kModMax) scope_->setMaxValue(value.asFloat());
    if (id == DualLfo::kBaseUnit) {  // sixteenths, beats and bars come whole
      const int unit = value.asInt();
      // A nonzero index stands for voice B. The step is 1 for units from kSixteenths to kBars, so
      // the slider gives 3 or 4 but not 3.5; other units get a step of 0 and keep their fractions.
      out<KVSlider>(index ? "_frequencyBSlider" : "_frequencyASlider")
          .setQuantize(unit >= music::kSixteenths && unit <= music::kBars ? 1 : 0);
    }
  }
  void animate(int blinkPhase) override {
    scope_->animate();
    KCModuleCtlr::animate(blinkPhase);
  }

 private:
  // Both LFO panels use this name, so the interface of each needs a waveform view called
  // _waveform.
  Outlet<KVWaveform> scope_{this, "_waveform"};
};

// The panel of an LFO. Its tables say what each control shows and sets.
class KCLfoCtlr final : public ModulatorEditor<KCLfoCtlr, LfoPanel> {
 public:
  using ModulatorEditor::ModulatorEditor;
  static constexpr EditorDecl kDecl{"KCLfoCtlr", "LfoDetail", "LFO", {0, 0.32f, 0.45f}};
  // With one voice the parameters need no index, but the frequency slider must keep the A in its
  // name, as LfoPanel looks it up by that. _module1Menu, _param1Menu, _paramIndex1NBox and the two
  // range boxes are the names ModTarget uses by default; renaming one would cut it off from the
  // target section.
  static constexpr Control kControls[] = {
      label("_voiceALabel", "LFO A"),
      label("_waveformALabel", "Wave"),
      label("_pulseWidthALabel", "PW", Just::Centre),
      label("_hardSyncALabel", "HardSync", Just::Left),
      label("_baseUnitALabel", "Unit"),
      label("_frequencyALabel", "Period"),
      label("_startPhaseALabel", "Phase", Just::Centre),
      label("_levelALabel", "Level", Just::Centre),
      multi("_waveformAMultiBtn", DualLfo::kWaveform, "Sine|Sqr|Saw|Tri|S&H").accent(),
      multi("_baseUnitAMultiBtn", DualLfo::kBaseUnit, "Hertz|1/16|Beat|Bar|Wide").accent(),
      toggle("_muteABtn", DualLfo::kMute, "Mute").body(),
      push("_resetABtn", DualLfo::kResetVoice, "Reset").accent(),
      toggle("_rectifyABtn", DualLfo::kRectify, "Rectify").accent().noBorder(),
      toggle("_invertABtn", DualLfo::kInvert, "Invert").accent().noBorder(),
      knob("_pulseWidthKnob", DualLfo::kPulseWidth).accent(),
      slider("_frequencyASlider", DualLfo::kFrequency, 1, 100).accent(),
      real("_frequencyANumBox", DualLfo::kFrequency).accent(),
      knob("_startPhaseKnob", DualLfo::kStartPhase).accent(),
      knob("_levelAKnob", DualLfo::kLevel).accent().withBox("_levelANumBox", 2),
      menu("_hardSyncAMenu", DualLfo::kHardSync, "HardSync").accent(),
      label("_targetRangeLbl", "Output Range:", Just::Centre),
      real("_minValueNumBox", quarlo_module::kModMin).accent(),
      real("_maxValueNumBox", quarlo_module::kModMax).accent(),
      menu("_module1Menu", quarlo_module::kModTargetModule, nullptr).accent(),
      menu("_param1Menu", quarlo_module::kModTargetParam, nullptr).accent(),
      whole("_paramIndex1NBox", quarlo_module::kModTargetIndex, 1, 1).accent(),
      toggle("_muteBtn1", quarlo_module::kModMute, "Mute").accent(),
      multi("_dataRateMBtn", param(quarlo_module::kModDataRate, -1), "L|M|H").accent(),
      label("_moduleLabel", "Target Module", Just::Centre),
      label("_paramLabel", "Target Param", Just::Centre),
      label("_indexLabel", "Index", Just::Centre),
      label("_rateSectionLabel", "Rate", Just::Centre),
      label("_valueLabel", "Value", Just::Centre),
      multi("_playStopMBtn", DualLfo::kRunState, "Stop|Play").icons(Icon::Stop, Icon::Play).accent(),
      label("_runModeLabel", "Run Mode:"),
      menu("_runModeMenu", DualLfo::kRunMode, "lfoRunMode").body(),
      push("_resetBtn", DualLfo::kReset).icons(Icon::Reset, Icon::Reset).accent(),
      label("_pmodLabel", "Param Mod:"),
  };
  static constexpr Frame kFrames[] = {
      {"_waveBlock", LeftEnd}, {"_levelBlock"}, {"_modBlock"}, {"_transBlock", RightEnd}, {"_pmodBlock", LeftEnd}};
};
