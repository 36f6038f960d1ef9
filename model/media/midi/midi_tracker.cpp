/*
 * Sorts passing MIDI events into held notes and the latest event of three other kinds, then hands
 * them out as a list of records or packed into one integer. Both readings give nothing unless
 * something has changed, and both end by clearing the latest events and the change mark, so
 * whichever is called first leaves nothing for the other.
 */
#include "model/media/midi/midi_tracker.h"

#include "platform/midi_bytes.h"

namespace quarlo_model {

namespace {
// The mask keeps a value to eight bits, so that one field can't spill into its neighbour.
uint32_t byte(double value) { return uint32_t(clampToInt(value)) & 255; }
}  // namespace

void MidiTracker::track(const MidiEvent* event) {
  const unsigned type = event->getEventType();
  const Last last{type, event->getCcNum(), event->getControlValue(), event->getChannel()};
  if (event->isNoteOnEquivalent()) {
    held_.noteOn(event);
  } else if (event->isNoteOffEquivalent()) {
    held_.noteOff(event);
  } else if (type == kPitchWheel || type == kAftertouch || type == kChannelPressure) {
    noteModifier_ = last;
  } else if (type == kControlChange || type == kRpn || type == kNrpn) {
    control_ = last;
  } else if (type == kProgramChange || type == kSystemExclusive) {
    program_ = last;
  } else {
    // Other event types leave changed_ as it was and don't wake the meter.
    return;
  }
  changed_ = true;
}

void MidiTracker::addMidiMeteringInfoToList(ParamValueArray* list, int tag) {
  if (!changed_) return;
  const auto add = [&](unsigned type, ParamValue number, float value, int channel) {
    for (const ParamValue v : {ParamValue(tag), ParamValue(int(type)), number, ParamValue(value), ParamValue(channel)})
      list->add(v);
  };
  if (held_.numNotes()) {
    const ChordTracker::Note& newest = held_.getNoteList().back();
    add(kNoteOn, newest.noteNum, newest.velocity, int(newest.channel) + 1);
  } else {
    // With no note held, a note-off record takes the place of the note record.
    add(kNoteOff, 0.f, 0, 0);
  }
  if (noteModifier_) add(noteModifier_->type, 0, noteModifier_->value, int(noteModifier_->channel) + 1);
  if (control_) add(control_->type, control_->number, control_->value, int(control_->channel) + 1);
  if (program_) add(program_->type, 0, 0, int(program_->channel) + 1);
  readEnds();
}

uint32_t MidiTracker::getActivityAsInt() {
  if (!changed_) return 0;
  uint32_t activity = held_.numNotes() ? byte(held_.getNoteList().back().velocity * double(midi::kHighestDataByte)) : 0;
  // Values from -1 to 1 are moved to 0 to 127, then shifted into bits 8 to 15.
  if (noteModifier_) activity |= byte((noteModifier_->value + 1.0) * 63.5) << 8;
  if (control_) activity |= byte(control_->value * double(midi::kHighestDataByte)) << 16;
  if (program_) activity |= 1u << 24;
  readEnds();
  return activity;
}

}  // namespace quarlo_model
