#pragma once
#include <span>

#include "model/runtime/base/string.h"
#include "model/runtime/events/standard.h"
#include "platform/midi_bytes.h"

namespace quarlo_event {

using quarlo_base::String;

enum : unsigned {
  kNoteOn = 4001,
  kNoteOff = 4002,
  kPitchWheel = 4003,
  kAftertouch = 4004,  // of one key
  kChannelPressure = 4005,
  kControlChange = 4006,
  kRpn = 4007,
  kNrpn = 4008,
  kProgramChange = 4009,
  kSystemExclusive = 4010,
  kMidiString = 4011,  // any other bytes, as text
  kBlankMidiEvent = 4013,
  kSequencerNote = 4020,
};

// One MIDI message, its values normalised: velocities, pressures and controllers from 0 to 1, pitch bend from -1 to 1.
// The events of one slot of a buffer form a chain. One thread uses a chain at a time.
class MidiEvent : public quarlo_base::Class<MidiEvent, quarlo_base::Event> {
 public:
  static constexpr ClassInfo kClass{typeCode("mdev"), "MidiEvent", "MidiEvent"};

  static MidiEvent* newMidiEvent(MemoryManager* mm, unsigned type, unsigned channel, float data2, float data3);
  static MidiEvent* newBlankEvent(MemoryManager* mm) { return newMidiEvent(mm, kBlankMidiEvent, 0, 0, 0); }
  static MidiEvent* newNoteOnEvent(MemoryManager* mm, unsigned channel, float note, float velocity) {
    return newMidiEvent(mm, kNoteOn, channel, note, velocity);
  }
  static MidiEvent* newNoteOffEvent(MemoryManager* mm, unsigned channel, float note, float velocity) {
    return newMidiEvent(mm, kNoteOff, channel, note, velocity);
  }
  static MidiEvent* newCcEvent(MemoryManager* mm, unsigned channel, unsigned controller, float value) {
    return newMidiEvent(mm, kControlChange, channel, float(controller), value);
  }
  static MidiEvent* newAllNotesOffCcEvent(MemoryManager* mm, unsigned channel) {
    return newCcEvent(mm, channel, midi::kAllNotesOff, 0);
  }
  static MidiEvent* newRpnEvent(MemoryManager* mm, unsigned channel, unsigned number, float value) {
    return newMidiEvent(mm, kRpn, channel, float(number), value);
  }
  static MidiEvent* newNrpnEvent(MemoryManager* mm, unsigned channel, unsigned msb, unsigned lsb, float value) {
    return newMidiEvent(mm, kNrpn, channel, float(msb * midi::kDataValues + lsb), value);
  }
  static MidiEvent* newPitchWheelEvent(MemoryManager* mm, unsigned channel, float amount) {
    return newMidiEvent(mm, kPitchWheel, channel, 0, amount);
  }
  static MidiEvent* newAftertouchEvent(MemoryManager* mm, unsigned channel, float note, float pressure) {
    return newMidiEvent(mm, kAftertouch, channel, note, pressure);
  }
  static MidiEvent* newChannelPressureEvent(MemoryManager* mm, unsigned channel, float pressure) {
    return newMidiEvent(mm, kChannelPressure, channel, 0, pressure);
  }
  static MidiEvent* newProgChangeEvent(MemoryManager* mm, unsigned channel, unsigned program) {
    return newMidiEvent(mm, kProgramChange, channel, float(program), 0);
  }
  // Two hexadecimal digits for each byte, then any one character: "F0 7E F7".
  static MidiEvent* newMidiStringEvent(MemoryManager* mm, String* text);

  void fields(Fields&) override;
  Object* clone() override;  // alone, without its chain
  bool equals(const Object*) const override;
  uint32_t hash() const override;
  void print() const override;

  unsigned getChannel() const { return data1_ & midi::kChannelBits; }
  void setChannel(unsigned channel) { data1_ = channel; }
  unsigned getChannelExt() const { return data1_; }
  unsigned getData1() const { return data1_; }
  void setData1(unsigned v) { data1_ = v; }
  float getData2() const { return data2_; }
  void setData2(float v) { data2_ = v; }
  float getData3() const { return data3_; }
  void setData3(float v) { data3_ = v; }

  // The same values by what they mean for the event's type.
  float getNoteNum() const { return data2_; }
  void setNoteNum(float note) { data2_ = note; }
  int getCcNum() const { return number(); }
  int getProgNum() const { return number(); }
  int getRpnNum() const { return number(); }
  int getNrpnNum() const { return number(); }
  void setCcNum(int n) { data2_ = float(n); }
  void setProgNum(int n) { data2_ = float(n); }
  void setRpnNum(int n) { data2_ = float(n); }
  void setNrpnNum(int n) { data2_ = float(n); }
  float getVelocity() const { return data3_; }
  float getCcValue() const { return data3_; }
  float getControlValue() const { return data3_; }
  float getPressure() const { return data3_; }
  float getBendAmount() const { return data3_; }
  void setVelocity(float v) { data3_ = v; }
  void setCcValue(float v) { data3_ = v; }
  void setControlValue(float v) { data3_ = v; }
  void setPressure(float v) { data3_ = v; }
  void setBendAmount(float v) { data3_ = v; }

