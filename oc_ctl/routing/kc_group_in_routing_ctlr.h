/*
 * Describes the routing panel of a stack's input as data: a table of labels, number boxes, mute
 * buttons and port menus, each tied to a GroupIn parameter where it has one. The class adds no
 * behaviour but the space above its port rows, which KCModRoutingCtlr uses when it lays out the
 * body.
 */
#pragma once
#include "model/rack/stack_io/group_in.h"
#include "oc_ctl/routing/kc_mod_routing_ctlr.h"

using quarlo_module::GroupIn;

// A stack's input: what it gets from devices and buses, and how far its clock runs ahead.
class KCGroupInRoutingCtlr final : public ModuleEditor<KCGroupInRoutingCtlr, KCModRoutingCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCGroupInRoutingCtlr", nullptr, nullptr, {}, kBodyColor};
  // The clock offset has two boxes with a parameter each: buffers with three decimals,
  // milliseconds with one.
  static constexpr Control kControls[] = {
      label("_groupTitleLbl", "Stack Input", Just::Left),
      label("_clockInLbl", "Clock In"),
      label("_midiInLbl", "MIDI In"),
      label("_audioInLbl", "Audio In"),
      label("_cv1InLbl", "CV 1"),
      label("_cv2InLbl", "CV 2"),
      label("_cv3InLbl", "CV 3"),
      label("_clkOffsetBuffersLbl", "Clock Offset (buffers)"),
      real("_clkOffsetBuffersNumBox", GroupIn::kClockOffsetBuffers).precision(3).body(),
      label("_clkOffsetMsLbl", "Clock Offset (milliseconds)"),
      real("_clkOffsetMsNumBox", GroupIn::kClockOffsetMs).precision(1).body(),
      toggle("_midiInMuteBtn", GroupIn::kMidiMute, "Mute").body(),
      toggle("_audioInMuteBtn", GroupIn::kAudioMute, "Mute").body(),
      hears("_clockInMenu", GroupIn::kClockIn, quarlo_primitive::kClockPort),
      hears("_midiInMenu", GroupIn::kMidiIn, quarlo_primitive::kMidiPort),
      hears("_audioInMenu", GroupIn::kAudioIn, quarlo_primitive::kAudioPort),
      hears("_cv1InMenu", GroupIn::kCvIn1, quarlo_primitive::kCvPort),
      hears("_cv2InMenu", GroupIn::kCvIn2, quarlo_primitive::kCvPort),
      hears("_cv3InMenu", GroupIn::kCvIn3, quarlo_primitive::kCvPort),
  };
  // Leaves room for the controls above the ports. Six rows on one side would then need a body of
  // at least 114 + 6 * 18 + 8 = 230.
  double topMarginForPortViews() const override { return 114; }
};
