#pragma once
#include "oc_ctl/routing/kc_mod_routing_ctlr.h"

// A stack's output: the devices and buses that its signals go to.
class KCGroupOutRoutingCtlr final : public ModuleEditor<KCGroupOutRoutingCtlr, KCModRoutingCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCGroupOutRoutingCtlr", nullptr, nullptr, {}, kBodyColor};
  static constexpr Control kControls[] = {
      label("_groupTitleLbl", "Stack Output", Just::Left),
      label("_midiOutLbl", "MIDI Out"),
      label("_audioOutLbl", "Audio Out"),
      label("_clockOutLbl", "Clock Out"),
      label("_cv1OutLbl", "CV 1"),
      label("_cv2OutLbl", "CV 2"),
      label("_cv3OutLbl", "CV 3"),
      label("_audioAux1Lbl", "Audio Aux 1"),
      label("_audioAux2Lbl", "Audio Aux 2"),
      label("_audioAux3Lbl", "Audio Aux 3"),
      label("_audioAux4Lbl", "Audio Aux 4"),
      label("_audioAux5Lbl", "Audio Aux 5"),
      label("_audioAux6Lbl", "Audio Aux 6"),
      label("_audioAux7Lbl", "Audio Aux 7"),
      label("_audioAux8Lbl", "Audio Aux 8"),
      toggle("_midiOutMuteBtn", 334, "Mute").body(),
      toggle("_audioOutMuteBtn", 335, "Mute").body(),
      playsTo("_cv1OutMenu", 351, quarlo_primitive::kCvPort),
      playsTo("_cv2OutMenu", 352, quarlo_primitive::kCvPort),
      playsTo("_cv3OutMenu", 353, quarlo_primitive::kCvPort),
      playsTo("_audioAux1Menu", 8500, quarlo_primitive::kAudioPort),
      playsTo("_audioAux2Menu", 8501, quarlo_primitive::kAudioPort),
      playsTo("_audioAux3Menu", 8502, quarlo_primitive::kAudioPort),
      playsTo("_audioAux4Menu", 8503, quarlo_primitive::kAudioPort),
      playsTo("_audioAux5Menu", 8504, quarlo_primitive::kAudioPort),
      playsTo("_audioAux6Menu", 8505, quarlo_primitive::kAudioPort),
      playsTo("_audioAux7Menu", 8506, quarlo_primitive::kAudioPort),
      playsTo("_audioAux8Menu", 8507, quarlo_primitive::kAudioPort),
      playsTo("_midiOutMenu", 188, quarlo_primitive::kMidiPort),
      playsTo("_audioOutMenu", 193, quarlo_primitive::kAudioPort),
      playsTo("_clockOutMenu", 336, quarlo_primitive::kClockPort),
  };
  double topMarginForPortViews() const override { return 20; }
};
