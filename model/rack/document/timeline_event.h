/*
 * Defines what a timeline is made of: events with a beat, an id and a layer, which may also carry
 * a preset id or a MIDI event. The factories make an object, set the common values through init()
 * and then add their own. Two events are joined by a reference forward and a plain pointer back,
 * and setNextRelatedEvent() keeps both in step. Reading restores the back pointer from the
 * reference, and deInit() clears it.
 */
#pragma once
#include "model/runtime/base/namespaces.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

enum : unsigned { kPresetBlockStart = 6003, kPresetBlockEnd = 6004 };

// An entry of a timeline. A block is two of them: its start holds its end, and the end knows its start.
class TimelineEvent : public Class<TimelineEvent, Event> {
 public:
  static constexpr ClassInfo kClass{typeCode("tevt"), "TimelineEvent", "TLineEv"};
  static TimelineEvent* newTimelineEvent(MemoryManager* mm, unsigned eventType, double timestamp, int id, int layer) {
    TimelineEvent* event = make(mm);
    event->init(eventType, timestamp, id, layer);
    return event;
  }
  void fields(Fields& f) override {
    Event::fields(f);
    f.segment();
    f.f64(timestamp_);
    f.s32(id_);
    // The back pointer isn't listed here, because wasRead() derives it from this link.
    f.ref(next_);
    f.s32(layer_);
    f.requiredSoFar();
  }
  // Passing next_ to itself leaves the forward link as it is but sets the end's previous_, by
  // which stackEvents() finds the block to close.
  void wasRead() override { setNextRelatedEvent(next_); }
  Object* clone() override { return newTimelineEvent(mm(), eventType_, timestamp_, id_, layer_); }  // without its links
  uint32_t hash() const override { return uint32_t(id_); }
  int compareTo(const Object* other) const override;  // by layer
  void print() const override;

  double getTimestamp() const { return timestamp_; }  // in beats
  void setTimestamp(double beat) { timestamp_ = beat; }
  int getId() const { return id_; }
  void setId(int id) { id_ = id; }
  int getLayer() const { return layer_; }  // from 1 on for block starts, 0 for their ends, -1 for MIDI events
  void setLayer(int layer) { layer_ = layer; }
  TimelineEvent* getPrevRelatedEvent() const { return previous_; }
  TimelineEvent* getNextRelatedEvent() const { return next_; }
  void setNextRelatedEvent(TimelineEvent*);

 protected:
  void init(unsigned eventType, double timestamp, int id, int layer) {
    eventType_ = eventType;
    timestamp_ = timestamp;
    id_ = id;
    layer_ = layer;
  }
  // Without this, an end that outlives its start would keep a plain pointer to an event that is
  // gone.
  void deInit() override { setNextRelatedEvent(nullptr); }

  double timestamp_ = 0;
  int32_t id_ = 0, layer_ = 0;
  Ref<TimelineEvent> next_;
  TimelineEvent* previous_ = nullptr;
};

}  // namespace quarlo_model

namespace quarlo_event {

// Where a preset block starts, or ends (preset id -1).
class PresetTlEvent : public Class<PresetTlEvent, quarlo_model::TimelineEvent> {
 public:
  static constexpr ClassInfo kClass{typeCode("ptle"), "PresetTlEvent", "PresetTlEvent"};
  static PresetTlEvent* newPresetTlEvent(MemoryManager* mm, unsigned eventType, double timestamp, int id, int layer,
                                         int presetId) {
    PresetTlEvent* event = make(mm);
    event->init(eventType, timestamp, id, layer);
    event->presetId_ = presetId;
    return event;
  }
  void fields(Fields& f) override {
    TimelineEvent::fields(f);
    f.segment();
    f.s32(presetId_);
    f.requiredSoFar();
  }
  // Overridden so that the copy keeps its type and preset id. It is joined to no end, so whoever
  // copies a block must link the two copies.
  Object* clone() override { return newPresetTlEvent(mm(), eventType_, timestamp_, id_, layer_, presetId_); }
  void print() const override;

  int getPresetId() const { return presetId_; }
  void setPresetId(int id) { presetId_ = id; }
  // Goes by the preset id and not by the event type: 0 is a start, and a negative id makes the
  // event an end for stackEvents(), whatever type print() shows.
  bool isStart() const { return presetId_ >= 0; }

 private:
  int32_t presetId_ = -1;
};

// A MIDI event with a place on the timeline. Timeline::stackEvents() passes over it without
// opening or closing a block.
class MidiTlEvent : public Class<MidiTlEvent, quarlo_model::TimelineEvent> {
 public:
  static constexpr ClassInfo kClass{typeCode("mele"), "MidiTlEvent", "MidiTlEvent"};
  static MidiTlEvent* newMidiTlEvent(MemoryManager* mm, unsigned eventType, double timestamp, int id, int layer,
                                     MidiEvent* midiEvent) {
    MidiTlEvent* event = make(mm);
    event->init(eventType, timestamp, id, layer);
    event->midiEvent_ = midiEvent;
    return event;
  }
  void fields(Fields& f) override {
    TimelineEvent::fields(f);
    f.segment();
    f.ref(midiEvent_);
    f.requiredSoFar();
  }
  Object* clone() override {
    // The MIDI event is cloned as well, so that the two timeline events don't share one.
    auto* midiEvent = cloneOf(midiEvent_);
    return newMidiTlEvent(mm(), eventType_, timestamp_, id_, layer_, midiEvent);
  }
  void print() const override;

  MidiEvent* getMidiEvent() const { return midiEvent_; }
  void setMidiEvent(MidiEvent* event) { midiEvent_ = event; }

 private:
  Ref<MidiEvent> midiEvent_;
};

}  // namespace quarlo_event
