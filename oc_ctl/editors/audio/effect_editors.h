#pragma once
#include "model/modules/audio/audio_mixer.h"
#include "model/modules/audio/effects/audio_feedback.h"
#include "model/modules/audio/effects/filters.h"
#include "model/modules/audio/effects/levels.h"
#include "model/modules/audio/effects/mono_extract.h"
#include "model/modules/audio/effects/ring_mod.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

class KCLpFilterCtlr final : public ModuleEditor<KCLpFilterCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::LpFilter;
  static constexpr EditorDecl kDecl{"KCLpFilterCtlr", nullptr, "Filter"};
  static constexpr Control kControls[] = {
      label("cutoffLabel", "Cutoff"),
      slider("cutoffSlider", M::kCutoff, 0, 127).body().withBox("cutoffNumBox", 2),
      label("resonanceLabel", "Resonance"),
      slider("resonanceSlider", M::kResonance).body().withBox("resonanceNumBox", 2),
  };
};

class KCMultiFilterCtlr final : public ModuleEditor<KCMultiFilterCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::MultiFilter;
  static constexpr EditorDecl kDecl{"KCMultiFilterCtlr", nullptr, "Filter"};
  static constexpr Control kControls[] = {
      label("filterModeLabel", "Mode"),
      menu("filterModeMenu", M::kMode, "FilterModeMenu").body(),
      label("cutoffLabel", "Cutoff"),
      slider("cutoffSlider", M::kCutoff).body().withBox("cutoffNumBox", 2),
      label("resonanceLabel", "Resonance"),
      knob("resonanceKnob", M::kResonance).body().withBox("resonanceNumBox", 3),
      label("cutoffAdjustLabel", "CutoffAdjust"),
      knob("cutoffAdjustKnob", M::kCutoffAdjust).body().withBox("cutoffAdjustNumBox", 3),
  };
};

class KCRingModCtlr final : public ModuleEditor<KCRingModCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::RingMod;
  static constexpr EditorDecl kDecl{"KCRingModCtlr", nullptr, "RingMod"};
  static constexpr Control kControls[] = {
      label("_amountLabel", "Amount"),
      slider("_amountSlider", M::kAmount).body().withBox("_amountNumBox", 2),
      label("_frequencyLabel", "Pitch"),
      slider("_frequencySlider", M::kNoteNumber).body().withBox("_frequencyNumBox", 3),
      label("_wetDryLabel", "Dry/Wet Mix"),
      slider("_wetDrySlider", M::kWetDryMix).body().withBox("_wetDryNumBox", 0),
  };
};

class KCPanVolCtlr final : public ModuleEditor<KCPanVolCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::PanVol;
  static constexpr EditorDecl kDecl{"KCPanVolCtlr", nullptr, "PanVol"};
  static constexpr Control kControls[] = {
      toggle("muteBtn", M::kMute, "Mute").body(),
      label("panLabel", "Pan"),
      slider("panSlider", M::kPan).body().withBox("panNumBox", 2),
      label("volumeLabel", "Volume"),
      slider("volumeSlider", M::kVolume).body().withBox("volumeNumBox", 2),
  };
};

class KCCvAmpCtlr final : public ModuleEditor<KCCvAmpCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::CvAmp;
  static constexpr EditorDecl kDecl{"KCCvAmpCtlr", nullptr, "VCA"};
  static constexpr Control kControls[] = {
      label("_amountLabel", "CV Amount"),
      slider("_amountSlider", M::kAmount).body().withBox("_amountNumBox", 2),
      label("_baseLevelLabel", "Input Volume"),
      slider("_baseLevelSlider", M::kBaseVolume).body().withBox("_baseLevelNumBox", 0),
  };
};

class KCAudioFeedbackCtlr final : public ModuleEditor<KCAudioFeedbackCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::AudioFeedback;
  static constexpr EditorDecl kDecl{"KCAudioFeedbackCtlr", nullptr, "AudioFeedbackAssist"};
  static constexpr Control kControls[] = {
      label("_inputLevelLabel", "Input Level"),
      slider("_inputLevelSlider", M::kInputLevel).body().withBox("_inputLevelNumBox", 2),
      label("_outputLevelLabel", "Output Level"),
      slider("_outputLevelSlider", M::kOutputLevel).body().withBox("_outputLevelNumBox", 2),
      label("_fbkLevelLabel", "Fbk Level"),
      slider("_fbkLevelSlider", M::kFeedbackLevel).body().withBox("_fbkLevelNumBox", 2),
      toggle("_inputMuteBtn", M::kInputMute, "Mute").body(),
      toggle("_outputMuteBtn", M::kOutputMute, "Mute").body(),
      toggle("_fbkMuteBtn", M::kFeedbackMute, "Mute").body(),
  };
};

class KCMonoExtractCtlr final : public ModuleEditor<KCMonoExtractCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCMonoExtractCtlr", nullptr, "MonoExtraction"};
  static constexpr Control kControls[] = {
      label("_extractModeLabel", "Extraction Mode"),
      menu("_extractModeMenu", quarlo_module::MonoExtract::kExtractMode, "extrMode").body(),
  };
};

class KCCvToAudioCtlr final : public ModuleEditor<KCCvToAudioCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCCvToAudioCtlr", nullptr, "CvToAudio"};
};

// A double-click on a channel's name changes it.
class KCAudioMixerCtlr final : public ModuleEditor<KCAudioMixerCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::AudioMixer;
  static constexpr EditorDecl kDecl{"KCAudioMixerCtlr", nullptr, "AudioMixer"};
  static constexpr Control kControls[] = {
      value("channelLabel#", property(quarlo_module::kPropItemName), "Input #", Just::Right)
          .editable()
          .times(M::kChannels),
      toggle("muteBtn#", M::kMute, "Mute").body().times(M::kChannels),
      label("panLabel#", "Pan").times(M::kChannels),
      slider("panSlider#", M::kPan).body().withBox("panNumBox#", 2).times(M::kChannels),
      label("volumeLabel#", "Volume").times(M::kChannels),
      slider("volumeSlider#", M::kVolume).body().withBox("volumeNumBox#", 2).times(M::kChannels),
  };
};
