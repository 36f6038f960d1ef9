/*
 * Colours the panels at both ends of a stack and feeds their meters. createBindings runs once the
 * views are loaded and gives them their colours, fonts and meter range. From then on audio levels
 * go straight to the audio meter, while a MIDI reading chooses the meter call that fits its event
 * type.
 */
#include "oc_ctl/stack_io/kc_stack_io_ctlr.h"

#include "model/runtime/events/midi_event.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "views/decorations.h"
#include "views/fonts.h"
#include "views/kv_audio_meter.h"
#include "views/kv_label.h"
#include "views/kv_midi_meter.h"
#include "views/palette.h"

using namespace quarlo_event;

// Without a parent stack this is a default entityId, not an error.
entityId KCStackIoCtlr::groupEid() const { return parentStackCtlr() ? parentStackCtlr()->modelEid() : entityId(); }

void KCStackIoCtlr::createBindings() {
  KCModuleCtlr::createBindings();
  for (const auto& file : files())
    for (const auto& [outlet, view] : file.outlets()) {
      if (auto* block = dynamic_cast<KVBlock*>(view.get())) block->setBackgroundColor(bodyColor());
      if (auto* label = dynamic_cast<KVLabel*>(view.get())) label->setTextColor(paletteColor("Gray9Clr"));
    }
  // controls() is the derived panel's own list, so its port menus are styled here without the
  // panel's help.
  for (const Control& control : controls()) {
    if (control.kind != Control::PortMenu) continue;
    auto& menu = out<KVView>(control.outlet);
    menu.setFontAttrs(namedFont("NarrowFont2"));
    menu.setTextColor(paletteColor("Gray9Clr"));
  }
  out<KVLabel>("_groupTitleLbl").setStringValue(title());
  auto& audio = *audioMeter_;
  // The floor is virtual, -80 unless a panel overrides it.
  audio.setMinValue(lowestLevel());
  audio.setMaxValue(6);
  audio.setMainColor(ui::Color{0, 0.8f, 0.2f});
  audio.setDrawBorder(false);
  audio.setBackground2Color(paletteColor("k3StackBg"));
  midiMeter_->setBackgroundColor(paletteColor("k3StackBg"));
}

void KCStackIoCtlr::addBevel(double y) {
  // The bevel takes the body's present width, and the resize mask makes it follow later changes.
  const auto bevel = ui::make<KVBevel>(ui::Rect{0, y, bodyView()->frame().w, 2});
  bevel->setResizeMask(ui::FlexWidth);
  bodyView()->addSubview(bevel);
}

void KCStackIoCtlr::animate(int blinkPhase) {
  KCModuleCtlr::animate(blinkPhase);
  midiMeter_->animate();
}

void KCStackIoCtlr::meterAudioLevel(float decibels, int channel) {
  audioMeter_->setFloatValueIndexForTag(decibels, channel, 0);
}

void KCStackIoCtlr::meterMidi(const MidiReading& midi) { midi.showIn(*midiMeter_); }

// An event type that is not listed leaves the meter as it was. Of a program change only number and
// channel are shown; the pitch wheel and the pressures have no number to pass.
void MidiReading::showIn(KVMidiMeter& meter) const {
  switch (type) {
    case kNoteOn:
      return meter.setNoteNumVelocityChannel(number, value, channel);
    case kPitchWheel:
    case kAftertouch:
    case kChannelPressure:
      return meter.setNoteModifierValueChannel(type, value, channel);
    case kControlChange:
    case kRpn:
    case kNrpn:
      return meter.setCtlTypeNumberValueChannel(type, number, value, channel);
    case kProgramChange:
      return meter.setProgEventChannel(number, channel);
  }
}
