/*
 * Translates events into short MIDI messages for a hosted unit and keeps a record of what the unit
 * was told. Every message leaves through sendBytes(), which updates the record before it sends, so
 * the counts of held notes, the pedals, the controllers and the wheels follow the bytes and not
 * the events. endNotes() and moveTo() work from that record and send through the same path, which
 * brings it up to date again. miss() changes the record without sending, and catchUp() sends the
 * difference later.
 */
#include "model/modules/hosted/unit_midi_sender.h"

#include <algorithm>

#include "platform/midi_bytes.h"

namespace quarlo_module {

namespace {
// The two halves differ by one step, so that full bend up still fits into 14 bits: 1 gives 8191 +
// 8192 = 16383, -1 gives 0, and 0.5 gives 12287 after the cut. Amounts beyond 1 or -1 are limited
// first.
int unitPitchWheelValue(float amount) {  // 0 to 16383, 8192 in the middle
  if (amount > 0) return int(std::min(amount, 1.f) * (midi::kBendCentre - 1) + midi::kBendCentre);
  return amount < 0 ? int(std::max(amount, -1.f) * midi::kBendCentre + midi::kBendCentre) : midi::kBendCentre;
}
}  // namespace

// Values are cut, not rounded; in single precision every byte that came in goes out the same.
void UnitMidiSender::send(platform::Unit& unit, const quarlo_event::MidiEvent& event, unsigned frame) {
  using namespace quarlo_event;
  using quarlo_primitive::clampToInt;
  // The third value comes as a fraction and is scaled to a data byte: 0.5 becomes 63. The second
  // is taken as it is.
  const int number = clampToInt(event.getData2()), value = clampToInt(event.getData3() * midi::kHighestDataByte);
  const auto message = [&](unsigned status, int data1, int data2) {
    sendBytes(unit, frame, status + event.getChannel(), data1, data2);
  };
  switch (event.getEventType()) {
    case kNoteOn:
      return message(midi::kNoteOn, number, value);
    case kNoteOff:
      return message(midi::kNoteOff, number, value);
    case kAftertouch:
      return message(midi::kKeyPressure, number, value);
    case kControlChange:
      return message(midi::kController, number, value);
    case kProgramChange:
      return message(midi::kProgram, number, 0);
    case kChannelPressure:
      return message(midi::kChannelPressure, value, 0);
    case kPitchWheel: {
      const int wheel = unitPitchWheelValue(event.getBendAmount());
      // The low seven bits go first: 12287 is sent as 127 and 95.
      return message(midi::kPitchWheel, wheel & midi::kDataBits, wheel >> 7);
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
  // Steps from message to message by the size that the status byte implies. A data byte where a
  // status is due ends the loop, so a string that leaves out repeated status bytes is sent only up
  // to there.
  for (unsigned at = 0, size; at < length; at += size) {
    const unsigned kind = midi::kindOf(bytes[at]);
    size = platform::UnitMidi{0, bytes[at], 0, 0}.size();
    if (kind < midi::kNoteOff || kind == midi::kKeyPressure || kind == midi::kSystem || at + size > length) return;
    sendBytes(unit, frame, bytes[at], bytes[at + 1], size == 3 ? bytes[at + 2] : 0);
  }
}

// The data bytes are limited before anything is recorded, so data1 can serve as an index into
// held_. The status already contains the channel.
void UnitMidiSender::sendBytes(platform::Unit& unit, unsigned frame, unsigned status, int data1, int data2) {
  const platform::UnitMidi message{frame, uint8_t(status), uint8_t(std::clamp(data1, 0, midi::kHighestDataByte)),
                                   uint8_t(std::clamp(data2, 0, midi::kHighestDataByte))};
  const unsigned kind = status & midi::kKindBits, channel = status & midi::kChannelBits;
  uint8_t& count = held_[channel][message.data1];
  if (kind == midi::kNoteOn && message.data2) {
    // The count stops at 255 and does not wrap to 0, which would make a sounding note look ended.
    count += count < UINT8_MAX;
    // Set as soon as a note starts and left on when it ends; endNotes() uses it to pass over
    // channels without notes.
    played_[channel] = true;
  } else if (kind == midi::kNoteOn || kind == midi::kNoteOff) {
    // A note-on with velocity 0 is a note-off. One without a matching start leaves the count at 0.
    count -= count > 0;
  } else if (kind == midi::kController && message.data1 == midi::kSustainPedal) {
    sustained_[channel] = message.data2 >= midi::kPedalDown;
  }
  if (kind == midi::kController && message.data1 < kControllers)
    controllers_[channel][message.data1] = message.data2 + 1;
  if (kind == midi::kController && message.data1 == midi::kResetControllers) {
    const uint8_t volume = controllers_[channel][midi::kVolume], pan = controllers_[channel][midi::kPan];
    controllers_[channel] = {};  // all but these two
    controllers_[channel][midi::kVolume] = volume;
    controllers_[channel][midi::kPan] = pan;
    wheels_[channel] = 0;
  }
  if (kind == midi::kPitchWheel) wheels_[channel] = uint16_t((message.data2 << 7 | message.data1) + 1);
  unit.sendMidi(message);
}

// The bank is a part of its state. Numbered parameters come as a sequence, of which this is only the end.
void UnitMidiSender::moveTo(platform::Unit& unit) {
  // The record is emptied first and filled again by sendBytes() below. The old counts of held
  // notes must go, as the new unit has not started those notes. The pedal's state comes back when
  // its controller is sent.
  const UnitMidiSender before = std::exchange(*this, {});
  constexpr int kLeftOut[] = {midi::kBankSelectMsb, midi::kBankSelectLsb, midi::kDataEntryMsb, midi::kDataEntryLsb};
  for (unsigned channel = 0; channel < midi::kChannels; ++channel) {
    for (int number = 0; number < int(kControllers); ++number)
      if (const int value = before.controllers_[channel][size_t(number)];
          value && !std::ranges::count(kLeftOut, number) && (number < midi::kDataUp || number > midi::kRpnMsb))
        sendBytes(unit, 0, midi::kController + channel, number, value - 1);
    if (const int wheel = before.wheels_[channel])
      sendBytes(unit, 0, midi::kPitchWheel + channel, (wheel - 1) & midi::kDataBits, (wheel - 1) >> 7);
  }
}

// Counts strikes, not keys: one key struck twice and another struck once make 3.
unsigned UnitMidiSender::numHeldNotes() const {
  unsigned sum = 0;
  for (const auto& channel : held_)
    for (const uint8_t count : channel) sum += count;
  return sum;
}

void UnitMidiSender::endNotes(platform::Unit& unit) {
  if (played_.none() && sustained_.none()) return;
  for (unsigned channel = 0; channel < midi::kChannels; ++channel) {
    // Each note gets as many note-offs as it had strikes. The loop ends because sendBytes() lowers
    // the count with each one.
    for (int note = 0; played_[channel] && note < midi::kNotes; ++note)
      while (held_[channel][size_t(note)]) sendBytes(unit, 0, midi::kNoteOff + channel, note, 0);
    // Sending 0 also clears sustained_ for the channel, in sendBytes().
    if (sustained_[channel]) sendBytes(unit, 0, midi::kController + channel, midi::kSustainPedal, 0);
  }
  played_.reset();
}

void UnitMidiSender::miss(const quarlo_event::MidiEvent& event) {
  using namespace quarlo_event;
  // A reset of the controllers also centres the wheel, so it is noted as a bend of 0, which is
  // stored as 8193. Other events are dropped.
  const bool isReset = event.getEventType() == kControlChange && event.getCcNum() == midi::kResetControllers;
  if (!isReset && event.getEventType() != kPitchWheel) return;
  wheels_[event.getChannel()] = uint16_t(unitPitchWheelValue(isReset ? 0 : event.getBendAmount()) + 1);
  missed_[event.getChannel()] = true;
}

void UnitMidiSender::catchUp(platform::Unit& unit) {
  for (unsigned channel = 0; missed_.any() && channel < midi::kChannels; ++channel) {
    const int wheel = wheels_[channel] - 1;
    if (missed_[channel]) sendBytes(unit, 0, midi::kPitchWheel + channel, wheel & midi::kDataBits, wheel >> 7);
    missed_[channel] = false;
  }
}

void UnitMidiSender::panic(platform::Unit& unit) {
  endNotes(unit);
  for (unsigned channel = 0; channel < midi::kChannels - 1; ++channel)
    sendBytes(unit, 0, midi::kController + channel, midi::kAllNotesOff, 0);
}

}  // namespace quarlo_module
