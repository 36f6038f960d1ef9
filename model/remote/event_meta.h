#pragma once
#include "model/runtime/base/string.h"
#include "model/runtime/events/standard.h"

namespace quarlo_event {

using quarlo_base::Event;
using quarlo_base::String;

constexpr unsigned kUnassignedEvent = 6009;  // stands for a control that is still to be learned; matches nothing

// Which message a control of a device sends.
class EventMeta : public Class<EventMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("evmt"), "EventMeta", "EventMeta"};
  static EventMeta* newEventMeta(MemoryManager* mm, unsigned eventType) {
    EventMeta* meta = make(mm);
    meta->eventType = eventType;
    return meta;
  }
  void fields(Fields& f) override {
    f.segment();
    f.u32(eventType);
  }
  Object* clone() override { return copy(); }
  virtual bool matches(const Event& event) const { return event.getEventType() == eventType; }

  uint32_t eventType = 0;
  bool autoScale = true;  // the control's value is a position from 0 to 1, not the number itself; not stored
};

// A note, a controller or a program, on whatever channel: who listens to the device chooses that.
class MidiEventMeta : public Class<MidiEventMeta, EventMeta> {
 public:
  static constexpr ClassInfo kClass{typeCode("mdem"), "MidiEventMeta", "PrmMeta"};
  static MidiEventMeta* newMidiEventMeta(MemoryManager*, unsigned eventType, int number = 0, int channel = 0);
  static MidiEventMeta* newMidiCcMeta(MemoryManager*, int controller, int channel);
  static MidiEventMeta* newMidiNoteOnMeta(MemoryManager*, int note, int channel);
  static MidiEventMeta* newMidiProgChangeMeta(MemoryManager*, int program, int channel);
  void fields(Fields&) override;
  Object* clone() override { return copy(); }
  bool matches(const Event&) const override;  // a note: when it begins and when it ends

  int32_t number = 0;
  int32_t midiCh = 0;  // as it was learned
  uint32_t mode = 0;
  Ref<String> onString, offString;  // what the device is sent for its light, as for a MIDI string event
};

class OscEventMeta : public Class<OscEventMeta, EventMeta> {
 public:
  static constexpr ClassInfo kClass{typeCode("oscm"), "OscEventMeta", "PrmMeta"};
  static OscEventMeta* newOscEventMeta(MemoryManager*, std::string_view address);
  void fields(Fields& f) override {
    EventMeta::fields(f);
    f.segment();
    f.ref(oscAddress);
  }
  Object* clone() override { return copy(); }
  bool matches(const Event&) const override;

  Ref<String> oscAddress;
};

class MidiEvent;

}  // namespace quarlo_event

namespace quarlo_model {

// One controller on one channel, for who needs no whole set-up.
class CcMeta : public quarlo_base::Class<CcMeta, quarlo_base::Object> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("cc m"), "CcMeta", "PrmMeta"};
  static CcMeta* newCcMeta(quarlo_base::MemoryManager*, int channel = 0, int controller = 0);
  void fields(quarlo_base::Fields&) override;
  Object* clone() override { return copy(); }
  bool matches(const quarlo_event::MidiEvent&) const;  // by channel and first data byte, whatever its type

  int32_t ccNum = 0, midiCh = 0;
  uint32_t mode = 0;
};

}  // namespace quarlo_model
