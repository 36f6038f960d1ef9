/*
 * Describes messages and tests incoming events against them. The base compares the event's type;
 * the MIDI and OSC descriptions add the number or the address and reject events of another class.
 * CcMeta stands apart and compares channel and number alone.
 */
#include "model/remote/event_meta.h"

#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/osc_event.h"

namespace quarlo_event {

MidiEventMeta* MidiEventMeta::newMidiEventMeta(MemoryManager* mm, unsigned eventType, int number, int channel) {
  MidiEventMeta* meta = make(mm);
  meta->eventType = eventType;
  meta->number = number;
  meta->midiCh = channel;
  return meta;
}
MidiEventMeta* MidiEventMeta::newMidiCcMeta(MemoryManager* mm, int controller, int channel) {
  return newMidiEventMeta(mm, kControlChange, controller, channel);
}
MidiEventMeta* MidiEventMeta::newMidiNoteOnMeta(MemoryManager* mm, int note, int channel) {
  return newMidiEventMeta(mm, kNoteOn, note, channel);
}
MidiEventMeta* MidiEventMeta::newMidiProgChangeMeta(MemoryManager* mm, int program, int channel) {
  return newMidiEventMeta(mm, kProgramChange, program, channel);
}

void MidiEventMeta::fields(Fields& f) {
  EventMeta::fields(f);
  f.segment();
  f.s32(number);
  f.s32(midiCh);
  f.u32(mode);
  f.ref(onString);
  f.ref(offString);
}

// getCcNum() is the first data byte, so it serves for notes and programs too. A description of
// note 60 takes its note-on and its note-off, but neither of note 61. The channel is left out of
// the comparison.
bool MidiEventMeta::matches(const Event& event) const {
  const auto* midi = dynamic_cast<const MidiEvent*>(&event);
  const bool noteEnds = eventType == kNoteOn && event.getEventType() == kNoteOff;
  return midi && (EventMeta::matches(event) || noteEnds) && midi->getCcNum() == number;
}

OscEventMeta* OscEventMeta::newOscEventMeta(MemoryManager* mm, std::string_view address) {
  OscEventMeta* meta = make(mm);
  meta->eventType = kOscEvent;
  meta->oscAddress = String::newFromCString(mm, address);
  return meta;
}

// A description without an address matches nothing, nor does an event without one.
bool OscEventMeta::matches(const Event& event) const {
  const auto* osc = dynamic_cast<const OscEvent*>(&event);
  return osc && EventMeta::matches(event) && oscAddress && osc->getAddress() && oscAddress->equals(osc->getAddress());
}

}  // namespace quarlo_event

namespace quarlo_model {

// The channel comes first here, but second in newMidiCcMeta. Both are ints, so swapped arguments
// would still compile.
CcMeta* CcMeta::newCcMeta(quarlo_base::MemoryManager* mm, int channel, int controller) {
  CcMeta* meta = make(mm);
  meta->midiCh = channel;
  meta->ccNum = controller;
  return meta;
}

void CcMeta::fields(quarlo_base::Fields& f) {
  f.segment();
  f.s32(ccNum);
  f.s32(midiCh);
  f.u32(mode);
}

// The channel must be equal; no value of midiCh stands for any channel.
bool CcMeta::matches(const quarlo_event::MidiEvent& event) const {
  return int(event.getChannel()) == midiCh && event.getCcNum() == ccNum;
}

}  // namespace quarlo_model
