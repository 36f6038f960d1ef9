#include "model/modules/hosted/unit_midi_sender.h"

#include <algorithm>

namespace quarlo_module {

namespace {
enum UnitStatus : unsigned {
  kUnitNoteOff = 0x80,
  kUnitNoteOn = 0x90,
  kUnitKeyPressure = 0xA0,
  kUnitController = 0xB0,
  kUnitProgram = 0xC0,
  kUnitChannelPressure = 0xD0,
  kUnitPitchWheel = 0xE0,
  kUnitSystem = 0xF0,
};
constexpr int kUnitSustainPedal = 64, kUnitPedalDown = 64, kUnitAllNotesOff = 123;

int unitPitchWheelValue(float amount) {  // 0 to 16383, 8192 in the middle
  if (amount > 0) return int(std::min(amount, 1.f) * 8191 + 8192);
  return amount < 0 ? int(std::max(amount, -1.f) * 8192 + 8192) : 8192;
}
}  // namespace

// Values are cut, not rounded; in single precision every byte that came in goes out the same.
void UnitMidiSender::send(platform::Unit& unit, const quarlo_event::MidiEvent& event, unsigned frame) {
  using namespace quarlo_event;
  using quarlo_primitive::clampToInt;
  const int number = clampToInt(event.getData2()), value = clampToInt(event.getData3() * 127.f);
  const auto message = [&](UnitStatus status, int data1, int data2) {
    sendBytes(unit, frame, status + event.getChannel(), data1, data2);
  };
  switch (event.getEventType()) {
    case kNoteOn:
      return message(kUnitNoteOn, number, value);
    case kNoteOff:
      return message(kUnitNoteOff, number, value);
    case kAftertouch:
      return message(kUnitKeyPressure, number, value);
    case kControlChange:
      return message(kUnitController, number, value);
    case kProgramChange:
      return message(kUnitProgram, number, 0);
    case kChannelPressure:
      return message(kUnitChannelPressure, value, 0);
    case kPitchWheel: {
      const int wheel = unitPitchWheelValue(event.getBendAmount());
      return message(kUnitPitchWheel, wheel & 127, wheel >> 7);
    }
    case kMidiString:
      return sendString(unit, event, frame);
    case kNrpn:
      return;
    default:
      event.error("GenAU, illegal MIDI eventType: %u\n", event.getEventType());
  }
}

// Up to the first byte that begins no message which a string may hold, or a message that is cut.
void UnitMidiSender::sendString(platform::Unit& unit, const quarlo_event::MidiEvent& event, unsigned frame) {
  uint8_t bytes[64];
  const unsigned length = event.writeMidiStringToBuffer(bytes);
  for (unsigned at = 0, size; at < length; at += size) {
    const unsigned kind = bytes[at] & 0xF0;
    size = platform::UnitMidi{0, bytes[at], 0, 0}.size();
    if (kind < kUnitNoteOff || kind == kUnitKeyPressure || kind == kUnitSystem || at + size > length) return;
    sendBytes(unit, frame, bytes[at], bytes[at + 1], size == 3 ? bytes[at + 2] : 0);
  }
}

void UnitMidiSender::sendBytes(platform::Unit& unit, unsigned frame, unsigned status, int data1, int data2) {
  const platform::UnitMidi message{frame, uint8_t(status), uint8_t(std::clamp(data1, 0, 127)),
                                   uint8_t(std::clamp(data2, 0, 127))};
  const unsigned kind = status & 0xF0, channel = status & 0x0F;
  uint8_t& count = held_[channel][message.data1];
  if (kind == kUnitNoteOn && message.data2) {
    count += count < UINT8_MAX;
    played_[channel] = true;
  } else if (kind == kUnitNoteOn || kind == kUnitNoteOff) {
    count -= count > 0;
  } else if (kind == kUnitController && message.data1 == kUnitSustainPedal) {
    sustained_[channel] = message.data2 >= kUnitPedalDown;
  }
  unit.sendMidi(message);
}

unsigned UnitMidiSender::numHeldNotes() const {
  unsigned sum = 0;
  for (const auto& channel : held_)
    for (const uint8_t count : channel) sum += count;
  return sum;
}

void UnitMidiSender::endNotes(platform::Unit& unit) {
  if (played_.none() && sustained_.none()) return;
  for (unsigned channel = 0; channel < kChannels; ++channel) {
    for (int note = 0; played_[channel] && note < int(kNotes); ++note)
      while (held_[channel][size_t(note)]) sendBytes(unit, 0, kUnitNoteOff + channel, note, 0);
    if (sustained_[channel]) sendBytes(unit, 0, kUnitController + channel, kUnitSustainPedal, 0);
  }
  played_.reset();
}

void UnitMidiSender::panic(platform::Unit& unit) {
  endNotes(unit);
  for (unsigned channel = 0; channel < kChannels - 1; ++channel)
    sendBytes(unit, 0, kUnitController + channel, kUnitAllNotesOff, 0);
}

}  // namespace quarlo_module
