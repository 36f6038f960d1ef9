#pragma once
#include "oc_ctl/editors/kc_module_ctlr.h"

// The panel of the note generator, its two further voices below.
class KCNoteGenCtlr final : public ModuleEditor<KCNoteGenCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCNoteGenCtlr", "NoteGenDetail", "NoteGen"};
  static constexpr Control kControls[] = {
      toggle("_muteBtn", 33, "mute").body(),
      multi("_baseNoteMBtn", 36, "C|Db|D|Eb|E|F|Gb|G|Ab|A|Bb|B").body(),
      multi("_baseOctaveMBtn", 37, "-2|-1|0|1|2|3|4|5|6|7").body(),
      label("_quantizeLbl", "Key"),
      label("_octaveLbl", "Octave"),
      menu("_quantizeMenu", 56, "Quant").body(),
      toggle("_legatoBtn", 55, "Legato").body(),
      label("_velBaseLbl", "Vel Base"),
      label("_velScaleLbl", "Vel Scale"),
      slider("_velBaseSlider", 38, 0, 1).body().withBox("_velBaseNumBox", 2),
      slider("_velScaleSlider", 39, 0, 1).body().withBox("_velScaleNumBox", 2),
      label("_sub1Lbl", "Sub Note Gen 1"),
      toggle("_sub1MuteBtn", 41, "Mute").body(),
      label("_sub1OffsetLbl", "Offset"),
      menu("_sub1OffsetMenu", 42, "PitchOffset").body(),
      label("_sub1MidiChLbl", "MIDI Ch"),
      menu("_sub1MidiChMenu", 45, "MidiChWDef").body(),
      label("_sub2Lbl", "Sub Note Gen 2"),
      toggle("_sub2MuteBtn", 46, "Mute").body(),
      label("_sub2OffsetLbl", "Offset"),
      menu("_sub2OffsetMenu", 47, "PitchOffset").body(),
      label("_sub2MidiChLbl", "MIDI Ch"),
      menu("_sub2MidiChMenu", 50, "MidiChWDef").body(),
      label("_midiChLbl", "MIDI Ch"),
      menu("_midiChMenu", 35, "1to16").body(),
  };
};
