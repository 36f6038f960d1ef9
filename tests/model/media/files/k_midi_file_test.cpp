/*
 * Writes MIDI files through KMidiFile and reads them back as event lists through KaleiFileUtils,
 * at a path in a scratch folder. A writer is made by newFile, opened with openForWrite, given
 * events, and closed with updateTrackSizeAndClose, whose beat ends the track. Two tests leave out
 * or spoil that closing, by a kill and by a file size limit, and still expect the notes written
 * before.
 */
#include "model/media/files/k_midi_file.h"

#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "model/media/files/midi_file_reader.h"
#include "model/runtime/events/midi_event.h"
#include "platform/files.h"
#include "support/domain_fixture.h"
#include "support/scratch_folder.h"

using namespace quarlo_model;
namespace fs = std::filesystem;

namespace {

class MidiFiles : public DomainFixture {
 protected:
  KMidiFile* newFile(double origin = 0) {
    return KMidiFile::newMidiFile(mm(), String::newFromCString(mm(), path), 960, origin);
  }
  ArrayList* read() {
    int error = 0;
    ArrayList* events = KaleiFileUtils::readMidiFileAsEventList(mm(), path, error);
    EXPECT_EQ(error, 0);
    return events;
  }
  MidiEvent* note(double beat, float number, float velocity) {
    MidiEvent* event = MidiEvent::newNoteOnEvent(mm(), 3, number, velocity);
    event->setBeatTime(beat);
    return event;
  }

  const ScratchFolder scratch;
  std::string folder = scratch.path(), path = scratch / "take.mid";
};

TEST_F(MidiFiles, GiveBackWhatWasWritten) {
  KMidiFile* file = newFile(4);
  ASSERT_EQ(file->openForWrite(), 0);
  MidiEvent* events[] = {
      note(4, 60, 1),
      MidiEvent::newMidiStringEvent(mm(), String::newFromCString(mm(), "F0 7E 7F 09 01 F7")),
      MidiEvent::newPitchWheelEvent(mm(), 0, -1),
      MidiEvent::newBlankEvent(mm()),
      MidiEvent::newNrpnEvent(mm(), 1, 2, 44, 0.5f),
      note(5.5, 60, 0),
      note(6, 62, 0.5f),
  };
  double beat = 4;
  // The running maximum gives events without a beat of their own the beat of the one before, so
  // the times never fall.
  for (MidiEvent* event : events) file->writeMidiEvent(event, beat = std::max(beat, event->getBeatTime()));
  EXPECT_EQ(file->updateTrackSizeAndClose(8), 0);

  ArrayList* back = read();
  // Beats are counted from the origin 4, so 5.5 comes back as 1.5. The exclusive message and the
  // blank event do not come back, the NRPN event becomes four controllers (99, 98, 6, 38), and
  // note 62, never ended, gets a note-off at 8 - 4 = 4.
  const struct {
    unsigned type;
    double beat;
    float data2;
  } expected[] = {
      {kNoteOn, 0, 60},        {kPitchWheel, 0, 0},    {kControlChange, 0, 99},
      {kControlChange, 0, 98}, {kControlChange, 0, 6}, {kControlChange, 0, 38},
      {kNoteOn, 1.5, 60},      {kNoteOn, 2, 62},       {kNoteOff, 4, 62},
  };
  ASSERT_EQ(back->size(), std::size(expected));
  for (size_t i = 0; i < back->size(); ++i) {
    auto* event = back->get<MidiEvent>(i);
    EXPECT_EQ(event->getEventType(), expected[i].type) << i;
    EXPECT_DOUBLE_EQ(event->getBeatTime(), expected[i].beat) << i;
    EXPECT_EQ(event->getData2(), expected[i].data2) << i;
  }
  EXPECT_NEAR(back->get<MidiEvent>(7)->getVelocity(), 0.5, 0.01);
  // A note-on with velocity 0 keeps its type but ends the note, which is why closing adds no
  // note-off for note 60.
  EXPECT_TRUE(back->get<MidiEvent>(6)->isNoteOffEquivalent());
}

TEST_F(MidiFiles, ATakeSurvivesAKill) {
  const pid_t child = fork();
  if (child == 0) {
    KMidiFile* file = newFile();
    file->openForWrite();
    for (int i = 0; i < 50; ++i) file->write(note(i, float(i), 1));
    raise(SIGKILL);
  }
  waitpid(child, nullptr, 0);
  ArrayList* events = read();
  ASSERT_EQ(events->size(), 50u);
  EXPECT_EQ(events->get<MidiEvent>(49)->getBeatTime(), 49);
}

TEST_F(MidiFiles, AFullDiskIsReportedAndTheTakeKept) {
  signal(SIGXFSZ, SIG_IGN);
  KMidiFile* file = newFile();
  ASSERT_EQ(file->openForWrite(), 0);
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  rlimit small = before;
  small.rlim_cur = 200;
  setrlimit(RLIMIT_FSIZE, &small);
  int failedAt = 0;
  for (int i = 0; i < 100; ++i) {
    // failedAt keeps the first failure, and later writes are still tried. At 5 bytes a note, two
    // of delta time and three of message, 200 bytes hold more than 20 notes beside the header.
    if (file->write(note(i, 60, 1)) && !failedAt) failedAt = i;
  }
  EXPECT_NE(file->updateTrackSizeAndClose(100), 0);
  setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_GT(failedAt, 20);
  // Notes 0 to failedAt - 1 were accepted, and at most one of them may be lost.
  EXPECT_GE(read()->size(), size_t(failedAt) - 1);
}

TEST_F(MidiFiles, ErrorsOfReading) {
  // 5242880 is 5 * 1024 * 1024, the largest size accepted. Bytes that are no MIDI file are not an
  // error and give an empty list, while an empty or too large file gives a null list.
  const struct {
    size_t size;
    int error;
  } cases[] = {{0, 1}, {5242881, 1}, {5242880, 0}};
  for (auto& c : cases) {
    platform::writeFile(path, std::string(c.size, 'x'));
    int error = -1;
    ArrayList* events = KaleiFileUtils::readMidiFileAsEventList(mm(), path, error);
    EXPECT_EQ(error, c.error);
    EXPECT_EQ(events == nullptr, c.error != 0);
    EXPECT_TRUE(!events || events->isEmpty());
  }
  // path is a regular file by now, so nothing can be created below it.
  path += "/no/such/file";
  EXPECT_EQ(newFile()->openForWrite(), 1);
}

TEST_F(MidiFiles, AtMost129EventsOfTheFirstTrackThatHasAny) {
  auto track = [](const MidiTrackBytes& t) {
    const uint32_t n = t.length();
    return std::string{'M', 'T', 'r', 'k', char(n >> 24), char(n >> 16), char(n >> 8), char(n)} +
           std::string(t.bytes.begin(), t.bytes.end());
  };
  MidiTrackBytes empty(96), full(96);
  empty.addEnd();
  const uint8_t note[] = {0x90, 60, 64};
  for (int i = 0; i < 200; ++i) full.addMessage(i, note);
  const std::string header{'M', 'T', 'h', 'd', 0, 0, 0, 6, 0, 1, 0, 2, 0, 96};
  platform::writeFile(path, header + track(empty) + track(full));
  // The track without events is passed over, and the 200 notes of the next are cut at 129. With
  // two full tracks the second adds nothing.
  EXPECT_EQ(read()->size(), 129u);
  platform::writeFile(path, header + track(full) + track(full));
  EXPECT_EQ(read()->size(), 129u);
}

}  // namespace
