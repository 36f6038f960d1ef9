/*
 * Joins a block's two events in both directions, orders events by layer and prints them, a preset
 * event with its place in bars and beats.
 */
#include "model/rack/document/timeline_event.h"

namespace quarlo_model {

void TimelineEvent::setNextRelatedEvent(TimelineEvent* next) {
  // The old end loses its back pointer only if it still names this event, so an end that another
  // start has taken over keeps its new link.
  if (next_ && next_->previous_ == this) next_->previous_ = nullptr;
  next_ = next;
  if (next) next->previous_ = this;
}

int TimelineEvent::compareTo(const Object* object) const {
  const auto* other = dynamic_cast<const TimelineEvent*>(object);
  // Anything that isn't a TimelineEvent compares as equal, so a 0 doesn't prove the same layer.
  return !other || other->layer_ == layer_ ? 0 : layer_ < other->layer_ ? -1 : 1;
}

void TimelineEvent::print() const {
  quarlo_base::print("TlEv, self: %p time: %f id: %d next rel: %p\n", static_cast<const void*>(this), timestamp_, id_,
                     static_cast<const void*>(next_.get()));
}

}  // namespace quarlo_model

namespace quarlo_event {

void PresetTlEvent::print() const {
  // Four beats a bar, both counted from 1: timestamp 9.5 gives bar int(2.375) + 1 = 3 and beat
  // int(9.5 + 1 - 8) = 2.
  const int bar = int(timestamp_ * 0.25) + 1, beat = int(timestamp_ + 1 - 4 * int(timestamp_ * 0.25));
  char place[64];
  if (eventType_ == quarlo_model::kPresetBlockStart) {
    std::snprintf(place, sizeof place, "AT %4d:%2d START Preset %2d ", bar, beat, presetId_);
  } else if (eventType_ == quarlo_model::kPresetBlockEnd) {
    std::snprintf(place, sizeof place, "AT %4d:%2d END Preset      ", bar, beat);
  } else {
    std::snprintf(place, sizeof place, "eventType: %u ", eventType_);
  }
  quarlo_base::print("PTlEv, %s id: %2d layer: %2d self: %10p prevRel: %10p nextRel: %10p ts: %f\n", place, id_, layer_,
                     static_cast<const void*>(this), static_cast<const void*>(previous_),
                     static_cast<const void*>(next_.get()), timestamp_);
}

void MidiTlEvent::print() const {
  quarlo_base::print("MTlEv, at: %f id: %d type: %u noteNum: %d\n", timestamp_, id_, eventType_,
                     midiEvent_ ? int(midiEvent_->getNoteNum()) : 0);
}

}  // namespace quarlo_event
