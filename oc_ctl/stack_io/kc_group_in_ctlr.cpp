/*
 * Sets up the input panel of a stack: its switch, arrange mode and sources. controls() chooses
 * between a short table for the plug-in and a longer one with source menus and mutes, and
 * createBindings() then ties the panel to the group, whose bypass and arrange mode it follows.
 */
#include "oc_ctl/stack_io/kc_group_in_ctlr.h"

#include "oc_ctl/base/kc_main_ctlr.h"

namespace {

constexpr Control kInPluginControls[] = {
    toggle("_groupOnOffBtn", property(quarlo_event::kGroupBypass))
        .icons(Icon::PowerOff, Icon::PowerOn)
        .noBorder()
        .body()
        .tip("Switch the stack off and on"),
    label("_groupTitleLbl", "", Just::Left),
    label("_midiInLbl", "MIDI Input:"),
    label("_audioInLbl", "Audio Input:"),
    label("_arrangeModeLbl", "Arrange:"),
    menu("_arrangeModeMenu", property(quarlo_event::kGroupArrangeMode), "ArrangeMode")
        .body()
        .tip("What changes the presets: you, the tracks, or the playlist"),
};

constexpr auto kInProjectControls = withControls(
    kInPluginControls,
    {
        portMenu("_midiInMenu", GroupIn::kMidiIn, quarlo_primitive::kMidiPort, quarlo_primitive::kOutputPort).body(),
        toggle("_midiInMuteBtn", GroupIn::kMidiMute, "Mute").body(),
        portMenu("_audioInMenu", GroupIn::kAudioIn, quarlo_primitive::kAudioPort, quarlo_primitive::kOutputPort).body(),
        toggle("_audioInMuteBtn", GroupIn::kAudioMute, "Mute").body(),
    });

}  // namespace

// Both tables are constants of static storage, so the returned span stays valid after the call.
std::span<const Control> KCGroupInCtlr::controls() const {
  if (mainCtlr()->isPlugin()) return kInPluginControls;
  return kInProjectControls;
}

void KCGroupInCtlr::createBindings() {
  ModuleEditor::createBindings();
  // The arrange mode is read and set at the group's entity, the same one that the subscription
  // below listens to. The binding is tested first, since the lookup can give null.
  if (Binding* mode = bindingForTag(tagOf("_arrangeModeMenu")))
    mode->setModelEid(groupEid());  // which tells all others
  out<KVView>("_groupOnOffBtn").setMainColor(bodyColor());
  addBevel(0);
  subscribeToPropertyChange(quarlo_event::kGroupBypass, groupEid());
  subscribeToPropertyChange(quarlo_event::kGroupArrangeMode, groupEid());
}
