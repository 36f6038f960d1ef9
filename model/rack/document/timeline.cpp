/*
 * Keeps a stack's timed events in one list sorted by beat, and edits it. A preset block is two
 * linked events, a start and an end, while a MIDI event stands alone. Changes of place go through
 * takeOut() and insert(), whose binary search needs the list to be sorted already. Adding,
 * removing, moving and clearing end with edited(), which is told whether to chase. After loading,
 * wasRead() restores the order and the id counter that the edits rely on.
 */
#include "model/rack/document/timeline.h"

#include <algorithm>

#include "model/rack/document/list_edits.h"
#include "model/rack/document/preset_detail.h"

namespace quarlo_model {

void Timeline::fields(Fields& f) {
  f.segment();
  f.f64(currTime_);
  f.s32(nextEventId_);
  f.s32(nextLayerNum_);
  f.ref(events_);
  f.requiredSoFar();
  f.u32(type);
  f.u32(id);
}

void Timeline::wasRead() {
  constexpr int kLargestId = 1 << 30;  // whatever a damaged file holds, counting on from it does not overflow
  // The code below takes each item for a TimelineEvent, so anything else has to go first.
  keepOnly<TimelineEvent>(events_);
  nextEventId_ = std::min(nextEventId_, kLargestId);
  nextLayerNum_ = std::min(nextLayerNum_, kLargestId);
  for (size_t i = 0; i < events_->size(); ++i) {
    // Keeps new ids unique: with ids 3 and 8 in the list, a counter of 5 becomes 9.
    nextEventId_ = std::max(nextEventId_, std::min(at(i)->getId(), kLargestId) + 1);
    // Equal beats keep their order: of 4, 8, 4 the last moves to place 1, behind the first 4.
    size_t place = i;  // files hold them sorted; others may not
    while (place > 0 && at(place - 1)->getTimestamp() > at(i)->getTimestamp()) --place;
    events_->move(i, place);
  }
}

Object* Timeline::clone() {
  Timeline* copy = newTimeline(mm());
  copy->currTime_ = quarlo_base::currentValue(currTime_);  // it may be playing
  copy->nextEventId_ = nextEventId_;
  copy->nextLayerNum_ = nextLayerNum_;
  copy->type = type;
  copy->id = id;
  for (const Ref<Object>& event : *events_) copy->events_->add(event->clone());
  // The links need a second pass, since an end may be copied after its start. An event has the
  // same index in both lists.
  for (size_t i = 0; i < events_->size(); ++i)
    if (TimelineEvent* next = at(i)->getNextRelatedEvent())
      if (const int index = events_->indexOf(next); index >= 0)
        copy->at(i)->setNextRelatedEvent(copy->at(size_t(index)));
  return copy;
}

TimelineEvent* Timeline::getTimelineEventById(int eventId) const {
  for (size_t i = 0; i < events_->size(); ++i)
    if (at(i)->getId() == eventId) return at(i);
  return nullptr;
}

// Finds the place behind the last event of the same beat: a new 4 among 1, 4, 4, 8 goes to index
// 3.
void Timeline::insert(TimelineEvent* event) {
  size_t lo = 0, hi = events_->size();
  while (lo < hi) {
    const size_t mid = (lo + hi) / 2;
    at(mid)->getTimestamp() > event->getTimestamp() ? hi = mid : lo = mid + 1;
  }
  events_->insert(event, lo);
}

void Timeline::takeOut(TimelineEvent* event) {
  if (const int index = events_->indexOf(event); index >= 0) events_->removeItemAt(size_t(index));
}

int Timeline::addPresetBlock(int presetId, double start, double end, bool chase) {
  const int blockId = nextEventId_;
  // A block takes two ids: with the counter at 5 the start gets 5, the end 6, and the next event
  // 7.
  nextEventId_ += 2;
  auto* first = PresetTlEvent::newPresetTlEvent(mm(), kPresetBlockStart, start, blockId, nextLayerNum_++, presetId);
  auto* last = PresetTlEvent::newPresetTlEvent(mm(), kPresetBlockEnd, end, blockId + 1, 0, -1);
  first->setNextRelatedEvent(last);
  // The start goes in first, so that it stays ahead of its end when both have the same beat.
  insert(first);
  insert(last);
  edited(chase);
  return blockId;
}

int Timeline::addMidiEvent(MidiEvent* event, double beat) {
  const int eventId = nextEventId_++;
  insert(quarlo_event::MidiTlEvent::newMidiTlEvent(mm(), event->getEventType(), beat, eventId, -1, event));
  edited(false);
  return eventId;
}

void Timeline::removeTimelineEvent(int eventId, bool chase) {
  // Held, because the list may have the last other reference to it.
  const Ref<TimelineEvent> event = getTimelineEventById(eventId);
  if (!event) return error("Timeline.removeTimelineEvent, no event for id: %d\n", eventId);
  if (TimelineEvent* start = event->getPrevRelatedEvent()) start->setNextRelatedEvent(nullptr);
  if (TimelineEvent* end = event->getNextRelatedEvent()) takeOut(end);
  event->setNextRelatedEvent(nullptr);
  takeOut(event);
  edited(chase);
}

void Timeline::moveTimelineEvent(int eventId, double start, double end, bool chase) {
  TimelineEvent* event = getTimelineEventById(eventId);
  if (!event) return error("Timeline::moveTimelineEvent, null inital event, id: %d\n", eventId);
  if (!event->getNextRelatedEvent()) return error("Timeline::moveTimelineEvent, NIY for single events!\n");
  // The event is held while it is off the list, and its beat changes only there; otherwise
  // insert() would search an unsorted list. The negated test turns down NaN as well.
  const auto move = [this](const Ref<TimelineEvent> moved, double beat) {
    if (!(beat >= 0)) return;
    takeOut(moved);
    moved->setTimestamp(beat);
    insert(moved);
  };
  move(event, start);
  move(event->getNextRelatedEvent(), end);
  edited(chase);
}

void Timeline::moveTimelineEvent(int eventId, double delta) {
  const TimelineEvent* event = getTimelineEventById(eventId);
  // An unknown id or a single event is passed on with zeros for what is missing; the other
  // overload reports it and changes nothing.
  const TimelineEvent* end = event ? event->getNextRelatedEvent() : nullptr;
  const double from = event ? event->getTimestamp() : 0, to = end ? end->getTimestamp() : 0;
  moveTimelineEvent(eventId, from + delta, to + delta, true);
}

void Timeline::clear() {
  events_->clear();
  edited(false);
}

void Timeline::compressLayerNumbers() {
  std::vector<PresetTlEvent*> starts;
  for (const Ref<Object>& item : *events_)
    if (auto* event = dynamic_cast<PresetTlEvent*>(item.get()); event && event->isStart()) starts.push_back(event);
  // Layers 7, 3, 12 become 2, 1, 3, and equal ones keep the order of the list. The counter is
  // raised if need be, so that a new block still lands above these.
  std::stable_sort(starts.begin(), starts.end(), [](auto* a, auto* b) { return a->getLayer() < b->getLayer(); });
  int layer = 0;
  for (PresetTlEvent* start : starts) start->setLayer(++layer);
  nextLayerNum_ = std::max(nextLayerNum_, layer + 1);
}

void Timeline::deleteClipsForMissingPresets(const ArrayList* presetDetails) {
  const auto exists = [&](int presetId) {
    return std::any_of(presetDetails->begin(), presetDetails->end(), [&](const Ref<Object>& item) {
      const auto* detail = dynamic_cast<const PresetDetail*>(item.get());
      return detail && detail->presetId == presetId;
    });
  };
  // Backwards, because a removal also takes out the block's end. If that lay at a lower index, the
  // list shrinks by two and i can point past it, hence the test against the size.
  for (size_t i = events_->size(); i-- > 0;) {
    const auto* event = i < events_->size() ? dynamic_cast<const PresetTlEvent*>(at(i)) : nullptr;
    if (event && event->isStart() && !exists(event->getPresetId())) removeTimelineEvent(event->getId(), false);
  }
}

}  // namespace quarlo_model
