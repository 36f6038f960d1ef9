/*
 * Turns keys, played on the panel or over MIDI, into notes by way of a fixed set of slots. A slot
 * parameter holds a key's offset from firstNote, and keyDown_ tells which key holds the slot
 * filled. Panel and MIDI input change only the slots; followSlots then compares them with
 * sounding_ and sends the note-offs and note-ons that make the two agree. So whatever empties a
 * slot, be it a key, a preset, Clear or the end of Hold, also ends its note at the next pass.
 */
#include "model/modules/midi/keyboard.h"

#include <algorithm>

#include "model/runtime/base/domain.h"
#include "model/runtime/base/object_stream.h"
#include "model/runtime/events/transport_ids.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

void Keyboard::fields(Fields& f) {
  ModuleType::fields(f);
  if (f.getMagicCode() == kMagicCodeBinary2) f.segment();
  f.own(pending_);
}

void Keyboard::initProductionData() {
  ModuleType::initProductionData();
  subscribeToEngineEvents({kMidiPanic});
}

void Keyboard::handleEvent(Event* event) {
  if (event->getEventType() != kMidiPanic) return ModuleType::handleEvent(event);
  // Only marked here; the next render that has control frames sends the messages, as it has an
  // output to write to.
  panicPending_ = true;
}

void Keyboard::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  // With Hold off nothing would keep the held slots filled, so they are emptied at once.
  if ((id == kClear && newValue.asInt() == 1) || (id == kHold && newValue.asInt() == 0)) clearAllOffsets();
  // The cast turns a negative index into a large number, so this one test refuses both ends.
  if (id != kSlotOffset || unsigned(index) >= kSlots) return;
  // A new value breaks the slot's tie to its former key. An emptied or restored slot gets no new
  // one, and a restored slot is then cleared by emptyForgottenSlots unless Hold is on.
  keyDown_[index].reset();
  if (newValue.asInt() < 0 || origin() == Origin::kRestored) return;
  keyDown_[index] = kPanelKey;
  // Kept apart from the slot, so that a click released before the next render is still heard.
  unheard_[index] = newValue.asInt();
  show(kSlotVelocity, unsigned(index), floatValue(kVelocity));
}

void Keyboard::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  if (n == prevPresetNum()) return;
  // The slots the new preset fills are held by no key, so without Hold the next render empties
  // them.
  for (std::optional<int>& key : keyDown_) key.reset();
}

void Keyboard::gr_HandleWrappedMidiEvent(MidiEvent* event) {
  if (!pending_) pending_ = ArrayList::newArray(mm());
  // Keeps a clone until render takes it.
  pending_->add(event->clone());
}

// The slots -----------------------------------------------------------------------------------------------------------

std::optional<unsigned> Keyboard::slotWith(int offset) const {
  for (unsigned slot = 0; slot < kSlots; ++slot)
    if (std::max(intValue(kSlotOffset, slot), kEmpty) == offset) return slot;
  return {};
}

void Keyboard::emptySlot(unsigned slot) {
  // Only the parameter changes here; the note-off follows from followSlots.
  setIntParamById(kSlotOffset, slot, kEmpty);
  show(kSlotVelocity, slot, kUsualVelocity);
}

void Keyboard::clearAllOffsets() {
  for (unsigned slot = 0; slot < kSlots; ++slot)
    if (intValue(kSlotOffset, slot) >= 0) emptySlot(slot);
}

// Without Hold a note sounds while its key is down. A preset, a file, a copy or an undone step may know one from then.
void Keyboard::emptyForgottenSlots() {
  for (unsigned slot = 0; slot < kSlots && !intValue(kHold); ++slot)
    if (!keyDown_[slot] && intValue(kSlotOffset, slot) >= 0) emptySlot(slot);
}

void Keyboard::handleMidiNoteOn(const MidiEvent& event) {
  constexpr int kHighestOffset = 60;
  const int note = music::toWhole(event.getNoteNum()), offset = note - firstNote();
  // Offsets 0 to 60 make 61 keys; with firstNote at 48 these are notes 48 to 108.
  if (offset < 0 || offset > kHighestOffset) return;
  // Done before the search, so that a slot is free for the new key.
  if (intValue(kPolyphonic) <= 0) clearAllOffsets();
  if (const auto filled = slotWith(offset)) {
    // With Hold a second press of a key releases it.
    if (intValue(kHold)) return emptySlot(*filled);
    // A slot filled from the panel, or tied to no key, now follows this MIDI key. One that another
    // MIDI key holds stays with that key. If no slot holds the offset and none is free, the note
    // is ignored.
    if (keyDown_[*filled].value_or(kPanelKey) == kPanelKey) keyDown_[*filled] = note;
  } else if (const auto free = slotWith(kEmpty)) {
    setIntParamById(kSlotOffset, *free, offset);
    show(kSlotVelocity, *free, event.getVelocity());
    // Comes after the offset is set, since paramWasSet puts kPanelKey here for a new offset.
    keyDown_[*free] = note;
  }
}

