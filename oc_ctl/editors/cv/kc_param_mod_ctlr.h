/*
 * Shows two rows of target controls and leaves it to ModulatorEditor to keep them in step. Since
 * kRangeBoxes is an array, makeTargets builds a ModTarget per entry: the first gets channel 0 and
 * the outlets with a 1, the second channel 1 and the outlets with a 2.
 */
#pragma once
#include "model/modules/cv/processors/param_mod.h"
#include "oc_ctl/editors/cv/kc_param_mod_helper.h"

// The panel of the parameter modulator: a row for each of its two targets.
class KCParamModCtlr final : public ModulatorEditor<KCParamModCtlr> {
 public:
  using ModulatorEditor::ModulatorEditor;
  using M = quarlo_module::ParamMod;
  static constexpr EditorDecl kDecl{"KCParamModCtlr"};
  // The order counts: an entry's position is the channel of its target, so its boxes have to be
  // those of the same row.
  static constexpr ModTarget::RangeBoxes kRangeBoxes[] = {{"_minValue1NBox", "_maxValue1NBox"},
                                                          {"_minValue2NBox", "_maxValue2NBox"}};
  // A line with times is repeated per voice with a number for the #: _module#Menu becomes
  // _module1Menu and _module2Menu, the names that ModTarget::views builds. The 0 to 1 of the range
  // boxes holds until a target parameter brings its own limits. The rate has one control for both
  // rows, bound with kEveryIndex.
  static constexpr Control kControls[] = {
      menu("_module#Menu", quarlo_module::kModTargetModule, nullptr).body().times(M::kVoices),
      menu("_param#Menu", quarlo_module::kModTargetParam, nullptr).body().times(M::kVoices),
      whole("_paramIndex#NBox", quarlo_module::kModTargetIndex, 1, 1).body().times(M::kVoices),
      real("_minValue#NBox", M::kMin, 0, 1).body().sendsFloats().times(M::kVoices),
      real("_maxValue#NBox", M::kMax, 0, 1).body().sendsFloats().times(M::kVoices),
      toggle("_muteBtn#", M::kMute, "Mute").body().times(M::kVoices),
      toggle("_autoScaleBtn#", M::kAutoScale).body().times(M::kVoices),
      multi("_dataRateMBtn", param(quarlo_module::kModDataRate, kEveryIndex), "L|M|H").body(),
      label("_moduleLabel", "Target Module", Just::Centre),
      label("_paramLabel", "Target Param", Just::Centre),
      label("_indexLabel", "Index", Just::Centre),
      label("_controlInLabel", "Modulation Source", Just::Centre),
      label("_source#Label", "CV In #", Just::Centre).times(M::kVoices),
      label("_autoScaleLabel", "AutoScale", Just::Centre),
      label("_rateSectionLabel", "Rate", Just::Centre),
      label("_valueLabel", "Value", Just::Centre),
      value("_value#Label", M::kOutValue).times(M::kVoices),
      label("_minLabel", "Min", Just::Centre),
      label("_maxLabel", "Max", Just::Centre),
  };
  std::string moduleSettingsDirName() const override { return "ParamMod"; }
};
