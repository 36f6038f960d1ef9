/*
 * Writes a sequence to a MIDI file and reads it back into a second MonoNote, whose steps must
 * match the first. The export goes through an offline command, the import through MidiFileReader
 * and a property. When midicsv is installed, it reads the file as well, so that a mistake shared
 * by writer and reader would show.
 */
#include <cstdio>

#include "model/media/files/midi_file_reader.h"
#include "model/modules/sequencers/mono_note.h"
#include "platform/files.h"
#include "support/other_programs.h"
#include "support/scratch_folder.h"
#include "support/sound_fixture.h"

namespace quarlo_module {
namespace {

class SequenceFiles : public SoundFixture {
 protected:
  // Hides the function of the base class, which therefore has to be called here.
  static void SetUpTestSuite() {
    SoundFixture::SetUpTestSuite();
    MonoNote::createModuleMeta();
  }
  // The file must exist and fit in 1 MiB. The header is read before the track, and the events are
  // handed over only after the error status is checked. The bytes in data outlive the reader.
  void import(MonoNote* notes, const std::string& path) {
    const std::string data = *platform::readFile(path, 1 << 20);
    const Ref<MidiFileReader> reader = MidiFileReader::newReader(mm(), data.data(), data.size());
    reader->readMidiHeader();
    reader->readMidiTrack();
    EXPECT_EQ(reader->getErrorStatus(), 0u);
    notes->setProperty(NoteSequencer::kImportedEvents, 0, reader->getEvents(), nullptr);
  }
  // Notes of the file as another program reads it: tick, number.
  static std::vector<std::pair<int, int>> readByMidicsv(const std::string& path) {
    std::vector<std::pair<int, int>> notes;
    for (const NoteInFile& note : notesByMidicsv(path))
      if (note.on) notes.push_back({note.tick, note.number});
    return notes;
  }
  ScratchFolder folder;
};

TEST_F(SequenceFiles, ASequenceComesBackFromItsMidiFile) {
  MonoNote* notes = add<MonoNote>();
  notes->setIntParamById(kNsStepLengthModeID, kStepLengthByTable);
  notes->setIntParamById(kNsBasePitchOctaveID, 4);
  constexpr int kIntervals[] = {0, 3, 7, 12, -5, 0, 15, 2};
  // Only even steps get a note. Their gates alternate, so that lengths put on the wrong step are
  // noticed.
  for (unsigned i = 0; i < 8; ++i) {
    notes->setIntParamById(kSeqRangeID, 1);
    notes->setFloatParamById(kSeqStepValueID, 2 * i, float(kIntervals[i]));
    notes->setFloatParamById(kNsGateLenID, 2 * i, i % 2 ? 0.5f : 0.25f);
  }
  // Starts at the third note, so six of the eight are exported, from interval 7 on.
  notes->setIntParamById(kSeqStartStepID, 4);
  const std::string path = folder.path() + "/Song.mid";
  const Ref<quarlo_event::StandardCommand> command = quarlo_event::StandardCommand::newStandardCmd(
      mm(), {}, notes->getEntityId(), NoteSequencer::kExportSequence, String::newFromCString(mm(), path));
  EXPECT_TRUE(notes->handleOfflineEvent(command, domain.get()));

  if (isInstalled("midicsv")) {
    const auto read = readByMidicsv(path);
    ASSERT_EQ(read.size(), 6u);
    // Notes are two steps, or 480 ticks, apart. Octave 4 is note 48, so the first one is 48 + 7 =
    // 55.
    for (int i = 0; i < 6; ++i) EXPECT_EQ(read[size_t(i)], std::pair(480 * i, 48 + kIntervals[i + 2])) << i;
  }

  MonoNote* copy = add<MonoNote>();
  import(copy, path);
  EXPECT_EQ(copy->getIntParamById(kNsBaseNoteNumID), 55) << "the first note";
  // Steps 4 to 15 become steps 0 to 11.
  EXPECT_EQ(copy->getIntParamById(kSeqEndStepID), 11);
  // The copy counts intervals from its first note, so 7 is taken off: 12 comes back as 5. Odd
  // steps are silent, and their interval isn't compared with the original.
  for (unsigned i = 0; i < 12; ++i) {
    const float interval =
        i % 2 ? copy->getFloatParamById(kSeqStepValueID, i) : notes->getFloatParamById(kSeqStepValueID, i + 4) - 7;
    EXPECT_EQ(copy->getFloatParamById(kSeqStepValueID, i), interval) << i;
    // Gates pass through whole ticks in the file and come back slightly rounded.
    EXPECT_NEAR(copy->getFloatParamById(kNsGateLenID, i), notes->getFloatParamById(kNsGateLenID, i + 4), 0.01) << i;
    EXPECT_EQ(copy->getFloatParamById(kNsStepLenID, i), 12) << i;
  }
  // The folder doesn't exist, so the file can't be written and the command must report failure.
  command->setArg(String::newFromCString(mm(), folder.path() + "/no/where.mid"));
  EXPECT_FALSE(notes->handleOfflineEvent(command, domain.get()));
}

}  // namespace
}  // namespace quarlo_module
