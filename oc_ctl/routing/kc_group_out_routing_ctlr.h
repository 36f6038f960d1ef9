/*
 * Describes the routing panel of a stack's output as a table of controls, and derives from it a
 * second panel in other colours. The second one declares no table, so the name kControls finds
 * that of its base class, and a control added there is recoloured here as well.
 */
#pragma once
#include "model/rack/stack_io/group_out.h"
#include "oc_ctl/routing/kc_mod_routing_ctlr.h"
#include "views/palette.h"

using quarlo_module::GroupOut;

// A stack's output: the devices and buses that its signals go to.
class KCGroupOutRoutingCtlr : public ModuleEditor<KCGroupOutRoutingCtlr, KCModRoutingCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCGroupOutRoutingCtlr", nullptr, nullptr, {}, kBodyColor};
  // The # in a repeated label stands for its number. The menus are written out one by one because
  // each names its own parameter, so a change of kNumAux also calls for a change in the aux menus
  // below.
  static constexpr Control kControls[] = {
      label("_groupTitleLbl", "Stack Output", Just::Left),
      label("_midiOutLbl", "MIDI Out"),
      label("_audioOutLbl", "Audio Out"),
      label("_clockOutLbl", "Clock Out"),
      label("_cv#OutLbl", "CV #").times(3),
      label("_audioAux#Lbl", "Audio Aux #").times(GroupOut::kNumAux),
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
  // As much as the lane behind the cables may reach above the first row, so in a body of the least
  // height the lane fills it from top to bottom. Fourteen rows would make that 20 + 14 * 18 + 8 =
  // 280.
  double topMarginForPortViews() const override { return 20; }
};

// The same controls in darker colours, for a type that names this class as its routing panel.
class KCMidiOutRoutingCtlr final : public ModuleEditor<KCMidiOutRoutingCtlr, KCGroupOutRoutingCtlr> {
 public:
  using Editor = ModuleEditor<KCMidiOutRoutingCtlr, KCGroupOutRoutingCtlr>;
  using Editor::Editor;
  static constexpr EditorDecl kDecl{"KCMidiOutRoutingCtlr"};
  // The base class goes first, so that the colours set here are the ones that last. Labels are
  // skipped, and with them the entries with a # in their name; each outlet looked up here has its
  // full name.
  void createBindings() override {
    Editor::createBindings();
    for (const Control& control : kControls)
      if (control.kind != Control::Label)
        out<KVView>(control.outlet)
            .setBackgroundColor(paletteColor(control.kind == Control::Button ? "Gray3Clr" : "Gray2Clr"));
  }
};
