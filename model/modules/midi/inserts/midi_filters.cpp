/*
 * Lets MIDI events through, drops them or moves them to another channel by the module's settings.
 * Both filters put the decision in channelFor, and noteOn asks it too, so a note-on meets the same
 * tests as a note-off that NoteInsert has no record of.
 */
#include "model/modules/midi/inserts/midi_filters.h"

namespace quarlo_module {

bool MidiFilter::passes(unsigned eventType) const {
  switch (eventType) {
    case kNoteOn:
    case kNoteOff:
      return intValue(kPassNotes);
    case kControlChange:
      return intValue(kPassCc);
    case kRpn:
      return intValue(kPassRpn);
    case kNrpn:
      return intValue(kPassNrpn);
    case kProgramChange:
      return intValue(kPassProgChange);
    case kChannelPressure:
      return intValue(kPassChPressure);
    case kAftertouch:
      return intValue(kPassAftertouch);
    case kPitchWheel:
      return intValue(kPassPitchBend);
    case kMidiString:
      return intValue(kPassSysEx);
  }
  // A kind without a case is dropped, even with every switch on.
  return false;
}

std::optional<unsigned> MidiFilter::channelFor(const MidiEvent& event) const {
  if (!passes(event.getEventType())) return {};
  if (event.getEventType() == kMidiString) return event.getChannel();  // it has none
  return route(event, intValue(kChannelIn), intValue(kChannelOut));
}

void MidiFilter::noteOn(const MidiEvent& event, Answer& answer) {
  if (const auto channel = channelFor(event)) answer.play(*channel, event.getNoteNum(), event.getVelocity());
}

std::optional<unsigned> NoteFilter::channelFor(const MidiEvent& event) const {
  // Other events skip the channel settings too: with Channel In at 3, a controller on another
  // channel still passes unmoved.
  if (event.getEventType() != kNoteOn && event.getEventType() != kNoteOff) return event.getChannel();
  const int note = music::toWhole(event.getNoteNum());
  // Both bounds count as inside; a minimum above the maximum lets no note through.
  if (note < intValue(kMinNote) || note > intValue(kMaxNote)) return {};
  return route(event, intValue(kChannelIn), intValue(kChannelOut));
}

void NoteFilter::noteOn(const MidiEvent& event, Answer& answer) {
  const auto channel = channelFor(event);
  if (!channel) return;
  if (const float velocity = event.getVelocity();
      velocity >= floatValue(kMinVelocity) && velocity <= floatValue(kMaxVelocity))
    answer.play(*channel, event.getNoteNum(), velocity);
  else
    answer.onlyEnd(*channel, event.getNoteNum());
}

}  // namespace quarlo_module
