/*
 * Covers three ways of following a stream of MIDI events. NoteTracker remembers what is sounding,
 * so that each note-off finds its note and everything held can be ended at once. ChordTracker
 * keeps a bounded list of held notes, and MidiTracker collects activity for meters until it is
 * read. Reading a meter resets it, so the order of the calls in that test matters.
 */
#include "model/media/media_buffer.h"
#include "model/media/midi/midi_tracker.h"
#include "model/media/midi/note_tracker.h"
#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

class TrackersTest : public DomainFixture {
 protected:
  MidiEvent* on(float note, unsigned channel = 0, float velocity = 1) {
    return MidiEvent::newNoteOnEvent(mm(), channel, note, velocity);
  }
  MidiEvent* off(float note, unsigned channel = 0) { return MidiEvent::newNoteOffEvent(mm(), channel, note, 0); }
};

TEST_F(TrackersTest, NoteOffsFindTheOldestNote) {
  NoteTracker tracker;
  // The same note twice on one channel: the second number tells the two apart, and the note-offs
  // return them first in, first out. The note on channel 1 stays out of it.
  tracker.noteOn(on(60), 62);
  tracker.noteOn(on(60), 64);
  tracker.noteOn(on(60, 1), 70);
  EXPECT_EQ(tracker.noteOff(off(60))->altValue, 62);
  EXPECT_EQ(tracker.noteOff(off(60))->altValue, 64);
  EXPECT_FALSE(tracker.noteOff(off(60)));
}

TEST_F(TrackersTest, AllThatIsHeldEndsAndAPadThatNeverEndsItsNotesTakesNoRoom) {
  NoteTracker tracker;
  std::vector<unsigned> ends;
  const auto endAll = [&] {
    ends.clear();
    tracker.endAll([&](const MidiEvent* event) { ends.push_back(event->getEventType()); });
    return ends;
  };
  for (MidiEvent* event : {on(64, 3), on(60), off(60), MidiEvent::newCcEvent(mm(), 2, midi::kSustainPedal, 1),
                           MidiEvent::newPitchWheelEvent(mm(), 1, -0.5f), MidiEvent::newPitchWheelEvent(mm(), 0, 1),
                           MidiEvent::newPitchWheelEvent(mm(), 0, 0)})
    tracker.track(event);
  using namespace quarlo_event;
  // Channels 1, 2 and 3 each have one thing left to end: a bent wheel, a pressed pedal, a held
  // note. Channel 0 owes nothing, as its note was ended and its wheel went back to 0.
  EXPECT_EQ(endAll(), (std::vector<unsigned>{kPitchWheel, kControlChange, kNoteOff}));
  EXPECT_TRUE(tracker.isEmpty());
  // Note-ons without a note-off must not pile up, or endAll would send one end for each stroke.
  for (int stroke = 0; stroke < 28800; ++stroke) tracker.track(on(36, 9));
  EXPECT_LE(endAll().size(), 4u);
}

TEST_F(TrackersTest, ChordsAreHeldInOrder) {
  ChordTracker chord;
  // 60.2 and 60.7 share the whole number 60 and count as one note, which makes three.
  for (const float note : {64.f, 60.2f, 67.f, 60.7f}) chord.noteOn(on(note));
  EXPECT_EQ(chord.numNotes(), 3u);
  EXPECT_EQ(chord.lastNoteNum(), 67);
  chord.setSortMode(true);
  chord.clear();
  for (const float note : {64.f, 60.f, 67.f, 62.f}) chord.noteOn(on(note));
  EXPECT_EQ(chord.getNoteList()[1].noteNum, 62);
  // Four notes are held already and the list takes twelve, so most of these are dropped. Those
  // held before stay, as the ending of 64 below shows.
  for (int i = 0; i < 20; ++i) chord.noteOn(on(float(i)));
  EXPECT_EQ(chord.numNotes(), 12u);
  chord.setChanged(false);
  // A note that finds no room must not mark the chord as changed.
  chord.noteOn(on(30));
  EXPECT_FALSE(chord.getChanged());
  chord.noteOn(on(64, 0, 0));  // ends the note, full as the list may be
  EXPECT_EQ(chord.numNotes(), 11u);
}

TEST_F(TrackersTest, MetersTellWhatHappenedSinceTheLastReading) {
  MidiTracker tracker;
  EXPECT_EQ(tracker.getActivityAsInt(), 0u);
  tracker.track(on(60, 2));
  // Note-ons light the low byte. The reading clears it, so the next one gives 0.
  EXPECT_EQ(tracker.getActivityAsInt(), 127u);
  EXPECT_EQ(tracker.getActivityAsInt(), 0u);
  tracker.track(off(60, 2));
  tracker.track(MidiEvent::newPitchWheelEvent(mm(), 0, 0));
  // Other events light the second byte instead, here with 63.
  EXPECT_EQ(tracker.getActivityAsInt(), 63u << 8);
  tracker.track(MidiEvent::newCcEvent(mm(), 0, 7, 1));
  tracker.track(MidiEvent::newNrpnEvent(mm(), 4, 1, 2, 0.5f));
  Ref<ParamValueArray> list = ParamValueArray::newArray(mm());
  tracker.addMidiMeteringInfoToList(list, 9);
  // Two rows of five values, each beginning with the 9 passed in. In the second, 130 is 1 * 128 +
  // 2 from the two halves of the parameter number, and 5 is channel 4 counted from one. The
  // controller sent before it gets no row.
  const ParamValue expected[] = {9, int(kNoteOff), 0.f, 0.f, 0, 9, int(kNrpn), 130, 0.5f, 5};
  EXPECT_EQ(std::vector(list->begin(), list->end()), std::vector(std::begin(expected), std::end(expected)));
}

}  // namespace
}  // namespace quarlo_model
