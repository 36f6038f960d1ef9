/*
 * Makes MIDI events and turns them into bytes and back. fillFromMidiData() reads one channel
 * message into type, channel and normalised values; writeMidiToBuffer() goes the other way and
 * hands text events to writeMidiStringToBuffer(). What data2_ and data3_ mean depends on
 * eventType_, so the type must be set before they are interpreted. Events are chained through
 * counted references, which streams include. MidiSeqEvent adds a length in ticks to all this.
 */
#include "model/runtime/events/midi_event.h"

#include <algorithm>
#include <cmath>

#include "platform/midi_bytes.h"

namespace quarlo_event {
namespace {

constexpr float kPerStep = 0.00787402f;  // what one step of a 7-bit value is worth; stored files hold its multiples

// Cuts off fractions, so note 60.7 goes out as 60; values outside the range of a data byte end at
// its limits.
uint8_t dataByte(float v) {
  return v > 0 ? uint8_t(std::min(v, float(midi::kHighestDataByte))) : 0;
}  // not a number: 0
// Rounds before the cut, so a byte survives the way in and out: 100 is read as 0.787402, which
// times 127 is 100.00005 and gives 100 again.
uint8_t scaledByte(float v) { return dataByte(std::round(v * midi::kHighestDataByte)); }

}  // namespace

MidiEvent* MidiEvent::newMidiEvent(MemoryManager* mm, unsigned type, unsigned channel, float data2, float data3) {
  MidiEvent* event = make(mm);
  event->eventType_ = type;
  event->data1_ = channel;
  event->data2_ = data2;
  event->data3_ = data3;
  return event;
}

MidiEvent* MidiEvent::newMidiStringEvent(MemoryManager* mm, String* text) {
  MidiEvent* event = newMidiEvent(mm, kMidiString, 0, 0, 0);
  event->midiString_ = text;
  return event;
}

void MidiEvent::fields(Fields& f) {
  Event::fields(f);
  f.segment();
  f.u32(data1_);
  f.f32(data2_);
  f.f32(data3_);
  f.requiredSoFar();
  f.ref(midiString_);
  f.f64(beatTime_);
  f.own(nextEvent_);
}

// A chain can be long: its events go one by one, not each inside the one before.
void MidiEvent::deInit() {
  Ref<MidiEvent> next = std::move(nextEvent_);
  // Each turn takes the link out of an event before letting go of it, so that event's own deInit()
  // finds nothing to follow. An event that someone else holds too ends the loop and keeps the rest
  // of its chain.
  while (next && next->refCount() == 1) {
    Ref<MidiEvent> after = std::move(next->nextEvent_);
    next = std::move(after);
  }
}

Object* MidiEvent::clone() {
  MidiEvent* event = newMidiEvent(mm(), eventType_, data1_, data2_, data3_);
  if (midiString_) event->midiString_ = cloneOf(midiString_);
  event->beatTime_ = beatTime_;
  return event;
}

bool MidiEvent::equals(const Object* object) const {
  const auto* other = dynamic_cast<const MidiEvent*>(object);
  // The cast lets subclasses through, so this is what keeps a MidiEvent from equalling a
  // MidiSeqEvent.
  if (!other || &other->classInfo() != &classInfo()) return false;
  // Between two texts the channel and the values do not count.
  if (eventType_ == kMidiString && other->eventType_ == kMidiString) {
    return midiString_ && other->midiString_ ? midiString_->equals(other->midiString_.get())
                                             : !midiString_ && !other->midiString_;
  }
  // Beat time, zone and chain are left out, and so is the length of a MidiSeqEvent, which inherits
  // this method.
  return eventType_ == other->eventType_ && data1_ == other->data1_ && data2_ == other->data2_ &&
         data3_ == other->data3_;
}

uint32_t MidiEvent::hash() const {
  const bool numbered = eventType_ == kNoteOn || eventType_ == kNoteOff || eventType_ == kControlChange ||
                        eventType_ == kNrpn || eventType_ == kProgramChange;
  // The value is left out: note-ons of one key and channel hash alike whatever their velocity, and
  // equals() tells them apart.
  return eventHashFor(int(eventType_), int(data1_), numbered ? number() : 0);
}

void MidiEvent::print() const {
  quarlo_base::print("[MIDI ev: %d ch: %d num: %3.2f value: %3.2f]\n", int(eventType_), int(getChannel()),
                     double(data2_), double(data3_));
}

unsigned MidiEvent::countLength(const MidiEvent* first) {
  constexpr unsigned kMostCounted = 128;
  unsigned count = 0;
  for (const MidiEvent* e = first; e && count < kMostCounted; e = e->nextEvent_) ++count;
  return count;
}

bool MidiEvent::hasNextEvent(const MidiEvent* first, const MidiEvent* candidate) {
  constexpr int kMostLookedAt = 7;
  for (int i = 0; i < kMostLookedAt && first; ++i) {
    // Steps on before comparing, so the search begins after `first`. The same object is looked
    // for, not an equal one.
    first = first->nextEvent_;
    if (first && first == candidate) return true;
  }
  return false;
}

bool MidiEvent::fillFromMidiData(std::span<const uint8_t> bytes) {
  // Without any bytes the event stays as it was; other unusable input leaves it blank, since the
  // fields are reset before the check.
  if (bytes.empty()) return false;
  eventType_ = kBlankMidiEvent;
  data1_ = 0;
  data2_ = data3_ = 0;
  zone_ = 0;
  midiString_ = nullptr;
  nextEvent_ = nullptr;
  beatTime_ = 0;

  const uint8_t kind = bytes[0] & midi::kKindBits;
  const size_t needed = kind == midi::kProgram || kind == midi::kChannelPressure ? 2 : 3;
  // The size is tested before the data bytes are touched. Bytes beyond the needed ones are
  // ignored.
  const bool whole = isReadableEvent(bytes[0]) && bytes.size() >= needed && bytes[1] < midi::kDataValues &&
                     (needed < 3 || bytes[2] < midi::kDataValues);
  if (!whole) {
    quarlo_base::print("KaleiDomain, parse midi, error!\n");
    return false;
  }
  constexpr unsigned kTypes[] = {kNoteOff,       kNoteOn,          kAftertouch, kControlChange,
                                 kProgramChange, kChannelPressure, kPitchWheel};
  // The table follows the order of the status bytes: 0x90 gives 9 - 8 = 1, kNoteOn. The check
  // above keeps the index from 0 to 6.
  eventType_ = kTypes[(kind >> 4) - (midi::kNoteOff >> 4)];
  data1_ = midi::channelOf(bytes[0]);
  switch (eventType_) {
    case kPitchWheel:
      // On the wire the low seven bits come first, so bytes[2] is the high part.
      data3_ = bendValueForBytes(bytes[2], bytes[1]);
      break;
    case kChannelPressure:
      data3_ = float(bytes[1]) * kPerStep;
      break;
    case kProgramChange:
      data2_ = bytes[1];
      break;
    default:
      data2_ = bytes[1];
      // A velocity byte of 0 stays exactly 0, which isNoteOffEquivalent() relies on; the type
      // remains kNoteOn.
      data3_ = float(bytes[2]) * kPerStep;
  }
  return true;
}

unsigned MidiEvent::writeMidiToBuffer(std::span<uint8_t> buffer, bool separated) const {
  // Three bytes are asked for even where a message has two, so the note, controller and bend cases
  // need no test of their own.
  if (buffer.size() <= 2) {
    error("MidiEvent.writeMidiToBuffer BUFF FULL!\n");
    return 0;
  }
  const uint8_t channel = uint8_t(getChannel());
  unsigned count = 0;
  auto put = [&](unsigned status, uint8_t first) {
    buffer[count++] = uint8_t(status | channel);
    buffer[count++] = first;
  };
  switch (eventType_) {
    case kNoteOn:
    case kNoteOff:
    case kAftertouch:
      put(eventType_ == kNoteOn    ? midi::kNoteOn
          : eventType_ == kNoteOff ? midi::kNoteOff
                                   : midi::kKeyPressure,
          dataByte(data2_));
      buffer[count++] = scaledByte(data3_);
      break;
    case kControlChange:
      put(midi::kController, dataByte(data2_));
      buffer[count++] = scaledByte(data3_);
      break;
    case kPitchWheel: {
      const unsigned bend = unsigned(getBendValueForTargetRange(data3_, 1));
      put(midi::kPitchWheel, bend & midi::kDataBits);
      buffer[count++] = uint8_t(bend >> 7);
      break;
    }
    case kChannelPressure:
      put(midi::kChannelPressure, scaledByte(data3_));
      break;
    case kProgramChange:
      put(midi::kProgram, dataByte(data2_));
      break;
    case kNrpn: {
      // Four messages of three bytes make 12; separated, the three zeros between them make 15.
      if (buffer.size() < (separated ? 15 : 12)) {
        error("MidiEvent.writeNrpnToBuffer, buffer too small!\n");
        return 0;
      }
      const unsigned number = unsigned(std::clamp(getNrpnNum(), 0, midi::kHighestWideValue));
      // The whole part goes into the coarse byte, the remainder into the fine one: 0.5 gives 63.5,
      // hence 63 and then 0.5 * 127 rounded, 64.
      const float value = data3_ > 0 ? std::min(data3_, 1.f) * midi::kHighestDataByte : 0, coarse = std::floor(value);
      const uint8_t parts[][2] = {{midi::kNrpnMsb, uint8_t(number >> 7)},
                                  {midi::kNrpnLsb, uint8_t(number & midi::kDataBits)},
                                  {midi::kDataEntryMsb, uint8_t(coarse)},
                                  {midi::kDataEntryLsb, scaledByte(value - coarse)}};
      for (auto& part : parts) {
        // The first message gets no zero in front, so its delta time is left to the caller.
        if (separated && count) buffer[count++] = 0;
        put(midi::kController, part[0]);
        buffer[count++] = part[1];
      }
      break;
    }
    case kMidiString:
      return writeMidiStringToBuffer(buffer);
    default:
      error("MidiEvent.writeMidiToBuffer, illegal eventType: %d\n", int(eventType_));
  }
  return count;
}

unsigned MidiEvent::writeMidiStringToBuffer(std::span<uint8_t> buffer) const {
  const std::string_view text = midiString_ ? midiString_->view() : "";
  // Asks for more room than it fills: "F0 7E F7" has 8 characters, needs a buffer of at least 9
  // and yields 3 bytes.
  if (text.size() >= buffer.size()) {
    error("MidiEvent.writeMidiStringToBuffer BUFF FULL!\n");
    return 0;
  }
  unsigned count = 0;
  for (size_t i = 0; i + 1 < text.size(); i += 3)
    buffer[count++] = uint8_t(charToHex(text[i]) << 4 | charToHex(text[i + 1]));
  return count;
}

float MidiEvent::bendValueForBytes(unsigned msb, unsigned lsb) {
  const int value = int(lsb + midi::kDataValues * msb) - midi::kBendCentre;
  // There are 8192 steps below the centre and 8191 above it; with a divisor for each side, 0
  // becomes exactly -1 and 16383 exactly 1.
  return float(value) / (value > 0 ? float(midi::kBendCentre - 1) : float(midi::kBendCentre));
}

// `range` is the amount that reaches the end of the scale; it must be above 0, since it divides.
// Amounts beyond it are limited. For 1 in a range of 2, 4095.5 is rounded to 4096, and 8192 more
// make 12288.
int MidiEvent::getBendValueForTargetRange(float amount, float range) {
  if (amount > 0)
    return int(std::lround(std::min(amount, range) * (midi::kBendCentre - 1) / range)) + midi::kBendCentre;
  if (amount < 0) return int(std::lround(std::max(amount, -range) * midi::kBendCentre / range)) + midi::kBendCentre;
  return midi::kBendCentre;
}

unsigned MidiEvent::charToHex(char c) {
  if (c >= '0' && c <= '9') return unsigned(c - '0');
  if (c >= 'A' && c <= 'F') return unsigned(c - 'A' + 10);
  return c >= 'a' && c <= 'f' ? unsigned(c - 'a' + 10) : 0;
}

MidiSeqEvent* MidiSeqEvent::newMidiSeqEvent(MemoryManager* mm, unsigned type, unsigned channel, float data2,
                                            float data3, int64_t lengthInTicks) {
  MidiSeqEvent* event = make(mm);
  event->eventType_ = type;
  event->data1_ = channel;
  event->data2_ = data2;
  event->data3_ = data3;
  event->lengthInTicks_ = double(lengthInTicks);
  return event;
}

void MidiSeqEvent::fields(Fields& f) {
  MidiEvent::fields(f);
  f.segment();
  // Streams hold whole ticks: 12.75 is written as 12, and clone() drops the fraction likewise.
  int64_t whole = int64_t(lengthInTicks_);
  f.s64(whole);
  f.requiredSoFar();
  constexpr int64_t kLongest = int64_t(1) << 53;  // a double gives it back as it was
  if (f.reading()) lengthInTicks_ = double(std::clamp(whole, -kLongest, kLongest));
}

Object* MidiSeqEvent::clone() {
  MidiSeqEvent* event = newMidiSeqEvent(mm(), eventType_, data1_, data2_, data3_, int64_t(lengthInTicks_));
  if (midiString_) event->midiString_ = cloneOf(midiString_);
  event->beatTime_ = beatTime_;
  return event;
}

void MidiSeqEvent::print() const {
  if (eventType_ == kSequencerNote) {
    quarlo_base::print("        Note %d (%3.2f) Ch%d\n", number(), double(data3_), int(getChannel()));
  } else {
    quarlo_base::print("        MidiSeqEvent, type %d\n", int(eventType_));
  }
}

}  // namespace quarlo_event
