#pragma once
#include "model/rack/stack_io/group_out.h"
#include "oc_ctl/routing/kc_mod_routing_ctlr.h"

using quarlo_module::GroupOut;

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
      toggle("_midiOutMuteBtn", GroupOut::kMidiMute, "Mute").body(),
      toggle("_audioOutMuteBtn", GroupOut::kAudioMute, "Mute").body(),
      playsTo("_cv1OutMenu", GroupOut::kCvOut1, quarlo_primitive::kCvPort),
      playsTo("_cv2OutMenu", GroupOut::kCvOut2, quarlo_primitive::kCvPort),
      playsTo("_cv3OutMenu", GroupOut::kCvOut3, quarlo_primitive::kCvPort),
      playsTo("_audioAux1Menu", GroupOut::kAuxOut1, quarlo_primitive::kAudioPort),
      playsTo("_audioAux2Menu", GroupOut::kAuxOut2, quarlo_primitive::kAudioPort),
      playsTo("_audioAux3Menu", GroupOut::kAuxOut3, quarlo_primitive::kAudioPort),
      playsTo("_audioAux4Menu", GroupOut::kAuxOut4, quarlo_primitive::kAudioPort),
      playsTo("_audioAux5Menu", GroupOut::kAuxOut5, quarlo_primitive::kAudioPort),
      playsTo("_audioAux6Menu", GroupOut::kAuxOut6, quarlo_primitive::kAudioPort),
      playsTo("_audioAux7Menu", GroupOut::kAuxOut7, quarlo_primitive::kAudioPort),
      playsTo("_audioAux8Menu", GroupOut::kAuxOut8, quarlo_primitive::kAudioPort),
      playsTo("_midiOutMenu", GroupOut::kMidiOut, quarlo_primitive::kMidiPort),
      playsTo("_audioOutMenu", GroupOut::kAudioOut, quarlo_primitive::kAudioPort),
      playsTo("_clockOutMenu", GroupOut::kClockOut, quarlo_primitive::kClockPort),
  };
  double topMarginForPortViews() const override { return 20; }
};
