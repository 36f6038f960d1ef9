/*
 * Describes the sample synth's editor mostly as data: constexpr tables name each control's outlet,
 * the parameter it is bound to and its look. The methods add what the tables cannot hold, namely
 * the file name, the waveform, the modulation menus and the speech. The implementation finds views
 * by the same outlet strings, so an outlet renamed in a table has to be renamed there too.
 */
#pragma once
#include "model/modules/samplers/players/audio_player.h"
#include "oc_ctl/editors/samplers/players/sample_panel.h"
#include "platform/speech.h"
#include "platform/ui/timer.h"
#include "views/view_images.h"

// The sample synth. Its sample is chosen, dropped on the waveform, or spoken into a new file of the project.
class KCAudioPlayerCtlr final : public ModuleEditor<KCAudioPlayerCtlr, SamplePanel> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::AudioPlayer;
  static constexpr EditorDecl kDecl{"KCAudioPlayerCtlr", "AudioPlayerDetail", "AudioSample", kBlueGrey};
  // Both link toggles share these two pictures, the linked one given first.
  static constexpr int kLinked = imageNamed("SampleLinkOn"), kUnlinked = imageNamed("SampleLinkOff");
  // A # in an outlet stands for the slot number, counted from 1: with times(M::kSlots),
  // _mod#SrcMenu becomes _mod1SrcMenu, _mod2SrcMenu, the names propertyChanged fills. Those menus
  // get nullptr instead of a list name because their entries come from the module as a property. A
  // control with withBox has a number box beside it for the same parameter. _sampleNameLbl starts
  // empty and is filled by showAudioFile.
  static constexpr Control kControls[] = {
      label("sampleLbl", "Audio File:", Just::Left),
      label("_sampleNameLbl", "", Just::Left),
      label("_tuningLabel", "Tuning", Just::Centre),
      knob("_tuningKnob", M::kTune).centred().accent().withBox("_tuningNumBox", 3),
      label("_baseNoteNumLabel", "BaseNote", Just::Centre),
      whole("_baseNoteNumNumBox", M::kBaseNote, 1, 127).noteNames().allowNoteNames().accent(),
      label("_startLabel", "Start"),
      slider("_startSlider", M::kSampleStart).accent().withBox("_startNumBox", 3),
      label("_loopStartLabel", "LpStart"),
      slider("_loopStartSlider", M::kLoopStart).accent().withBox("_loopStartNumBox", 3),
      label("_loopEndLabel", "Lp End"),
      slider("_loopEndSlider", M::kLoopEnd, 0.01f, 100).accent().withBox("_loopEndNumBox", 3),
      toggle("_startLoopStartLinkBtn", M::kLinkLoopStart).pictures(kLinked, kUnlinked).accent().noBorder(),
      toggle("_loopStartEndLinkBtn", M::kLinkLoopEnd).pictures(kLinked, kUnlinked).accent().noBorder(),
      waveform<M::kSampleStart, M::kLoopStart, M::kLoopEnd>("audioWaveform"),

      label("_ampEnvLabel", "Amp Envelope", Just::Centre),
      label("_attackLabel", "Attack", Just::Centre),
      knob("_attackKnob", M::kAttack).accent(),
      label("_holdLabel", "Hold", Just::Centre),
      knob("_holdKnob", M::kHoldTime).accent(),
      label("_decayLabel", "Decay", Just::Centre),
      knob("_decayKnob", M::kDecay).accent(),
      label("_sustainLabel", "Sust.", Just::Centre),
      knob("_sustainKnob", M::kSustain).accent(),
      label("_releaseLabel", "Release", Just::Centre),
      knob("_releaseKnob", M::kRelease).accent(),
      label("_filtEnvLabel", "Filter Envelope", Just::Centre),
      label("_env2AttackLabel", "Attack", Just::Centre),
      knob("_env2AttackKnob", M::kEnv2Attack).accent(),
      label("_env2HoldLabel", "Hold", Just::Centre),
      knob("_env2HoldKnob", M::kEnv2HoldTime).accent(),
      label("_env2DecayLabel", "Decay", Just::Centre),
      knob("_env2DecayKnob", M::kEnv2Decay).accent(),
      label("_env2SustainLabel", "Sust.", Just::Centre),
      knob("_env2SustainKnob", M::kEnv2Sustain).accent(),
      label("_env2ReleaseLabel", "Release", Just::Centre),
      knob("_env2ReleaseKnob", M::kEnv2Release).accent(),

      label("_filterModeLabel", "Filter", Just::Centre),
      menu("_filterModeMenu", M::kFilterMode, "FilterAllModeMenu").accent(),
      label("_cutoffLabel", "Cutoff", Just::Centre),
      knob("_cutoffKnob", M::kCutoff).accent(),
      label("_cutoffAdjustLabel", "Env.Amt.", Just::Centre),
      knob("_cutoffAdjustKnob", M::kCutoffAdjust).centred().accent(),
      label("_resonanceLabel", "Res.", Just::Centre),
      knob("_resonanceKnob", M::kResonance).accent(),

      label("_volumeLabel", "Volume", Just::Centre),
      knob("_volumeKnob", M::kVolume).accent(),
      label("_panLabel", "Pan", Just::Centre),
      knob("_panKnob", M::kPan).centred().accent(),
      label("_velocitySenseLabel", "Vel.Sense.", Just::Centre),
      knob("_velocitySenseKnob", M::kVelocitySense).accent(),
      label("_crossFadeLabel", "X-Fade", Just::Centre),
      knob("_crossFadeKnob", M::kCrossFade).accent(),
      multi("_playStopMBtn", M::kRunState, "Stop|Play").icons(Icon::Stop, Icon::Play).accent(),
      toggle("_loopModeBtn", M::kLoopMode, "loop").accent(),
      toggle("_autoStartBtn", M::kAutoStart, "auto").accent(),
      toggle("_constLoopPitchBtn", M::kConstLoopPitch, "CP").accent(),

      label("_modSrcLabel", "Mod Source", Just::Centre),
      label("_modDestLabel", "Mod Destination", Just::Centre),
      label("_modAmtLabel", "Amount", Just::Centre),
      menu("_mod#SrcMenu", M::kModSource, nullptr).accent().times(M::kSlots),
      menu("_mod#DestMenu", M::kModDestination, nullptr).accent().times(M::kSlots),
      knob("_mod#AmountKnob", M::kModAmount).centred().accent().withBox("_mod#AmountNumBox", 2).times(M::kSlots),
      label("_lfo1Label", "LFO", Just::Centre),
      label("_lfo1WaveLabel", "Wave", Just::Centre),
      menu("_lfo1WaveMenu", M::kLfoWaveform, "LfoWaveformMenu").accent(),
      label("_lfo1UnitLabel", "Unit", Just::Centre),
      menu("_lfo1UnitMenu", M::kLfoUnit, "LfoBaseUnitMenu").accent(),
      knob("_lfo1RateKnob", M::kLfoFrequency, 1, 50).accent().withBox("_lfo1RateNumBox", 2),
      label("_bendRangeLabel", "Bend Range", Just::Centre),
      label("_bendRangeUpLabel", "Up", Just::Centre),
      menu("_bendRangeUpMenu", M::kBendRangeUp, "0to24").accent(),
      label("_bendRangeDownLabel", "Dn", Just::Centre),
      menu("_bendRangeDownMenu", M::kBendRangeDown, "0to24").accent(),
  };
  static constexpr Frame kFrames[] = {
      {"_leftBlock", BothEnds},     {"_waveBlock", BothEnds},       {"_rightBlock", BothEnds},
      {"_envelopeBlock", BothEnds}, {"_filterBlock", BothEnds},     {"_volumeBlock", BothEnds},
      {"_lfo1Block", BothEnds},     {"_modulationBlock", BothEnds}, {"_velSenseBlock", BothEnds}};

  // Sets up the Load and Speak actions before the base class creates its bindings, and requests
  // the modulation sources and destinations after them.
  void createBindings() override;
  // Receives the answers to the getProperty calls made in createBindings and getAudioWaveform:
  // modulation lists fill their menus, waveform segments go to showSegment, and the rest is left
  // to the base class.
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;

 protected:
  // The place number is ignored, since this editor has a single sample, at place 0.
  void showAudioFile(int, const std::string& path) override { showPathIn("_sampleNameLbl", path); }
  // Only sends the requests. The outline appears bit by bit as the segments arrive, so nothing has
  // been drawn when this returns.
  void getAudioWaveform(int place) override;

 private:
  void dressViews();
  void showSegment(const quarlo_model::WaveformSegment&);
  // Needs a saved project, because the speech is written to a file in the project's audio folder;
  // without one it shows a message and stops.
  void doSpeakDialog();
  // Called at every tick of speechTimer_. It returns at once until the speech is ready, then loads
  // the new file or reports an error, and stops the timer.
  void takeSpeech();

  // Two values for each column, zero at first. The count has to stay in parentheses: in braces it
  // would make a vector with one element. The buffer is kept from sample to sample, so columns not
  // yet answered still show the previous outline.
  std::vector<float> outline_ = std::vector<float>(2 * kColumns);
  // Holds a result only from doSpeakDialog until takeSpeech calls get(). The timer is started
  // after this is assigned, so its first tick finds a future it can wait on.
  std::future<platform::Speech> speech_;
  // Setting it to null ends the polling. Members are destroyed in reverse order, so declared here
  // it goes before speech_, and no tick can meet a future already destroyed.
  std::unique_ptr<ui::Timer> speechTimer_;  // looks whether it is spoken
};