  int getZone() const { return zone_; }  // of the sampler; -1: none. Not in files or copies.
  void setZone(int zone) { zone_ = zone; }
  String* getMidiString() const { return midiString_; }
  void setMidiString(String* text) { midiString_ = text; }
  double getBeatTime() const { return beatTime_; }
  void setBeatTime(double beat) { beatTime_ = beat; }

  bool isNoteOnEquivalent() const { return eventType_ == kNoteOn && data3_ > 0; }
  bool isNoteOffEquivalent() const { return eventType_ == kNoteOff || (eventType_ == kNoteOn && data3_ == 0); }
  static bool isReadableEvent(unsigned status) { return status >= midi::kNoteOff && status < midi::kSystem; }

  MidiEvent* getNextEvent() const { return nextEvent_; }
  void setNextEvent(MidiEvent* next) { nextEvent_ = next; }
  static unsigned countLength(const MidiEvent* first);                           // 128 at most
  static bool hasNextEvent(const MidiEvent* first, const MidiEvent* candidate);  // among the seven that follow

  // From the bytes of one channel message; false and a blank event when they are none.
  bool fillFromMidiData(std::span<const uint8_t> bytes);
  // Answers the number of bytes; 0 when the event has none, or not enough room. `separated`: as in a MIDI file, with a
  // delta time of 0 between the messages of one event.
  unsigned writeMidiToBuffer(std::span<uint8_t> buffer, bool separated = false) const;
  unsigned writeMidiStringToBuffer(std::span<uint8_t> buffer) const;  // the same for a kMidiString

  static float bendValueForBytes(unsigned msb, unsigned lsb);
  static int getBendValueForTargetRange(float amount, float range);  // 0 to 16383, 8192 in the middle
  static unsigned songPositionForBytes(unsigned msb, unsigned lsb) { return lsb + midi::kDataValues * msb; }
  static unsigned charToHex(char c);

 protected:
  void deInit() override;
  int number() const { return quarlo_primitive::clampToInt(data2_); }

  uint32_t data1_ = 0;  // the channel, 0 to 15, in the low four bits
  float data2_ = 0, data3_ = 0;
  int32_t zone_ = -1;
  Ref<String> midiString_;
  Ref<MidiEvent> nextEvent_;
  double beatTime_ = 0;
};

// A note in the list of a step sequencer's editor.
class MidiSeqEvent : public quarlo_base::Class<MidiSeqEvent, MidiEvent> {
 public:
  static constexpr ClassInfo kClass{typeCode("msev"), "MidiSeqEvent", "MidiSeqEvent"};
  static MidiSeqEvent* newMidiSeqEvent(MemoryManager* mm, unsigned type, unsigned channel, float data2, float data3,
                                       int64_t lengthInTicks);
  static MidiSeqEvent* newNoteEvent(MemoryManager* mm, unsigned channel, float note, float velocity,
                                    int64_t lengthInTicks) {
    return newMidiSeqEvent(mm, kSequencerNote, channel, note, velocity, lengthInTicks);
  }
  void fields(Fields&) override;
  Object* clone() override;
  void print() const override;

  double getLengthInTicks() const { return lengthInTicks_; }
  void setLengthInTicks(double ticks) { lengthInTicks_ = ticks; }
  unsigned getFlags() const { return flags_; }  // the editor's selection; not in files or copies
  unsigned getFlag(unsigned mask) const { return flags_ & mask; }
  void setFlag(unsigned mask) { flags_ |= mask; }
  void clearFlag(unsigned mask) { flags_ &= ~mask; }

 private:
  double lengthInTicks_ = 0;
  uint32_t flags_ = 0;
};

// A MIDI event on its way between domains.
class MidiMessage : public quarlo_base::Class<MidiMessage, Message> {
 public:
  static constexpr ClassInfo kClass{typeCode("mmsg"), "MidiMessage", "MidiMsg"};
  static MidiMessage* newMidiMessage(MemoryManager* mm, entityId source, entityId target, MidiEvent* event,
                                     uint64_t value) {
    MidiMessage* message = make(mm);
    message->address(source, target, event->getEventType());
    message->event_ = event;
    message->value_ = value;
    return message;
  }
  void fields(Fields& f) override {
    Message::fields(f);
    f.segment();
    f.ref(event_);
    f.u64(value_);
    f.requiredSoFar();
  }
  Object* clone() override { return copy(); }

  MidiEvent* getMidiEvent() const { return event_; }
  uint64_t getValue() const { return value_; }  // given at creation, and carried unchanged

 private:
  Ref<MidiEvent> event_;
  uint64_t value_ = 0;
};

}  // namespace quarlo_event
