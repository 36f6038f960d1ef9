#pragma once
#include "model/rack/stack_io/group_in.h"
#include "oc_ctl/stack_io/kc_stack_io_ctlr.h"
#include "views/vector_icons.h"

using quarlo_module::GroupIn;

// Where a stack's MIDI and audio come from, its switch, and what changes its presets.
class KCGroupInCtlr final : public ModuleEditor<KCGroupInCtlr, KCStackIoCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCGroupInCtlr", nullptr, nullptr, {}, "k3StackMod"};
  static constexpr Control kControls[] = {
      toggle("_groupOnOffBtn", property(quarlo_event::kGroupBypass))
          .icons(Icon::PowerOff, Icon::PowerOn)
          .noBorder()
          .body()
          .tip("Switch the stack off and on"),
      label("_groupTitleLbl", "", Just::Left),
      label("_midiInLbl", "MIDI Input:"),
      portMenu("_midiInMenu", GroupIn::kMidiIn, quarlo_primitive::kMidiPort, quarlo_primitive::kOutputPort).body(),
      toggle("_midiInMuteBtn", GroupIn::kMidiMute, "Mute").body(),
      label("_audioInLbl", "Audio Input:"),
      portMenu("_audioInMenu", GroupIn::kAudioIn, quarlo_primitive::kAudioPort, quarlo_primitive::kOutputPort).body(),
      toggle("_audioInMuteBtn", GroupIn::kAudioMute, "Mute").body(),
      label("_arrangeModeLbl", "Arrange:"),
      menu("_arrangeModeMenu", property(quarlo_event::kGroupArrangeMode), "ArrangeMode")
          .body()
          .tip("What changes the presets: you, the tracks, or the playlist"),
  };

  void createBindings() override;

 protected:
  float lowestLevel() const override { return -50; }
};
