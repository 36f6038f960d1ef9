/*
 * Describes as one table the panel of a module that makes notes, with a main voice and two that
 * are set off from it. There is no code of its own here: ModuleEditor binds the entries to the
 * parameters.
 */
#pragma once
#include "model/modules/midi/note_gen.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

using quarlo_module::NoteGen;

// The panel of the note generator, its two further voices below.
class KCNoteGenCtlr final : public ModuleEditor<KCNoteGenCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCNoteGenCtlr", "NoteGenDetail", "NoteGen"};
  // Twelve keys and ten octaves, from -2 to 7, give 120 base notes to choose from. The velocity's
  // scale is limited to 0 to 1 here, while its base is given no limits. Each further voice has a
  // mute, an offset and a channel of its own, and its channel comes from another menu than the
  // main voice's, so the two menus' names must not be mixed up.
  static constexpr Control kControls[] = {
      toggle("_muteBtn", NoteGen::kMute, "mute").body(),
      multi("_baseNoteMBtn", NoteGen::kKey, "C|Db|D|Eb|E|F|Gb|G|Ab|A|Bb|B").body(),
      multi("_baseOctaveMBtn", NoteGen::kOctave, "-2|-1|0|1|2|3|4|5|6|7").body(),
      label("_quantizeLbl", "Key"),
      label("_octaveLbl", "Octave"),
      menu("_quantizeMenu", NoteGen::kQuantizeMode, "Quant").body(),
      toggle("_legatoBtn", NoteGen::kLegato, "Legato").body(),
      label("_velBaseLbl", "Vel Base"),
      label("_velScaleLbl", "Vel Scale"),
      slider("_velBaseSlider", NoteGen::kVelocityBase).body().withBox("_velBaseNumBox", 2),
      slider("_velScaleSlider", NoteGen::kVelocityScale, 0, 1).body().withBox("_velScaleNumBox", 2),
      label("_sub1Lbl", "Sub Note Gen 1"),
      toggle("_sub1MuteBtn", NoteGen::kSub1Mute, "Mute").body(),
      label("_sub1OffsetLbl", "Offset"),
      menu("_sub1OffsetMenu", NoteGen::kSub1Offset, "PitchOffset").body(),
      label("_sub1MidiChLbl", "MIDI Ch"),
      menu("_sub1MidiChMenu", NoteGen::kSub1Channel, "MidiChWDef").body(),
      label("_sub2Lbl", "Sub Note Gen 2"),
      toggle("_sub2MuteBtn", NoteGen::kSub2Mute, "Mute").body(),
      label("_sub2OffsetLbl", "Offset"),
      menu("_sub2OffsetMenu", NoteGen::kSub2Offset, "PitchOffset").body(),
      label("_sub2MidiChLbl", "MIDI Ch"),
      menu("_sub2MidiChMenu", NoteGen::kSub2Channel, "MidiChWDef").body(),
      label("_midiChLbl", "MIDI Ch"),
      menu("_midiChMenu", NoteGen::kChannel, "1to16").body(),
  };
};
