/*
 * Fills a clip with a fixed row of steps and edits the notes in them by step number and pitch.
 * Each edit first looks up the step and then leaves the work to it, since the step's own list
 * holds the events. Adding stores a clone, so the caller's event stays apart from the clip.
 */
#include "model/media/midi/midi_edit_clip.h"

#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

MidiEvent* ClipStep::noteWithPitch(int pitch) const {
  for (const Ref<Object>& item : *this) {
    auto* note = dynamic_cast<MidiEvent*>(item.get());
    // Null items and items of another type fail the cast and are passed over.
    if (note && note->getEventType() == kSequencerNote && quarlo_primitive::clampToInt(note->getNoteNum()) == pitch)
      return note;
  }
  return nullptr;
}

// One call takes out at most one item, even if the pitch was added twice.
void ClipStep::deleteNoteWithPitch(int pitch) {
  const int index = indexOf(noteWithPitch(pitch));
  if (index >= 0) removeItemAt(size_t(index));
}

void ClipStep::print() const {
  quarlo_base::print("ClipStep, len: %d #items: %zu", int(lengthInTicks_), size());
  for (const Ref<Object>& item : *this)
    if (item) item->print();
}

MidiEditClip* MidiEditClip::newClip(MemoryManager* mm, unsigned numSteps, double stepLengthInTicks) {
  MidiEditClip* clip = make(mm);
  clip->setup(kMidiPort, numSteps);
  // All steps are made up front, so a position in data_ is the step number: 16 steps answer to 0
  // to 15.
  for (unsigned i = 0; i < numSteps; ++i) clip->data_->add(ClipStep::newClipStep(mm, stepLengthInTicks));
  return clip;
}

void MidiEditClip::addMidiEvent(MidiEvent* event, unsigned step) {
  ClipStep* clipStep = getClipStep(step);
  if (!clipStep) return error("MidiEditClip: attempt to add midi event at invalid step: %u\n", step);
  clipStep->add(event->clone());
}

MidiEvent* MidiEditClip::noteWithPitch(unsigned step, int pitch) const {
  const ClipStep* clipStep = getClipStep(step);
  return clipStep ? clipStep->noteWithPitch(pitch) : nullptr;
}

void MidiEditClip::deleteNoteAt(unsigned step, int pitch) {
  if (ClipStep* clipStep = getClipStep(step)) clipStep->deleteNoteWithPitch(pitch);
}

void MidiEditClip::print() const {
  quarlo_base::print("MidiEditClip, this: %p numSteps:  %zu\n", static_cast<const void*>(this), size());
  for (unsigned i = 0; i < size(); ++i) {
    quarlo_base::print(" [%3u] : ", i);
    if (getClipStep(i)) getClipStep(i)->print();
  }
}

}  // namespace quarlo_model
