#pragma once
#include "model/modules/audio/audio_envelope.h"
#include "model/modules/audio/env_follower.h"
#include "model/modules/audio/sine_osc.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

// Panels with a few controls and nothing more.

class KCEnvFollowerCtlr final : public ModuleEditor<KCEnvFollowerCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using EnvFollower = quarlo_module::EnvFollower;
  static constexpr EditorDecl kDecl{"KCEnvFollowerCtlr", nullptr, "EnvelopeFollower"};
  static constexpr Control kControls[] = {
      label("_attackLabel", "Attack (ms)"),
      slider("_attackSlider", EnvFollower::kAttack, 0, 100).body().withBox("_attackNumBox", 0),
      label("_releaseLabel", "Release (ms)"),
      slider("_releaseSlider", EnvFollower::kRelease, 0, 300).body().withBox("_releaseNumBox", 0),
  };
};

class KCSineOscCtlr final : public ModuleEditor<KCSineOscCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using SineOsc = quarlo_module::SineOsc;
  static constexpr EditorDecl kDecl{"KCSineOscCtlr", nullptr, "SineOsc"};
  static constexpr Control kControls[] = {
      label("frequencyLabel", "Pitch"),
      slider("frequencySlider", SineOsc::kNoteNumber, 0, 127).body().withBox("frequencyNumBox", 3),
  };
};

class KCAudioEnvelopeCtlr final : public ModuleEditor<KCAudioEnvelopeCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using AudioEnvelope = quarlo_module::AudioEnvelope;
  static constexpr EditorDecl kDecl{"KCAudioEnvelopeCtlr", nullptr, nullptr};
  static constexpr Control kControls[] = {
      label("attackLabel", "Attack"),
      slider("attackSlider", AudioEnvelope::kAttack, -35, 10).body().withBox("attackNumBox", 2),
      label("holdLabel", "Hold"),
      slider("holdSlider", AudioEnvelope::kHoldTime, -35, 10).body().withBox("holdNumBox", 2),
      label("decayLabel", "Decay"),
      slider("decaySlider", AudioEnvelope::kDecay, -35, 10).body().withBox("decayNumBox", 2),
      label("sustainLabel", "Sustain"),
      slider("sustainSlider", AudioEnvelope::kSustain, 0, 1).body().withBox("sustainNumBox", 2),
      label("releaseLabel", "Release"),
      slider("releaseSlider", AudioEnvelope::kRelease, -35, 10).body().withBox("releaseNumBox", 2),
      label("releaseCurveLabel", "Curve"),
      slider("releaseCurveSlider", AudioEnvelope::kReleaseCurve, 0, 1).body().withBox("releaseCurveNumBox", 2),
  };
};
