/*
 * Runs MIDI through an insert frame by frame, and keeps note-offs, pedal releases and wheel
 * returns on the path their beginnings took. Each note-on gets a ledger entry that the derived
 * type fills through Answer; the matching note-off is then sent from that entry, not from the
 * present settings. Other events go where channelFor says, unless a pedal or wheel is already
 * under way.
 */
#include "model/modules/midi/inserts/note_insert.h"

#include "platform/midi_bytes.h"

namespace quarlo_module {

namespace {
// Works on a clone, so the incoming event stays as it was for the other copies made from it.
MidiEvent* copyAs(MidiEvent& event, NoteLedger::Note note) {
  auto* copy = cloneOf(&event);
  if (note.channel != event.getChannel()) copy->setChannel(note.channel);
  copy->setData2(note.number);
  return copy;
}
}  // namespace

void NoteInsert::Answer::play(unsigned channel, float note, float velocity) {
  MidiEvent* copy = copyAs(event, {channel, note});
  copy->setVelocity(velocity);
  addMidiEvent(slot, copy);
  entry.add({channel, note});
}

void NoteInsert::preProdSetup(EngineContext* context) {
  Declared::preProdSetup(context);
  portOf(kMidiOut)->setMayDouble(true);
}

void NoteInsert::render(RenderContext* context) {
  if (!context->controlFrames) return;
  MidiEvent** in = midiOf(context, kMidiIn);
  MidiEvent** out = midiOf(context, kMidiOut);
  const bool bypass = bypassed(), mute = !bypass && isMuted();
  beginPart();
  // A muted part first ends what sounds and forgets all ways, so nothing begun before the mute is
  // followed up after it.
  if (mute) {
    portOf(kMidiOut)->endNotes(0);
    ledger_.silence();
    pedalWays_ = wheelWays_ = {};
  }
  for (unsigned i = 0; i < context->controlFrames; ++i)
    for (MidiEvent* event = in[i]; event; event = event->getNextEvent()) handle(*event, out[i], bypass, mute);
}

// A pedal comes up where it went down, and a wheel goes back where it was bent.
std::optional<unsigned>* NoteInsert::wayOf(const MidiEvent& event) {
  const bool pedal = event.getEventType() == kControlChange && event.getCcNum() == midi::kSustainPedal;
  if (!pedal && event.getEventType() != kPitchWheel) return nullptr;
  return &(pedal ? pedalWays_ : wheelWays_)[event.getChannel()];
}

void NoteInsert::handle(MidiEvent& event, MidiEvent*& slot, bool bypass, bool mute) {
  const NoteLedger::Note in{event.getChannel(), event.getData2()};
  const auto end = [&](NoteLedger::Note note) { addMidiEvent(slot, noteOffFor(note)); };
  if (event.isNoteOnEquivalent()) {
    Answer answer{event, ledger_.enter(in, end), slot};
    if (bypass) return answer.play(in.number);
    if (!mute) noteOn(event, answer);
    return;
  }
  const bool isNoteOff = event.isNoteOffEquivalent();
  // One note-off goes out for each note recorded, so a note moved to channel 5 ends there even if
  // the setting now says 7.
  if (const auto entry = isNoteOff ? ledger_.take(in) : std::nullopt) {
    for (const NoteLedger::Note& note : entry->out()) addMidiEvent(slot, copyAs(event, note));
    return;
  }
  // The open notes end before the controller itself is passed on.
  if (event.getEventType() == kControlChange && event.getCcNum() == midi::kAllNotesOff) ledger_.close(in.channel, end);
  if (mute && !isNoteOff) return;
  auto channel = bypass ? in.channel : channelFor(event);
  if (auto* const way = wayOf(event)) {
    // A way once taken outranks channelFor until the pedal or wheel is at rest. If the beginning
    // was dropped, no way is stored and the next event is decided afresh.
    if (*way) channel = *way;
    *way = NoteTracker::isEnd(&event) ? std::nullopt : channel;
  }
  if (channel) addMidiEvent(slot, copyAs(event, {*channel, in.number}));
}

}  // namespace quarlo_module
