#pragma once
#include "oc_ctl/routing/kc_mod_routing_ctlr.h"

// A stack's input: what it gets from devices and buses, and how far its clock runs ahead.
class KCGroupInRoutingCtlr final : public ModuleEditor<KCGroupInRoutingCtlr, KCModRoutingCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCGroupInRoutingCtlr", nullptr, nullptr, {}, kBodyColor};
  static constexpr Control kControls[] = {
      label("_groupTitleLbl", "Stack Input", Just::Left),
      label("_clockInLbl", "Clock In"),
      label("_midiInLbl", "MIDI In"),
      label("_audioInLbl", "Audio In"),
      label("_cv1InLbl", "CV 1"),
      label("_cv2InLbl", "CV 2"),
      label("_cv3InLbl", "CV 3"),
      label("_clkOffsetBuffersLbl", "Clock Offset (buffers)"),
      real("_clkOffsetBuffersNumBox", 617, -100, 100).precision(3).body(),
      label("_clkOffsetMsLbl", "Clock Offset (milliseconds)"),
      real("_clkOffsetMsNumBox", 618, -1000, 1000).precision(1).body(),
      toggle("_midiInMuteBtn", 334, "Mute").body(),
      toggle("_audioInMuteBtn", 335, "Mute").body(),
      hears("_clockInMenu", 211, quarlo_primitive::kClockPort),
      hears("_midiInMenu", 191, quarlo_primitive::kMidiPort),
      hears("_audioInMenu", 192, quarlo_primitive::kAudioPort),
      hears("_cv1InMenu", 337, quarlo_primitive::kCvPort),
      hears("_cv2InMenu", 338, quarlo_primitive::kCvPort),
      hears("_cv3InMenu", 339, quarlo_primitive::kCvPort),
  };
  double topMarginForPortViews() const override { return 114; }
};
