/*
 * Defines three panels purely by their tables: an envelope follower, a sine oscillator and an
 * audio envelope. Each pairs a label with a slider that has a number box for the same parameter,
 * and leaves binding and updates to ModuleEditor. No range is given in the rows, so the limits
 * come from the modules.
 */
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
  // The boxes show no decimals although the sliders are in decimal mode, so a time may lie between
  // the whole milliseconds on display.
  static constexpr Control kControls[] = {
      label("_attackLabel", "Attack (ms)"),
      slider("_attackSlider", EnvFollower::kAttack).body().withBox("_attackNumBox", 0),
      label("_releaseLabel", "Release (ms)"),
      slider("_releaseSlider", EnvFollower::kRelease).body().withBox("_releaseNumBox", 0),
  };
};

class KCSineOscCtlr final : public ModuleEditor<KCSineOscCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using SineOsc = quarlo_module::SineOsc;
  static constexpr EditorDecl kDecl{"KCSineOscCtlr", nullptr, "SineOsc"};
  // The pitch is a note number, not a frequency; three decimals make fractions of a semitone
  // visible, as in 60.250.
  static constexpr Control kControls[] = {
      label("frequencyLabel", "Pitch"),
      slider("frequencySlider", SineOsc::kNoteNumber).body().withBox("frequencyNumBox", 3),
  };
};

// Six stages, from attack to the curve of the release, share one form. A further stage needs its
// label, slider and box in the interface file under the same outlet names.
class KCAudioEnvelopeCtlr final : public ModuleEditor<KCAudioEnvelopeCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using AudioEnvelope = quarlo_module::AudioEnvelope;
  static constexpr EditorDecl kDecl{"KCAudioEnvelopeCtlr", nullptr, nullptr};
  static constexpr Control kControls[] = {
      label("attackLabel", "Attack"),
      slider("attackSlider", AudioEnvelope::kAttack).body().withBox("attackNumBox", 2),
      label("holdLabel", "Hold"),
      slider("holdSlider", AudioEnvelope::kHoldTime).body().withBox("holdNumBox", 2),
      label("decayLabel", "Decay"),
      slider("decaySlider", AudioEnvelope::kDecay).body().withBox("decayNumBox", 2),
      label("sustainLabel", "Sustain"),
      slider("sustainSlider", AudioEnvelope::kSustain).body().withBox("sustainNumBox", 2),
      label("releaseLabel", "Release"),
      slider("releaseSlider", AudioEnvelope::kRelease).body().withBox("releaseNumBox", 2),
      label("releaseCurveLabel", "Curve"),
      slider("releaseCurveSlider", AudioEnvelope::kReleaseCurve).body().withBox("releaseCurveNumBox", 2),
  };
};
