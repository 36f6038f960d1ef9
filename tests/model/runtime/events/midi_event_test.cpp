/*
 * Checks how MidiEvent turns into MIDI bytes and is filled from them again. Most cases go through
 * bytesOf, which returns exactly the bytes the event wrote, and the first test feeds them to a
 * blank event to close the circle. Other tests cover values out of range, refused input, long
 * chains of events, and what a clone or a binary stream keeps.
 */
#include "model/runtime/events/midi_event.h"

#include <cmath>

#include "model/runtime/base/binary_stream.h"
#include "support/domain_fixture.h"

using namespace quarlo_event;

namespace {

using Bytes = std::vector<uint8_t>;

class MidiEvents : public DomainFixture {
 protected:
  Bytes bytesOf(const MidiEvent* event, bool separated = false) {
    uint8_t buffer[64];
    // The return value of writeMidiToBuffer is the number of bytes written, which here sets the
    // end of the copy.
    return Bytes(buffer, buffer + event->writeMidiToBuffer(buffer, separated));
  }
};

TEST_F(MidiEvents, BecomeBytesAndComeBack) {
  MemoryManager* m = mm();
  const struct {
    MidiEvent* event;
    Bytes bytes;
  } cases[] = {
      {MidiEvent::newNoteOnEvent(m, 3, 60, 1), {0x93, 60, 127}},
      {MidiEvent::newNoteOffEvent(m, 0, 60.7f, 0.5f), {0x80, 60, 64}},
      {MidiEvent::newAftertouchEvent(m, 0, 60, 0.5f), {0xa0, 60, 64}},
      {MidiEvent::newCcEvent(m, 15, 7, 1), {0xbf, 7, 127}},
      {MidiEvent::newProgChangeEvent(m, 2, 5), {0xc2, 5}},
      {MidiEvent::newChannelPressureEvent(m, 1, 1), {0xd1, 127}},
      {MidiEvent::newPitchWheelEvent(m, 0, 1), {0xe0, 127, 127}},
      {MidiEvent::newPitchWheelEvent(m, 0, -1), {0xe0, 0, 0}},
      {MidiEvent::newPitchWheelEvent(m, 0, 0), {0xe0, 0, 64}},
  };
  // Levels from 0 to 1 are spread over 0 to 127 and rounded, so 0.5 becomes 64, while a note of
  // 60.7 loses its fraction. The pitch wheel runs from -1 to 1 in 14 bits, low seven first: the
  // centre is 0, 64, which is 8192.
  for (auto& c : cases) {
    EXPECT_EQ(bytesOf(c.event), c.bytes);
    MidiEvent* read = MidiEvent::newBlankEvent(m);
    EXPECT_TRUE(read->fillFromMidiData(c.bytes));
    EXPECT_EQ(bytesOf(read), c.bytes);
    EXPECT_EQ(read->getEventType(), c.event->getEventType());
    EXPECT_EQ(read->getChannel(), c.event->getChannel());
  }
}

TEST_F(MidiEvents, OfSeveralMessagesAndOfText) {
  MidiEvent* nrpn = MidiEvent::newNrpnEvent(mm(), 0, 2, 44, 0.5f);
  // The parameter number is made of two seven-bit parts: 2 * 128 + 44 = 300.
  EXPECT_EQ(nrpn->getNrpnNum(), 300);
  EXPECT_EQ(bytesOf(nrpn), (Bytes{0xb0, 99, 2, 0xb0, 98, 44, 0xb0, 6, 63, 0xb0, 38, 64}));
  // Separated output puts a zero between messages, but none after the last.
  EXPECT_EQ(bytesOf(nrpn, true), (Bytes{0xb0, 99, 2, 0, 0xb0, 98, 44, 0, 0xb0, 6, 63, 0, 0xb0, 38, 64}));
  MidiEvent* text = MidiEvent::newMidiStringEvent(mm(), String::newFromCString(mm(), "F0 7e 7F 09 01 F7"));
  EXPECT_EQ(bytesOf(text), (Bytes{0xf0, 0x7e, 0x7f, 9, 1, 0xf7}));
  EXPECT_EQ(bytesOf(MidiEvent::newRpnEvent(mm(), 0, 1, 1)), Bytes());
}

TEST_F(MidiEvents, NeverCarryAStatusWhereDataBelongs) {
  // A data byte above 127 would be read as a status byte, so numbers and levels are limited before
  // writing; NaN becomes 0.
  EXPECT_EQ(bytesOf(MidiEvent::newCcEvent(mm(), 0, 200, 1.5f)), (Bytes{0xb0, 127, 127}));
  EXPECT_EQ(bytesOf(MidiEvent::newNoteOnEvent(mm(), 0, -3, std::nanf(""))), (Bytes{0x90, 0, 0}));
  MidiEvent* event = MidiEvent::newNoteOnEvent(mm(), 0, 60, 1);
  // Refused in turn are a first and a second data byte above 127, a message cut short, a status
  // that belongs to no channel, and data without a status. The event ends up with its second value
  // at 0, though it was made with full velocity.
  for (const Bytes& bytes :
       {Bytes{0x90, 200, 1}, Bytes{0x90, 60, 200}, Bytes{0x90, 60}, Bytes{0xf8}, Bytes{60, 60, 60}}) {
    EXPECT_FALSE(event->fillFromMidiData(bytes));
    EXPECT_EQ(event->getData2(), 0);
  }
}

TEST_F(MidiEvents, AVeryLongChainIsLetGo) {
  Ref<MidiEvent> first;
  for (int i = 0; i < 100000; ++i) {
    Ref<MidiEvent> event = Ref<MidiEvent>(MidiEvent::newNoteOnEvent(mm(), 0, 60, 1));
    // Each new event holds the one before it, so a release that called itself for every link would
    // go 100000 calls deep.
    event->setNextEvent(first);
    first = event;
  }
  // Counting stops at 128, however long the chain is.
  EXPECT_EQ(MidiEvent::countLength(first), 128u);
  pass();
}

TEST_F(MidiEvents, CopiesLeaveTheChainAndTheZone) {
  MidiEvent* event = MidiEvent::newNoteOnEvent(mm(), 1, 60, 0.5f);
  event->setNextEvent(MidiEvent::newBlankEvent(mm()));
  event->setBeatTime(3.5);
  event->setZone(4);
  auto* copy = cloneOf(event);
  // Equality disregards the zone and the next event, both of which differ here.
  EXPECT_TRUE(copy->equals(event));
  EXPECT_EQ(copy->hash(), 4001u * 100000 + 1000 + 60);
  EXPECT_EQ(copy->getBeatTime(), 3.5);
  EXPECT_EQ(copy->getZone(), -1);
  EXPECT_FALSE(copy->getNextEvent());

  addObjectMetas(std::vector{MidiEvent::newMeta(), MidiSeqEvent::newMeta()});
  quarlo_base::BinaryObjectOutputStream out;
  out.writeObject(event);
  EXPECT_EQ(out.bytes().size(), 60u);
  quarlo_base::BinaryObjectInputStream in(mm(), out.bytes());
  EXPECT_TRUE(event->equals(in.readObject()));
}

}  // namespace
