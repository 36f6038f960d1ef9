/*
 * Shows an envelope's stages as knobs and as a curve, and scales both to the chosen knob range. A
 * change of M::kRange goes to setKnobRange first, which gives the knobs and the curve their
 * longest time, and then on to ModulatorEditor like the other parameters. ModulatorEditor also
 * runs the target section, through one ModTarget with the default outlet names, so _module1Menu,
 * _param1Menu, _paramIndex1NBox, _minValueNumBox and _maxValueNumBox must keep those names.
 */
#pragma once
#include "model/modules/cv/sources/envelope.h"
#include "oc_ctl/editors/cv/kc_param_mod_helper.h"
#include "oc_ctl/editors/facets.h"
#include "views/kv_knob.h"

// The panel of the envelope: its stages as knobs and as a curve that can be dragged.
class KCEnvelopeCtlr final : public ModulatorEditor<KCEnvelopeCtlr> {
 public:
  using ModulatorEditor::ModulatorEditor;
  using M = quarlo_module::Envelope;
  static constexpr EditorDecl kDecl{"KCEnvelopeCtlr", "EnvelopeDetail", "Envelope", {17 / 18.f, 0.2f, 0.45f}};
  // The 0 to 60 of the four time knobs is where they start; setKnobRange replaces the upper end.
  // The menus for target module and parameter are given nullptr since ModTarget supplies theirs at
  // run time, and the limit of 1 on the index box is raised by the helper to the number of
  // elements the target has.
  static constexpr Control kControls[] = {
      label("_attackLbl", "Attack", Just::Centre),
      knob("_attackKnob", M::kAttack, 0, 60).accent().withBox("_attackNumBox", 4),
      label("_attackCurveLbl", "Curve", Just::Centre),
      knob("_attackCurveKnob", M::kAttackCurve).accent().centred(),
      label("_holdTimeLbl", "Hold", Just::Centre),
      knob("_holdTimeKnob", M::kHold, 0, 60).accent().withBox("_holdTimeNumBox", 4),
      label("_decayLbl", "Decay", Just::Centre),
      knob("_decayKnob", M::kDecay, 0, 60).accent().withBox("_decayNumBox", 4),
      label("_decayCurveLbl", "Curve", Just::Centre),
      knob("_decayCurveKnob", M::kDecayCurve).accent().centred(),
      label("_sustainLbl", "Sustain", Just::Centre),
      knob("_sustainKnob", M::kSustain).accent().withBox("_sustainNumBox", 2),
      label("_releaseLbl", "Release", Just::Centre),
      knob("_releaseKnob", M::kRelease, 0, 60).accent().withBox("_releaseNumBox", 4),
      label("_releaseCurveLbl", "Curve", Just::Centre),
      knob("_releaseCurveKnob", M::kReleaseCurve).accent().centred(),
      label("_envModeLbl", "Mode"),
      menu("_envModeMenu", M::kMode, "EnvMode").body(),
      label("_envTimeModeLbl", "Timing"),
      menu("_envTimeModeMenu", M::kTimeMode, "EnvTimeMode").body(),
      label("_envRangeLbl", "Knob Range"),
      menu("_envRangeMenu", M::kRange, "EnvRange").body(),
      envelope<M::kAttack, M::kAttackCurve, M::kHold, M::kDecay, M::kDecayCurve, M::kSustain, M::kRelease,
               M::kReleaseCurve, M::kMode, M::kCurrTime, M::kCurrValue, M::kCurrStage>("_envelopeView"),
      push("_triggerBtn", event(M::kTrigger), "Trig").accent(),
      label("_targetRangeLbl", "Output Range:", Just::Centre),
      real("_minValueNumBox", quarlo_module::kModMin).accent(),
      real("_maxValueNumBox", quarlo_module::kModMax).accent(),
      push("_resetBtn", M::kReset).icons(Icon::Reset, Icon::Reset).accent(),
      multi("_playStopMBtn", M::kRunState, "Stop|Play").icons(Icon::Stop, Icon::Play).accent(),
      menu("_module1Menu", quarlo_module::kModTargetModule, nullptr).accent(),
      menu("_param1Menu", quarlo_module::kModTargetParam, nullptr).accent(),
      whole("_paramIndex1NBox", quarlo_module::kModTargetIndex, 1, 1).accent(),
      toggle("_muteBtn1", quarlo_module::kModMute, "Mute").accent(),
      multi("_dataRateMBtn", param(quarlo_module::kModDataRate, kEveryIndex), "L|M|H").accent(),
      label("_moduleLabel", "Target Module", Just::Centre),
      label("_paramLabel", "Target Param", Just::Centre),
      label("_indexLabel", "Index", Just::Centre),
      label("_rateSectionLabel", "Rate", Just::Centre),
      label("_valueLabel", "Value", Just::Centre),
      label("_pmodLabel", "Param Mod:"),
  };
  static constexpr Frame kFrames[] = {{"_attackBlock", LeftEnd},
                                      {"_holdBlock"},
                                      {"_decayBlock"},
                                      {"_sustainBlock"},
                                      {"_releaseBlock", RightEnd},
                                      {"_transBlock", RightEnd},
                                      {"_pmodBlock", LeftEnd}};

  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override {
    // The range is handled before the base class gets the value, so what the base shows next meets
    // knobs that already have their new limits.
    if (id == M::kRange) setKnobRange(value.asInt());
    ModulatorEditor::updateParamId(id, index, value, ignoreTag);
  }

 private:
  void setKnobRange(int range) {
    constexpr float kLongestTyped = 100;
    constexpr std::pair<const char*, unsigned> kTimes[] = {
        {"_attack", M::kAttack}, {"_holdTime", M::kHold}, {"_decay", M::kDecay}, {"_release", M::kRelease}};
    // The number is about to index kLongestTime, so one outside the known ranges leaves the knobs
    // as they are.
    if (range < M::kLowRange || range > M::kExponentialRange) return;
    const float longest = M::kLongestTime[range];
    out<KVEnvelope>("_envelopeView").setMaxTime(longest);
    for (const auto& [stage, id] : kTimes) {
      auto& knob = out<KVKnob>(std::string(stage) + "Knob");
      // The mode comes first, so that the longest time is converted in the scale the knob will
      // use.
      knob.setValueMode(range == M::kExponentialRange ? KVView::Level : KVView::Plain);
      knob.setMaxValue(knob.convertExternalValueToInternal(longest));
      // The time comes from the known value and not from the knob, which a shorter range may have
      // cut. With a longest time of 10, a known 25 puts the knob at 10; with a longest time of 60
      // the same 25 is shown in full.
      knob.setFloatValue(std::min(knownValue(id).asFloat(), longest));
      // Typed times may go beyond the knob, up to 100 whatever the range.
      out<KVNumberBox>(std::string(stage) + "NumBox").setMaxValue(kLongestTyped);
    }
  }
};
