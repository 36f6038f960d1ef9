/*
 * Records events of a MIDI buffer together with the beats at which they occurred. Two parallel
 * lists hold them, so item i of one belongs to item i of the other while recording. copyFrom()
 * turns clock positions into beats from the clip's start, and addMidiEvent() sets that start at
 * the first event.
 */
#include "model/media/midi/clip.h"

#include <algorithm>

#include "model/media/render_context.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

void Clip::initSelf() {
  beatLocations_ = ParamValueArray::newArray(mm());
  data_ = ArrayList::newArray(mm());
}

// Replaces both lists, so earlier contents are lost; call it before recording.
void Clip::setup(unsigned portType, unsigned capacity) {
  portType_ = portType;
  capacity_ = capacity;
  beatLocations_ = ParamValueArray::newArray(mm(), capacity);
  data_ = ArrayList::newArray(mm(), capacity);
}

void Clip::fields(Fields& f) {
  f.segment();
  f.s32(currIndex_);
  f.f64(globalStartBeat_);
  f.f64(currBeat_);
  f.u32(portType_);
  f.u32(capacity_);
  f.ref(beatLocations_);
  f.ref(data_);
  f.u32(clipState_);
  f.f32(lengthInBeats_, 4);
  if (f.reading() && (!beatLocations_ || !data_)) initSelf();
}

// A clip can be written while it records, with one list a little ahead of the other.
void Clip::wasRead() {
  if (beatLocations_->size() == 0) return;  // the steps of an edited clip have no beats
  const size_t size = std::min(data_->size(), beatLocations_->size());
  while (data_->size() > size) data_->removeItemAt(data_->size() - 1);
  while (beatLocations_->size() > size) beatLocations_->removeItemAt(beatLocations_->size() - 1);
}

// beat is left as it was when the index is out of range.
Object* Clip::read(size_t index, double& beat) const {
  if (index >= size()) return nullptr;
  beat = beatLocations_->get(index).asFloat();
  return data_->get(index);
}

void Clip::clear() {
  beatLocations_->clear();
  data_->clear();
  reset();
}

void Clip::reset() {
  currIndex_ = 0;
  globalStartBeat_ = currBeat_ = 0;
  clipState_ = kClipIdle;
  lengthInBeats_ = 0;
}

void MidiClip::print() const {
  quarlo_base::print("MidiClip, this: %p numItems:  %zu\n", static_cast<const void*>(this), size());
}

void MidiClip::addMidiEvent(MidiEvent* event, int& index, double beat) {
  Object* clone = event->clone();
  if (Object* there = index >= 0 ? data_->get(size_t(index)) : nullptr) {
    // A second event at an index turns the item into a list of events. No beat is added, which
    // keeps both lists equally long.
    auto* list = dynamic_cast<ArrayList*>(there);
    if (!list) {
      list = ArrayList::newArray(mm(), 4);
      list->add(there);
      data_->set(size_t(index), list);
    }
    return list->add(clone);
  }
  if (size() == 0) {  // a clip begins with its first event
    // beat arrives relative to the old start, so the sum is the clock position. With start 0 and
    // clock 17.5 the clip starts at 17.5, and an event at 18 gets beat 0.5.
    globalStartBeat_ = float(beat + globalStartBeat_);
    beat = 0;
  }
  data_->add(clone);
  beatLocations_->add(float(beat));
  ++index;
}

void MidiClip::copyFrom(const MediaBuffer& midi, unsigned start, unsigned end, const RenderContext& context) {
  if (start >= end || !context.clockBuffer) return;
  context.clockBuffer->adjustBuffers(context);
  const double* clock = context.clockBuffer->beats();
  // isEmpty() looks at the whole window, so this shortcut holds only for a full range.
  if (start == 0 && end == context.controlFrames && midi.isEmpty()) {
    currBeat_ = clock[end - 1] - globalStartBeat_;
    return;
  }
  for (unsigned i = start; i < end; ++i) {
    const bool opens = size() == 0;  // the clip begins at this frame, with all its events
    for (MidiEvent* event = midi.midi()[i]; event; event = event->getNextEvent()) {
      // The first event passes its clock position to set the start; the others of that frame then
      // get 0.
      addMidiEvent(event, currIndex_, opens && size() ? 0 : clock[i] - globalStartBeat_);
      currBeat_ = opens ? 0 : clock[i] - globalStartBeat_;
    }
  }
}

}  // namespace quarlo_model
