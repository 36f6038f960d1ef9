#pragma once
#include <span>

#include "model/rack/stack_io/group_out.h"
#include "model/runtime/events/document_ids.h"
#include "oc_ctl/editors/control.h"
#include "platform/ui/color.h"

class KCBindingCtlr;

// The controls with which a stack is mixed, wherever it is shown. Parameters are those of its output module, properties
// the stack's own.
namespace mix {

using quarlo_module::GroupOut;

inline constexpr Control kMute = toggle("_muteBtn", GroupOut::kMute, "M");
inline constexpr Control kSolo = toggle("_soloBtn", GroupOut::kSolo, "S");
inline constexpr Control kOnOff =  // the property says "bypassed": 1 is off
    toggle("_groupOnOffBtn", property(quarlo_event::kGroupBypass)).icons(Icon::PowerOff, Icon::PowerOn);
inline constexpr Control kAudioRec =
    toggle("_audioRecBtn", property(quarlo_event::kGroupAudioRecEnable))
        .noBorder()
        .noUndo()
        .tip(
            "Audio Rec Enable for this stack.  Recordings will be in .media/Recordings folder for this project. Be "
            "sure to set the Master Rec Enable on the Transport!");
inline constexpr Control kMidiRec =
    toggle("_midiRecBtn", property(quarlo_event::kGroupMidiRecEnable))
        .noBorder()
        .noUndo()
        .tip(
            "MIDI Rec Enable for this stack.  Recordings will be in .media/Recordings folder for this project. Be "
            "sure to set the Master Rec Enable on the Transport!");
inline constexpr Control kAuxKnobs = knob("_aux#Knob", GroupOut::kAuxLevel).times(GroupOut::kNumAux);
inline constexpr Control kPanKnob = knob("_panKnob", GroupOut::kPan).centred();
inline constexpr Control kSyncMode =
    menu("_presetSyncModeMenu", property(quarlo_event::kGroupPresetSyncMode), "SyncMode");
inline constexpr Control kArrangeMode =
    menu("_arrangeModeMenu", property(quarlo_event::kGroupArrangeMode), "ArrangeMode");
constexpr Control volume(float min = 1, float max = 0) { return slider("_volumeSlider", GroupOut::kVolume, min, max); }

void colorSlidersAndKnobs(KCBindingCtlr&, ui::Color);
// They have colours of their own, but for a grey stack: one that is switched off.
void colorMuteAndSolo(KCBindingCtlr&, ui::Color stackColor);
void dressRecordButtons(KCBindingCtlr&, ui::Color background);

// Recordings go beside the project's file. True: the change would arm one of these buttons in a project that has none;
// the button is off again, and the user has been told.
bool refuseArming(KCBindingCtlr&, std::initializer_list<const char*> recordButtons, int tag, int value);

}  // namespace mix
