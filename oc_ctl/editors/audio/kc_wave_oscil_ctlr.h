/*
 * Describes the wavetable oscillator's panel as constant tables of controls and frames, and
 * declares the few overrides that a table can't replace. The class passes itself to ModuleEditor
 * and builds on SamplePanel, so the tables can be read from the type without an instance. The
 * outlet strings tie the rows to the interface file and to the lookups in the source file, where a
 * misspelt name isn't caught by the compiler.
 */
#pragma once
#include "model/modules/audio/oscillator/wave_oscil.h"
#include "oc_ctl/editors/samplers/players/sample_panel.h"

// The oscillator. Its table is made in the detail, wave by wave.
class KCWaveOscilCtlr final : public ModuleEditor<KCWaveOscilCtlr, SamplePanel> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::WaveOscil;
  static constexpr EditorDecl kDecl{"KCWaveOscilCtlr", "WaveOscilDetail", "WavetableOscillator", kPaleBlueGrey};
  // A knob or slider without numbers takes the range that the module declares; kTimbreOffsetAmount
  // is held to 0 to 1 and kLoopEnd to 0.01 to 100 by their rows. The wavetable menu has a null key
  // because setupWavetablesMenu builds its items at run time. The wave number is a property, not a
  // parameter, and its changes stay out of undo.
  static constexpr Control kControls[] = {
      label("tuneModeLabel", "Tuning Mode", Just::Centre),
      multi("tuneModeMBtn", M::kTuningMode, "Track|Free").accent(),
      label("coarseTuningLabel", "Abs. Tuning", Just::Centre),
      knob("coarseTuningKnob", M::kAbsoluteTuning).accent().withBox("coarseTuningNumBox", 2),
      label("fineTuningLabel", "Fine Tune", Just::Centre),
      knob("fineTuningKnob", M::kFineTune).centred().accent().withBox("fineTuningNumBox", 2),
      label("intervalOffsetLabel", "Interval", Just::Centre),
      multi("intervalOffsetMBtn", M::kIntervalOffset, "-7|-6|-5|-4|-3|-2|-1|0|1|2|3|4|5|6|7").accent(),
      label("octaveOffsetLabel", "Octave", Just::Centre),
      multi("octaveOffsetMBtn", M::kOctaveOffset, "-4|-3|-2|-1|0|1|2|3|4").accent(),
      label("pitchOffsetAmt1Label", "Pitch Offset Amt.", Just::Centre),
      knob("pitchOffsetAmt1Knob", M::kPitchOffsetAmount).accent().withBox("pitchOffsetAmt1NumBox", 2),
      label("phaseModAmtLabel", "FM Amount", Just::Centre),
      knob("phaseModAmtKnob", M::kFmAmount).accent(),
      label("timbreLabel", "Timbre", Just::Centre),
      knob("timbreKnob", M::kTimbre).accent().withBox("timbreNumBox", 2),
      label("timbreOffsetAmtLabel", "Offset Amt.", Just::Centre),
      knob("timbreOffsetAmtKnob", M::kTimbreOffsetAmount, 0, 1).accent().withBox("timbreOffsetAmtNumBox", 2),
      label("wavetablesLbl", "Wave"),
      menu("wavetablesMenu", M::kWavetable, nullptr).accent(),
      label("sampleLbl", "Audio File:", Just::Left),
      label("sampleNameLbl", "", Just::Left),
      label("waveNumLabel", "WaveNum:"),
      multi("waveNumMBtn", property(M::kAudioWaveNumber), "1|2|3|4|5|6|7|8|9|10|11").accent().noUndo(),
      waveform<0, M::kLoopStart, M::kLoopEnd>("audioWaveform"),
      label("loopStartLabel", "Start"),
      slider("loopStartSlider", M::kLoopStart).accent().withBox("loopStartNumBox", 3),
      label("loopEndLabel", "End"),
      slider("loopEndSlider", M::kLoopEnd, 0.01f, 100).accent().withBox("loopEndNumBox", 3),
      push("buildBtn", event(M::kBuildWavetable), "Build & Load").accent(),
  };
  // The blocks form two runs, each opened by a LeftEnd and closed by a RightEnd: leftBlock to
  // volumeBlock, then waveBlock to rightBlock.
  static constexpr Frame kFrames[] = {{"leftBlock", LeftEnd},
                                      {"envelopeBlock"},
                                      {"volumeBlock", RightEnd},
                                      {"waveBlock", LeftEnd},
                                      {"rightBlock", RightEnd}};

  void createBindings() override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;

 protected:
  // The slot number is ignored, since the panel has a single label for the file name.
  void showAudioFile(int, const std::string& path) override { showPathIn("sampleNameLbl", path); }

 private:
  void dressViews();
  void showTuningMode(int mode);
  // Builds a new menu from the whole list each time, so names that have gone don't linger.
  void setupWavetablesMenu(const quarlo_base::ArrayList& names);
  void doImportDialog();
  void doExportDialog();
};
