// What other programs wrote, read by us and by midicsv: every note must be the same.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <map>
#include <memory>

#include "model/media/files/midi_file_bytes.h"
#include "platform/files.h"
#include "support/other_programs.h"

using namespace quarlo_model;

namespace {

using Note = std::array<int, 5>;  // track, tick, status, number, velocity
using Notes = std::multimap<Note, int>;

// Builds the expected side from midicsv. The status byte is put together from the kind and the
// channel, so a note-on on channel 2 becomes 0x92.
Notes notesByTheJudge(const std::string& path) {
  Notes notes;
  for (const NoteInFile& note : notesByMidicsv(path))
    notes.insert({{note.track, note.tick, (note.on ? 0x90 : 0x80) + note.channel, note.number, note.velocity}, 0});
  return notes;
}

// A file whose header is refused gives an empty map, which then differs from the judge's and fails
// the comparison.
Notes notesByUs(const std::string& file) {
  Notes notes;
  MidiFileParser parser({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
  if (!parser.readHeader()) return notes;
  for (int track = 1; parser.openTrack(); ++track) {
    for (MidiFileParser::Found found; (found = parser.next()) != MidiFileParser::Found::end;) {
      const MidiFileEvent& e = parser.event;
      // Below 0xa0 lie just the note-offs (0x80 to 0x8f) and the note-ons (0x90 to 0x9f); other
      // channel messages are left out.
      if (found != MidiFileParser::Found::event || e.status >= 0xa0) continue;
      // Rounded, since dividing the beat back into ticks may give 719.9999 where the file says
      // 720.
      notes.insert({{track, int(std::lround(e.beat / parser.quartersPerTick)), e.status, e.data1, e.data2}, 0});
    }
  }
  return notes;
}

TEST(OtherMidiFiles, EveryNoteIsInItsPlace) {
  if (!isInstalled("midicsv")) GTEST_SKIP() << "needs the package midicsv";
  int files = 0;
  for (const char* folder : {"/usr/share/games/openttd/baseset", "/usr/share/doc/pianobooster"}) {
    for (const std::string& path : platform::filesBelow(folder)) {
      if (!path.ends_with(".mid")) continue;
      // The multimaps sort by the whole note and keep duplicates, so the order of notes within a
      // tick does not matter but a note lost or doubled does.
      const Notes expected = notesByTheJudge(path);
      EXPECT_FALSE(expected.empty()) << path;
      EXPECT_TRUE(notesByUs(*platform::readFile(path, 1 << 24)) == expected) << path;
      ++files;
    }
  }
  if (files == 0) GTEST_SKIP() << "needs MIDI files, those of the package openttd-openmsx for instance";
}

}  // namespace
