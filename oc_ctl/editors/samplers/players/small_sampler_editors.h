/*
 * Describes the panels of the plain sampler and the recorder, mostly as tables of controls.
 * LoopPanel binds what both have, the loop, volume, pan and transport controls, and leaves the
 * file and its outline to SamplePanel. The sampler adds tuning, sample start, envelope and a
 * button to load a file; the recorder adds only its waveform. Looks are given to whole kinds of
 * view first and to single outlets afterwards, so the later calls win.
 */
#pragma once
#include "model/modules/samplers/players/audio_sampler.h"
#include "oc_ctl/editors/samplers/players/sample_panel.h"
#include "views/kv_knob.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"

// What the panels of the plain sampler and the recorder both have.
class LoopPanel : public SamplePanel {
 public:
  using SamplePanel::SamplePanel;
  using M = quarlo_module::PlayerIds;

  void createBindings() override {
    static constexpr Control kLoopControls[] = {
        label("loopStartLabel", "Loop Start"),
        slider("loopStartSlider", M::kLoopStart).accent().withBox("loopStartNumBox", 3),
        label("loopEndLabel", "Loop End"),
        slider("loopEndSlider", M::kLoopEnd, 0.01f, 100).accent().withBox("loopEndNumBox", 3),
        label("volumeLabel", "Volume", Just::Centre),
        knob("volumeKnob", M::kVolume).accent(),
        label("panLabel", "Pan", Just::Centre),
        knob("panKnob", M::kPan).centred().accent(),
        label("crossFadeLabel", "X-Fade", Just::Centre),
        knob("crossFadeKnob", M::kCrossFade).accent(),
        multi("playStopMBtn", M::kRunState, "Stop|Play").icons(Icon::Stop, Icon::Play).accent(),
        toggle("loopModeBtn", M::kLoopMode, "loop").accent(),
        toggle("autoStartBtn", M::kAutoStart, "auto").accent(),
    };
    for (const Control& control : kLoopControls) setup(control);
    SamplePanel::createBindings();
    // This walks the whole body, so it also reaches sliders that LoopPanel doesn't bind itself,
    // such as the sampler's startSlider. Fields that a Look leaves out keep what the view had.
    Look{.background = darkGround(), .main = yellow(), .border = accentColor(), .borderless = true}
        .applyToEvery<KVSlider>(*bodyView());
    Look{.background = darkGround(), .text = lightText(), .borderless = true}.applyToEvery<KVNumberBox>(*bodyView());
    Look{.background = darkGround(), .main = yellow()}.applyToEvery<KVKnob>(*bodyView());
    dress({"audioWaveform"}, {.border = accentColor()});
    // Only the right-hand corners are named. The radius has to be given as well, because Look
    // ignores the corners while it is 0.
    dress({"playStopMBtn"}, {.background = paletteColor("Gray4Clr"),
                             .borderless = true,
                             .radius = 5,
                             .corners = {.topRight = Corner::Rounded, .bottomRight = Corner::Rounded}});
    dress({"loopModeBtn", "autoStartBtn"}, {.background = paletteColor("Gray3Clr"), .main = yellow()});
  }
};

// The sampler has a single place, since numPlaces stays at 1; that is why the load button always
// fills place 0.
class KCAudioSamplerCtlr final : public ModuleEditor<KCAudioSamplerCtlr, LoopPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCAudioSamplerCtlr", nullptr, nullptr, kPaleBlueGrey};
  // The waveform is tied to the sample start and both loop points. Each of them is therefore on
  // the panel twice, the other time as a slider here or in LoopPanel.
  static constexpr Control kControls[] = {
      label("sampleLbl", "Audio File:", Just::Left),
      label("sampleNameLbl", "", Just::Left),
      label("baseNoteNumLabel", "Tuning", Just::Centre),
      knob("baseNoteNumKnob", M::kTune).centred().accent().withBox("baseNoteNumNumBox", 2),
      label("startLabel", "Start"),
      slider("startSlider", M::kSampleStart).accent().withBox("startNumBox", 3),
      waveform<M::kSampleStart, M::kLoopStart, M::kLoopEnd>("audioWaveform"),
      label("attackLabel", "Attack", Just::Centre),
      knob("attackKnob", M::kAttack).accent(),
      label("holdLabel", "Hold", Just::Centre),
      knob("holdKnob", M::kHoldTime).accent(),
      label("decayLabel", "Decay", Just::Centre),
      knob("decayKnob", M::kDecay).accent(),
      label("sustainLabel", "Sustain", Just::Centre),
      knob("sustainKnob", M::kSustain).accent(),
      label("releaseLabel", "Release", Just::Centre),
      knob("releaseKnob", M::kRelease).accent(),
      label("velocitySenseLabel", "Vel.Sense.", Just::Centre),
      knob("velocitySenseKnob", M::kVelocitySense).accent(),
      toggle("constLoopPitchBtn", M::kConstLoopPitch, "CP").accent(),
  };
  // The blocks form two rows, each running from a LeftEnd to a RightEnd: first three blocks, then
  // two.
  static constexpr Frame kFrames[] = {{"leftBlock", LeftEnd},
                                      {"waveBlock"},
                                      {"rightBlock", RightEnd},
                                      {"envelopeBlock", LeftEnd},
                                      {"volumeBlock", RightEnd}};

  void createBindings() override {
    // The bare `this` holds because the action is stored in the editor itself, and a press keeps
    // the editor alive until the function has returned.
    setupAction("loadSampleBtn", "Load", [this] { doLoadSampleDialog(0); });
    ModuleEditor::createBindings();
    setTitleFont({"sampleLbl", "sampleNameLbl"});
    dress({"loadSampleBtn"}, {.background = darkGround(), .text = lightText(), .borderless = true});
    // Has to come after ModuleEditor::createBindings, in which LoopPanel gives each number box the
    // dark ground; done earlier, the accent would be painted over.
    dress({"baseNoteNumNumBox"}, {.background = accentColor()});
    dress({"constLoopPitchBtn"},
          {.background = darkGround(), .main = yellow(), .text = lightText(), .borderless = true, .radius = 7});
  }

 protected:
  // The place is ignored, as there is only one name label.
  void showAudioFile(int, const std::string& path) override { showPathIn("sampleNameLbl", path); }
};

class KCAudioRecorderCtlr final : public ModuleEditor<KCAudioRecorderCtlr, LoopPanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCAudioRecorderCtlr", nullptr, nullptr, kPaleBlueGrey};
  // The first argument is where the sampler gives its sample start; the recorder's panel has no
  // such control.
  static constexpr Control kControls[] = {waveform<0, M::kLoopStart, M::kLoopEnd>("audioWaveform")};
  static constexpr Frame kFrames[] = {{"waveBlock", LeftEnd}, {"volumeBlock"}, {"rightBlock", RightEnd}};

  // Replaces SamplePanel's answer, which accepts sounds as well as whatever the base class can
  // load.
  bool canLoadFile(const std::string&) override { return false; }
};
