/*
 * Declares editor panels as data: a class identifies itself in kDecl, most list their controls in
 * kControls, and none has code of its own. ModuleEditor takes the class itself as template
 * argument, which lets it reach such static tables without a virtual call. In a table a slider or
 * knob ties the name of a view to a parameter of the model, and withBox adds the name of a number
 * box. The names are plain strings that the compiler cannot check, whereas a misspelt parameter
 * does not compile.
 */
#pragma once
#include "model/modules/hosted/wrapped_effects.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

// The panels of the dynamics processor, the pitch shifter and the reverb.

// For a wrapped effect that has no controls of its own.
class KCCustomAuCtlr final : public ModuleEditor<KCCustomAuCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  // There is no kControls here, so nothing in this class ties a view to a parameter.
  static constexpr EditorDecl kDecl{"KCCustomAuCtlr", "CustomAuDetail"};
};

// A label and a control for each parameter listed. M stands for the model class, so the whole
// table draws its parameters from one place; pointing M elsewhere changes them all.
class KCDynamicsAuCtlr final : public ModuleEditor<KCDynamicsAuCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::DynamicsAu;
  static constexpr EditorDecl kDecl{"KCDynamicsAuCtlr", nullptr, "Dynamics"};
  // The array takes its length from the entries, so a row can be added without a count to correct.
  // The outlet names need not match the parameters: masterGainKnob drives kGain.
  static constexpr Control kControls[] = {
      label("thresholdLabel", "Threshold"),
      slider("thresholdSlider", M::kThreshold).body().withBox("thresholdNumBox", 1),
      label("headRoomLabel", "HeadRoom"),
      slider("headRoomSlider", M::kHeadroom).body().withBox("headRoomNumBox", 2),
      label("expRatioLabel", "Exp.Ratio"),
      slider("expRatioSlider", M::kExpRatio).body().withBox("expRatioNumBox", 2),
      label("expThresholdLabel", "Exp.Threshold"),
      slider("expThresholdSlider", M::kExpThreshold).body().withBox("expThresholdNumBox", 2),
      label("attackLabel", "Attack"),
      slider("attackSlider", M::kAttack).body().withBox("attackNumBox", 3),
      label("releaseLabel", "Release"),
      slider("releaseSlider", M::kRelease).body().withBox("releaseNumBox", 2),
      label("masterGainLabel", "Gain"),
      knob("masterGainKnob", M::kGain).body().withBox("masterGainNumBox", 3),
  };
};

class KCPitchAuCtlr final : public ModuleEditor<KCPitchAuCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::PitchAu;
  static constexpr EditorDecl kDecl{"KCPitchAuCtlr", nullptr, "Pitch"};
  // KCReverbAuCtlr also has a dryWetNumBox, but there it goes with a knob and a parameter of
  // another model, so a change to this row does not carry over.
  static constexpr Control kControls[] = {
      label("pitchLabel", "Pitch"),
      slider("pitchSlider", M::kPitch).body().withBox("pitchNumBox", 0),
      label("dryWetLabel", "DryWet"),
      slider("dryWetSlider", M::kDryWet).body().withBox("dryWetNumBox", 0),
  };
};

class KCReverbAuCtlr final : public ModuleEditor<KCReverbAuCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::ReverbAu;
  static constexpr EditorDecl kDecl{"KCReverbAuCtlr", "ReverbAuDetail", "Reverb"};
  // Three sliders pass two numbers after the parameter, largeSize (0.005 and 0.15),
  // smallBrightness (0.1 and 1) and modulationRate (0 and 2); the others leave them out. The small
  // and the large version of a setting are separate parameters, so a change to one row does not
  // touch its twin.
  static constexpr Control kControls[] = {
      label("dryWetLabel", "Dry/Wet Mix"),
      knob("dryWetKnob", M::kDryWet).body().withBox("dryWetNumBox", 2),
      label("smallLargeMixLabel", "Small/Large Mix"),
      slider("smallLargeMixSlider", M::kSmallLargeMix).body().withBox("smallLargeMixNumBox", 2),
      label("smallSizeLabel", "Small Size"),
      slider("smallSizeSlider", M::kSmallSize).body().withBox("smallSizeNumBox", 4),
      label("largeSizeLabel", "Large Size"),
      slider("largeSizeSlider", M::kLargeSize, 0.005f, 0.15f).body().withBox("largeSizeNumBox", 3),
      label("preDelayLabel", "Pre-Delay"),
      slider("preDelaySlider", M::kPreDelay).body().withBox("preDelayNumBox", 4),
      label("largeDelayLabel", "Large Delay"),
      slider("largeDelaySlider", M::kLargeDelay).body().withBox("largeDelayNumBox", 3),
      label("smallDensityLabel", "Small Density"),
      slider("smallDensitySlider", M::kSmallDensity).body().withBox("smallDensityNumBox", 3),
      label("largeDensityLabel", "Large Density"),
      slider("largeDensitySlider", M::kLargeDensity).body().withBox("largeDensityNumBox", 3),
      label("smallBrightnessLabel", "Small Brightness"),
      slider("smallBrightnessSlider", M::kSmallBrightness, 0.1f, 1).body().withBox("smallBrightnessNumBox", 3),
      label("largeBrightnessLabel", "Large Brightness"),
      slider("largeBrightnessSlider", M::kLargeBrightness).body().withBox("largeBrightnessNumBox", 3),
      label("smallDelayRangeLabel", "Small Delay Range"),
      slider("smallDelayRangeSlider", M::kSmallDelayRange).body().withBox("smallDelayRangeNumBox", 3),
      label("largeDelayRangeLabel", "Large Delay Range"),
      slider("largeDelayRangeSlider", M::kLargeDelayRange).body().withBox("largeDelayRangeNumBox", 3),
      label("modulationRateLabel", "Mod Rate"),
      slider("modulationRateSlider", M::kModulationRate, 0, 2).body().withBox("modulationRateNumBox", 3),
      label("modulationDepthLabel", "Mod Depth"),
      slider("modulationDepthSlider", M::kModulationDepth).body().withBox("modulationDepthNumBox", 3),
      label("filterBandwidthLabel", "Filter Bandwidth"),
      slider("filterBandwidthSlider", M::kFilterBandwidth).body().withBox("filterBandwidthNumBox", 3),
      label("filterGainLabel", "Filter Gain"),
      slider("filterGainSlider", M::kFilterGain).body().withBox("filterGainNumBox", 3),
      label("filterFreqLabel", "Filter Freq"),
      knob("filterFreqKnob", M::kFilterFreq).body().withBox("filterFreqNumBox", 3),
  };
};
