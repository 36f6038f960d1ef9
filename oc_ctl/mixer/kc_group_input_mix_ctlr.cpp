/*
 * Fills the input part of a stack's mixer strip with menus for its MIDI and audio sources and with
 * meters of what arrives. KCGroupMixChannelCtlr creates it, places its view in the strip and
 * passes on the input readings and animation calls.
 */
#include "oc_ctl/mixer/kc_group_input_mix_ctlr.h"

#include "model/rack/stack_io/group_in.h"
#include "oc_ctl/stack_io/kc_stack_io_ctlr.h"
#include "views/kv_midi_meter.h"

namespace {
// A stack's input is fed by another module's output, hence kOutputPort.
constexpr Control kInputSectionControls[] = {
    portMenu("_midiInputMenu", quarlo_module::GroupIn::kMidiIn, quarlo_primitive::kMidiPort,
             quarlo_primitive::kOutputPort)
        .tip("Primary MIDI Input for this Stack"),
    portMenu("_audioInputMenu", quarlo_module::GroupIn::kAudioIn, quarlo_primitive::kAudioPort,
             quarlo_primitive::kOutputPort)
        .tip("Primary Audio Input for this Stack"),
};
}  // namespace

void KCGroupInputMixCtlr::init() {
  constexpr float kLowestDecibels = -90;
  KCGroupMixCtlr::init();
  createBindings("GroupInputMixProto", kInputSectionControls);
  addMeter("_audioInMeter", kLowestDecibels);
}

void KCGroupInputMixCtlr::meterMidi(const MidiReading& midi) { midi.showIn(*midiMeter_); }
void KCGroupInputMixCtlr::animate(int) { midiMeter_->animate(); }
