#pragma once
#include "model/modules/hosted/wrapped_effects.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

// The panels of the dynamics processor, the pitch shifter and the reverb.

// For a wrapped effect that has no controls of its own.
class KCCustomAuCtlr final : public ModuleEditor<KCCustomAuCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCCustomAuCtlr", "CustomAuDetail"};
};

class KCDynamicsAuCtlr final : public ModuleEditor<KCDynamicsAuCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::DynamicsAu;
  static constexpr EditorDecl kDecl{"KCDynamicsAuCtlr", nullptr, "Dynamics"};
  static constexpr Control kControls[] = {
      label("thresholdLabel", "Threshold"),
      slider("thresholdSlider", M::kThreshold, -100, 20).body().withBox("thresholdNumBox", 1),
      label("headRoomLabel", "HeadRoom"),
      slider("headRoomSlider", M::kHeadroom, 0.1f, 40).body().withBox("headRoomNumBox", 2),
      label("expRatioLabel", "Exp.Ratio"),
      slider("expRatioSlider", M::kExpRatio, 1, 50).body().withBox("expRatioNumBox", 2),
      label("expThresholdLabel", "Exp.Threshold"),
      slider("expThresholdSlider", M::kExpThreshold, -120, 0).body().withBox("expThresholdNumBox", 2),
      label("attackLabel", "Attack"),
      slider("attackSlider", M::kAttack, 0.001f, 0.3f).body().withBox("attackNumBox", 3),
      label("releaseLabel", "Release"),
      slider("releaseSlider", M::kRelease, 0.01f, 3).body().withBox("releaseNumBox", 2),
      label("masterGainLabel", "Gain"),
      knob("masterGainKnob", M::kGain, -40, 40).body().withBox("masterGainNumBox", 3),
  };
};

class KCPitchAuCtlr final : public ModuleEditor<KCPitchAuCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::PitchAu;
  static constexpr EditorDecl kDecl{"KCPitchAuCtlr", nullptr, "Pitch"};
  static constexpr Control kControls[] = {
      label("pitchLabel", "Pitch"),
      slider("pitchSlider", M::kPitch, -1200, 1200).body().withBox("pitchNumBox", 0),
      label("dryWetLabel", "DryWet"),
      slider("dryWetSlider", M::kDryWet, 0, 100).body().withBox("dryWetNumBox", 0),
  };
};

class KCReverbAuCtlr final : public ModuleEditor<KCReverbAuCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::ReverbAu;
  static constexpr EditorDecl kDecl{"KCReverbAuCtlr", "ReverbAuDetail", "Reverb"};
  static constexpr Control kControls[] = {
      label("dryWetLabel", "Dry/Wet Mix"),
      knob("dryWetKnob", M::kDryWet, 0, 100).body().withBox("dryWetNumBox", 2),
      label("smallLargeMixLabel", "Small/Large Mix"),
      slider("smallLargeMixSlider", M::kSmallLargeMix, 0, 100).body().withBox("smallLargeMixNumBox", 2),
      label("smallSizeLabel", "Small Size"),
      slider("smallSizeSlider", M::kSmallSize, 0.0001f, 0.05f).body().withBox("smallSizeNumBox", 4),
      label("largeSizeLabel", "Large Size"),
      slider("largeSizeSlider", M::kLargeSize, 0.005f, 0.15f).body().withBox("largeSizeNumBox", 3),
      label("preDelayLabel", "Pre-Delay"),
      slider("preDelaySlider", M::kPreDelay, 0.001f, 0.03f).body().withBox("preDelayNumBox", 4),
      label("largeDelayLabel", "Large Delay"),
      slider("largeDelaySlider", M::kLargeDelay, 0.001f, 0.1f).body().withBox("largeDelayNumBox", 3),
      label("smallDensityLabel", "Small Density"),
      slider("smallDensitySlider", M::kSmallDensity, 0, 1).body().withBox("smallDensityNumBox", 3),
      label("largeDensityLabel", "Large Density"),
      slider("largeDensitySlider", M::kLargeDensity, 0, 1).body().withBox("largeDensityNumBox", 3),
      label("smallBrightnessLabel", "Small Brightness"),
      slider("smallBrightnessSlider", M::kSmallBrightness, 0.1f, 1).body().withBox("smallBrightnessNumBox", 3),
      label("largeBrightnessLabel", "Large Brightness"),
      slider("largeBrightnessSlider", M::kLargeBrightness, 0.1f, 1).body().withBox("largeBrightnessNumBox", 3),
      label("smallDelayRangeLabel", "Small Delay Range"),
      slider("smallDelayRangeSlider", M::kSmallDelayRange, 0, 1).body().withBox("smallDelayRangeNumBox", 3),
      label("largeDelayRangeLabel", "Large Delay Range"),
      slider("largeDelayRangeSlider", M::kLargeDelayRange, 0, 1).body().withBox("largeDelayRangeNumBox", 3),
      label("modulationRateLabel", "Mod Rate"),
      slider("modulationRateSlider", M::kModulationRate, 0, 2).body().withBox("modulationRateNumBox", 3),
      label("modulationDepthLabel", "Mod Depth"),
      slider("modulationDepthSlider", M::kModulationDepth, 0, 1).body().withBox("modulationDepthNumBox", 3),
      label("filterBandwidthLabel", "Filter Bandwidth"),
      slider("filterBandwidthSlider", M::kFilterBandwidth, 0.05f, 4).body().withBox("filterBandwidthNumBox", 3),
      label("filterGainLabel", "Filter Gain"),
      slider("filterGainSlider", M::kFilterGain, -18, 18).body().withBox("filterGainNumBox", 3),
      label("filterFreqLabel", "Filter Freq"),
      knob("filterFreqKnob", M::kFilterFreq, 10, 22050).body().withBox("filterFreqNumBox", 3),
  };
};