// By the key, since the octave may be another one by now.
void Keyboard::handleMidiNoteOff(const MidiEvent& event) {
  for (unsigned slot = 0; slot < kSlots; ++slot) {
    // An empty entry equals no note, so slots without a key are passed over.
    if (keyDown_[slot] != music::toWhole(event.getNoteNum())) continue;
    // With Hold the key is forgotten but the slot stays filled, and the note sounds on.
    keyDown_[slot].reset();
    if (!intValue(kHold)) emptySlot(slot);
  }
}

bool Keyboard::takeNote(const MidiEvent& event) {
  if (event.isNoteOnEquivalent()) handleMidiNoteOn(event);
  if (event.isNoteOffEquivalent()) handleMidiNoteOff(event);
  return event.isNoteOnEquivalent() || event.isNoteOffEquivalent();
}

// Rendering -----------------------------------------------------------------------------------------------------------

void Keyboard::followSlots(MidiEvent*& out) {
  const bool silent = bypassed() || intValue(kMute) || getTimelineMute();
  const int first = firstNote();
  // A note is over when no slot stands for it any more. That includes a moved firstNote: 60 was
  // offset 12 from 48, but from 60 it is offset 0.
  const auto isOver = [&](const NoteTracker::NoteInfo& note) {
    return silent || int(note.noteNum) < first || !slotWith(int(note.noteNum) - first);
  };
  // Searches from the start again each time, as noteOff changes the list being searched.
  for (auto over = std::ranges::find_if(sounding_, isOver); over != sounding_.end();
       over = std::ranges::find_if(sounding_, isOver)) {
    MidiEvent* off = MidiEvent::newNoteOffEvent(mm(), over->channel, over->noteNum, over->altValue);
    sounding_.noteOff(off);
    addMidiEvent(out, off);
  }
  for (std::optional<int>& filled : unheard_) {  // a key that went down and up between two passes
    const std::optional<int> offset = std::exchange(filled, std::nullopt);
    const float velocity = music::limitValue(floatValue(kVelocity), 0, 1);
    // An offset still in a slot is left to the loop below, which would otherwise start the same
    // note again.
    if (!offset || silent || slotWith(*offset) || *offset > midi::kHighestNote - first || velocity == 0) continue;
    const unsigned channel = channelField(intValue(kChannel));
    addMidiEvent(out, MidiEvent::newNoteOnEvent(mm(), channel, float(first + *offset), velocity));
    addMidiEvent(out, MidiEvent::newNoteOffEvent(mm(), channel, float(first + *offset), velocity));
  }
  for (unsigned slot = 0; slot < kSlots && !silent; ++slot) {
    const int offset = intValue(kSlotOffset, slot);
    const float velocity = music::limitValue(floatValue(kSlotVelocity, slot), 0, 1);
    // Velocity 0 is skipped, since a note-on with it means a note-off in MIDI.
    if (offset < 0 || offset > midi::kHighestNote - first || velocity == 0) continue;
    const auto note = float(first + offset);
    // The channel is not compared, so a changed channel setting applies from the next note-on.
    if (std::ranges::find(sounding_, note, &NoteTracker::NoteInfo::noteNum) != sounding_.end()) continue;
    MidiEvent* event = MidiEvent::newNoteOnEvent(mm(), channelField(intValue(kChannel)), note, velocity);
    sounding_.noteOn(event, velocity);
    addMidiEvent(out, event);
  }
}

// The last channel only where a note sounds on it.
void Keyboard::panic(MidiEvent*& out) {
  constexpr unsigned kLastChannel = 15;
  const bool lastSounds =
      std::ranges::find(sounding_, kLastChannel, &NoteTracker::NoteInfo::channel) != sounding_.end();
  // The bool adds one step: channels 0 to 14 as a rule, and 15 too where a note sounds there.
  for (unsigned channel = 0; channel < kLastChannel + lastSounds; ++channel)
    addMidiEvent(out, MidiEvent::newAllNotesOffCcEvent(mm(), channel));
}

void Keyboard::render(RenderContext* context) {
  if (!context->controlFrames) return;
  MidiEvent** in = midiOf(context, kMidiIn);
  MidiEvent** out = midiOf(context, kMidiOut);
  // Comes before any new note in this frame, which it would otherwise cut off.
  if (std::exchange(panicPending_, false)) panic(out[0]);
  emptyForgottenSlots();
  followSlots(out[0]);
  if (pending_) {
    for (MidiEvent* event : pending_->as<MidiEvent>()) {
      // The slots are followed after each note, not once at the end, so a press and a release in
      // the same batch both reach the output. Events that are not notes pass straight on.
      takeNote(*event) ? followSlots(out[0]) : addMidiEvent(out[0], event);
    }
    pending_->clear();
  }
  // Changes go out in the frame of the note that caused them. Events at this input that are not
  // notes are not passed on, unlike the pending ones.
  for (unsigned i = 0; i < context->controlFrames; ++i)
    for (const MidiEvent* event = in[i]; event; event = event->getNextEvent())
      if (takeNote(*event)) followSlots(out[i]);
}

}  // namespace quarlo_module
